import { reactive } from 'vue'
import type { DictItem } from '@/core/helpers'
import type { Params } from '@/core/http'
import { type DangerRecord, uriText } from '@/domain/danger/dangerRecord'
import { gradeDict } from '@/domain/danger/grades'
import { dictItems } from '@/kit/form/dictionaries'

/** What the upgraded review notes with a tracking record: the grade as it is now, and the fences put up at a hazard. */
export function trackingMarks(hazard: boolean) {
  const marks = reactive({
    dangerRange: '',
    grades: [] as readonly DictItem[],
    devList: [] as (DictItem & { checked: boolean })[],
  })
  const clear = () => marks.devList.forEach(item => (item.checked = false))
  return {
    marks,
    clear,
    async follow(record: DangerRecord) {
      clear()
      marks.dangerRange = String(record.dangerRange ?? '')
      const items = async (dict: string) => (await dictItems(dict)) ?? []
      marks.grades = await items(gradeDict(record))
      if (hazard) marks.devList = (await items('danger_fence')).map(item => ({ ...item, checked: false }))
    },
    fields({ opconten, leaveRemark }: Record<'opconten' | 'leaveRemark', string>): Params {
      const fences = marks.devList.filter(item => item.checked).map(item => `${item.label},`)
      return {
        leaveRemark: uriText(leaveRemark),
        opconten: uriText(opconten),
        typeName: hazard ? uriText(fences.join('') || '巡视跟踪') : '',
        dangerRange: marks.dangerRange,
      }
    },
  }
}
