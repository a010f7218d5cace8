import { reactive } from 'vue'
import type { DictItem } from '@/core/helpers'
import type { Params } from '@/core/http'
import { type DangerRecord, uriText } from '@/domain/danger/dangerRecord'
import { dictItems } from '@/kit/form/dictionaries'

/** What the upgraded review notes with a tracking record: the grade as it is now, and the fences put up at a hazard. */
export function trackingMarks(hazard: boolean) {
  const marks = reactive({
    dangerRange: '',
    grades: [] as readonly DictItem[],
    devList: [] as (DictItem & { checked: boolean })[],
  })
  const untick = () => marks.devList.forEach(item => (item.checked = false))
  return {
    marks,
    untick,
    async follow({ dangerRange }: DangerRecord) {
      untick()
      marks.dangerRange = String(dangerRange ?? '')
      const items = async (dict: string) => (await dictItems(dict)) ?? []
      marks.grades = await items('DANGER_TYPE_DESCRIBE_GRADE')
      if (hazard) marks.devList = (await items('danger_fence')).map(item => ({ ...item, checked: false }))
    },
    fields(): Params {
      const fences = marks.devList.filter(item => item.checked).map(item => `${item.label},`)
      return {
        leaveRemark: '',
        opconten: '',
        typeName: hazard ? uriText(fences.join('') || '巡视跟踪') : '',
        dangerRange: marks.dangerRange,
      }
    },
  }
}
