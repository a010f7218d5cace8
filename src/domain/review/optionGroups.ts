import { reactive } from 'vue'
import type { DictItem } from '@/core/dicts'
import { notice } from '@/core/feedback'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Decided } from '@/domain/danger/dangerRecord'
import { gradeDict } from '@/domain/danger/grades'
import { dictItems } from '@/kit/form'

/** One question of a review: a dictionary, of whose items one is chosen. */
interface OptionGroup {
  code: string
  title: string
  items: readonly DictItem[]
  /** What the user has answered, before that the record's own value. */
  readonly value: string
}
/** The member of the request that each question fills; the same for single reviews and batches. */
const members: Record<string, keyof Decided> = {
  RECORD_TYPE_SH: 'through',
  RECORD_TYPE_SH_NEW: 'through',
  RECORD_TYPE_XQ: 'through',
  DANGER_AGREED_DISAGREED: 'through',
  DANGER_RECORD_TYPE: 'dangerRecordType',
  DANGER_TYPE_DESCRIBE_GRADE: 'dangerRange',
  danger_Range_Level: 'dangerRange',
  DANGER_DEAL_TYPE: 'report',
  DANGER_CHECK_CYCLE: 'dangerCheckCycle',
  all_rectify: 'allRectify',
  leader_message: 'leaderMessage',
  DANGER_CHECK_TYPE: 'dangerCheckType',
  ON_REPORT: 'onReport',
}

/** The questions in which a report is passed or rejected. */
const verdicts = ['RECORD_TYPE_SH', 'RECORD_TYPE_SH_NEW']
const rejected = '2'

/** The questions of one decision and what is chosen so far. `ownMembers` are those that differ from the usual ones. */
export function optionGroups(ownMembers: Record<string, string> = {}) {
  const memberOf = (code: string) => ownMembers[code] ?? members[code]
  const isGrade = ({ code }: OptionGroup) => memberOf(code) === 'dangerRange'
  /** Counts the records that are reviewed. Questions that arrive late, for an earlier record, are dropped. */
  let run = 0
  const state = reactive({
    loaded: [] as OptionGroup[],
    /** What the user himself has answered, by the questions' codes. All other values come from the record. */
    answers: {} as Record<string, string>,
    /**
     * The questions to ask. If two have come for the grade, the chosen type decides which of them is asked: "3" is the
     * worst severity of a defect, but a mild level of a hazard.
     */
    get groups(): OptionGroup[] {
      const type = state.loaded.find(({ code }) => code === 'DANGER_RECORD_TYPE')?.value
      const grades = state.loaded.filter(isGrade)
      const asked = (type && grades.find(({ code }) => code === gradeDict({ dangerRecordType: type }))) || grades[0]
      return state.loaded.filter(group => group === asked || !grades.includes(group))
    },
    rejectFrees: true,
    /** How often the user was told that questions are open: from then on these are marked. */
    reminded: 0,
    /**
     * Loads the questions. Each begins with the record's own value, and an answer that the user has given stays. Of two
     * questions for the grade only the first begins with a value: the record has been graded by that scale.
     * `rejectFrees`: who rejects the report need not answer the other questions.
     */
    async load(codes: readonly string[], record: object = {}, rejectFrees = true) {
      state.rejectFrees = rejectFrees
      const thisRun = run
      const dictionaries = await Promise.all(codes.map(code => dictItems(code)))
      if (thisRun !== run) return
      const groups = codes.map((code, index): OptionGroup => {
        const items = asList(dictionaries[index])
        const isFirst = codes.findIndex(other => memberOf(other) === memberOf(code)) === index
        const recorded = isFirst ? String(Reflect.get(record, memberOf(code)) ?? '') : ''
        return {
          code,
          title: (items[0] as { description?: string } | undefined)?.description ?? '',
          items,
          // answers that the phone has kept may come back after the questions
          get value() {
            return state.answers[code] ?? (items.some(item => String(item.value) === recorded) ? recorded : '')
          },
        }
      })
      // the server may have only one of the two scales of grades: an empty scale is left out. A scale that could not be
      // loaded stays, and `complete` finds it without items
      const hasGrades = groups.some(group => isGrade(group) && group.items.length)
      state.loaded = groups.filter(
        (group, index) => !(hasGrades && isGrade(group) && dictionaries[index]?.length === 0),
      )
    },
    /** All questions have come, each with its answers. */
    get complete(): boolean {
      return state.groups.length > 0 && state.groups.every(group => group.items.length > 0)
    },
    choose({ code }: OptionGroup, value: string) {
      state.answers[code] = value
    },
    /** The user himself has rejected the report, which settles the other questions. */
    get rejected(): boolean {
      const rejects = ({ code }: OptionGroup) => verdicts.includes(code) && state.answers[code] === rejected
      return state.rejectFrees && state.groups.some(rejects)
    },
    get canSub(): boolean {
      return state.rejected || (state.complete && state.groups.every(group => group.value))
    },
    /** Tells the user that questions are open, and leads him to the first. */
    remind(text: string) {
      state.reminded++
      return notice(text)
    },
    /** What the user has decided, as the question says it: "驳回". */
    get decision(): string | undefined {
      const verdict = state.groups.find(({ code }) => members[code] === 'through')
      return verdict?.items.find(({ value }) => String(value) === verdict.value)?.label
    },
    getValue: (): Params =>
      Object.fromEntries(state.groups.filter(group => group.value).map(({ code, value }) => [memberOf(code), value])),
    clear() {
      run++
      state.loaded = []
      state.reminded = 0
      for (const code of Object.keys(state.answers)) delete state.answers[code]
    },
  })
  return state
}
export type OptionGroups = ReturnType<typeof optionGroups>
