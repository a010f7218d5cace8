import { reactive } from 'vue'
import { decodedTwice } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import type { Params } from '@/core/http'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { gradeDict } from '@/domain/danger/grades'
import { dictItems, enterInto } from '@/kit/form'
import type { Note } from './tracking'

/**
 * What the upgraded review adds to a tracking record: the present grade of the danger, and the fences put up at a
 * hazard.
 */
export function trackingMarks(hazard: boolean) {
  const marks = reactive({
    /** The present grade of the danger record; a tracking record may give it another. */
    dangerRange: '',
    grades: [] as readonly DictItem[],
    devList: [] as readonly DictItem[],
    /** Adds a fence to a note, or removes it; they are kept in the order of the dictionary. */
    tapFence(note: Note, { label }: DictItem) {
      const { fences = [] } = note
      const chosen = fences.includes(label) ? fences.filter(name => name !== label) : [...fences, label]
      const names = marks.devList.map(fence => fence.label)
      enterInto(note, { fences: names.filter(name => chosen.includes(name)) })
    },
  })
  const gradeIn = ({ dangerRange }: Note) => dangerRange || marks.dangerRange
  return {
    marks,
    /** To be called when the server has saved a note. Returns what that has changed in the danger record: its grade. */
    changedBy({ dangerRange }: Note): Partial<DangerRecord> {
      if (!dangerRange) return {}
      marks.dangerRange = dangerRange
      const grade = marks.grades.find(({ value }) => String(value) === dangerRange)
      return { dangerRange, dangerRangeStr: grade?.label }
    },
    /** Takes the present grade from the danger record, and loads the grades and fences to choose from. */
    async load(record: DangerRecord) {
      marks.dangerRange = String(record.dangerRange ?? '')
      const items = async (dict: string) => (await dictItems(dict)) ?? []
      marks.grades = await items(gradeDict(record))
      if (hazard) marks.devList = await items('danger_fence')
    },
    fields(note: Note): Params {
      const fences = (note.fences ?? []).map(name => `${name},`)
      return {
        ...decodedTwice({
          leaveRemark: note.leaveRemark,
          opconten: note.opconten,
          typeName: hazard ? fences.join('') || '巡视跟踪' : '',
        }),
        dangerRange: gradeIn(note),
      }
    },
  }
}
