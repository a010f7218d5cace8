import { reactive } from 'vue'
import type { DictItem } from '@/core/helpers'
import type { Params } from '@/core/http'
import type { Decided } from '@/domain/danger/dangerRecord'
import { dictItems } from '@/kit/form/dictionaries'

/** One question of a review: a dictionary, of whose items one is chosen. */
interface OptionGroup {
  code: string
  title: string
  items: readonly DictItem[]
  value: string
}
/** The member of the request that each question answers; the same for single reviews and batches. */
const members: Record<string, keyof Decided> = {
  RECORD_TYPE_SH: 'through',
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

/** The questions of one decision and what is chosen so far. `own` names members that differ from the usual ones. */
export function optionGroups(own: Record<string, keyof Decided> = {}) {
  const memberOf = (code: string) => own[code] ?? members[code]
  const state = reactive({
    groups: [] as OptionGroup[],
    /** Asks for the questions; what the record says already is chosen at first. */
    async load(codes: readonly string[], record: Decided = {}) {
      const items = await Promise.all(codes.map(code => dictItems(code)))
      state.groups = codes.map((code, at) => {
        const list = items[at] ?? []
        const known = String(record[memberOf(code)] ?? '')
        return {
          code,
          title: (list[0] as { description?: string } | undefined)?.description ?? '',
          items: list,
          value: list.some(item => String(item.value) === known) ? known : '',
        }
      })
    },
    /** Everything is answered; who rejects a report need not say more. */
    get canSub() {
      return (
        state.groups.every(group => group.value) ||
        state.groups.some(group => group.code === 'RECORD_TYPE_SH' && group.value === '2')
      )
    },
    getValue: (): Params =>
      Object.fromEntries(state.groups.filter(group => group.value).map(({ code, value }) => [memberOf(code), value])),
    clear: () => void (state.groups = []),
  })
  return state
}
export type OptionGroups = ReturnType<typeof optionGroups>
