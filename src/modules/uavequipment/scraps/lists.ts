import { context } from '@/core/context'
import { dayText } from '@/core/dates'
import { alert } from '@/core/feedback'
import type { Params } from '@/core/http'
import { goHome, goto } from '@/core/screens'
import type { Actions, RowLook } from '@/kit/list'
import { isWithApplicant, withNumbers } from '../common/applying'
import { numbered, type ScrapApplication, scrapStages, stageOf } from '../common/papers'
import { listOf, rowsOf } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import { kinds, type ScrapKind } from './kinds'

/** One of the user's applications. */
type Listed = ScrapApplication & { id: string }
interface ListParams {
  kind: ScrapKind
}
const look = (row: Listed): RowLook => ({
  title: row.reason || row.positionName || row.scrapNo,
  ...stageOf(scrapStages, row),
  lines: [row.reason && row.positionName, numbered(row.scrapNo, dayText(row.scrapDate))],
})
/** What the list and the search share. */
const table = (kind: ScrapKind) => {
  const { name, item, deletes } = kinds[kind]
  const commitApply = ({ id }: Listed) => goto('bfOrderCommit', { item, scrapId: id })
  return {
    title: `${name}申请`,
    row: look,
    open: commitApply,
    commit: (row: Listed) =>
      isWithApplicant(row) &&
      ({ label: deletes ? '提交' : '提交或删除', look: 'main', run: () => commitApply(row) } as const),
    deleteApply: deletes && (({ id }: Listed) => goto(deletes, { item, scrapId: id })),
  }
}
const myScraps = (kind: ScrapKind, params?: Params) =>
  listOf<Listed>(kinds[kind].load, { operatorId: context.user.id, ...params })
/** The same applications, for a look-up after a lost answer. */
export const ownScraps = async (kind: ScrapKind) =>
  withNumbers(await rowsOf<Listed>(kinds[kind].load, { operatorId: context.user.id }), 'scrapNo')

/** The user's applications to scrap devices, or to write off lost ones. */
export function applyCtrl({ kind }: ListParams) {
  const { tab, search, applies } = kinds[kind]
  const { commit, deleteApply, ...shared } = table(kind)
  return statusList<Listed>({
    ...shared,
    tabs: scrapStages,
    back: kind === 'loss' ? goHome : undefined,
    load: params => myScraps(kind, { ...(params.orderStatus && tab), ...params }),
    actions: (row): Actions => [
      !!deleteApply && isWithApplicant(row) && { label: '删除', look: 'danger', run: () => deleteApply(row) },
      String(row.status) === '1' && {
        label: '撤回（暂未开放）',
        look: 'aside',
        run: () => alert('提示', '敬请期待！'),
      },
      commit(row),
    ],
    corner: () => ({ label: '查找', run: () => goto(search) }),
    buttons: () =>
      applies.map(applied => ({
        label: `申请${kinds[applied].name}`,
        icon: 'plus',
        look: applied === kind ? 'main' : undefined,
        run: () => goto('bfAddApply', { scarpType: kinds[applied].scrapType }),
      })),
  })
}
export function searchCtrl({ kind }: ListParams) {
  const { commit, deleteApply: _, ...shared } = table(kind)
  return keywordList<Listed>({
    ...shared,
    find: variableName => myScraps(kind, { variableName }),
    actions: row => [commit(row)],
  })
}
