import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import type { Params } from '@/core/http'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import type { Actions, RowLook } from '@/kit/list/listTable'
import { isWithApplicant } from '../common/applying'
import { dayText, type ScrapApplication } from '../common/papers'
import { listOf } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import { kinds, type ScrapKind } from './kinds'

/** One of the user's applications; what the service does not say of it is left out. */
type Listed = ScrapApplication & { id: string }
export interface ListParams {
  kind: ScrapKind
}
const tabs = [
  { code: '1', label: '待提交', due: true, statuses: ['0', '3'] },
  { code: '2', label: '审批中', statuses: ['1', '2', '4', '6'] },
  { code: '3', label: '已通过', statuses: ['5'] },
]

function look(row: Listed): RowLook {
  const stage = tabs.find(tab => tab.statuses.includes(String(row.status)))
  const returned = String(row.status) === '3'
  return {
    title: row.scrapNo,
    right: returned ? '已退回' : stage?.label,
    tone: returned ? 'bad' : ({ 2: 'warn', 3: 'good' } as const)[stage?.code ?? ''],
    lines: [row.reason, row.positionName, spokenTime(dayText(row.scrapDate))],
  }
}
const table = (kind: ScrapKind) => {
  const { name, item, deletes } = kinds[kind]
  const commitApply = ({ id }: Listed) => goto('bfOrderCommit', { item, scrapId: id })
  return {
    title: `${name}申请`,
    row: look,
    open: commitApply,
    commit: (row: Listed) =>
      isWithApplicant(row) && ({ label: '提交', look: 'main', run: () => commitApply(row) } as const),
    deleteApply: ({ id }: Listed) => goto(deletes, { item, scrapId: id }),
  }
}
export const myScraps = (kind: ScrapKind, params?: Params) =>
  listOf<Listed>(kinds[kind].load, { operatorId: context.user.id, ...params })

/** The user's applications to scrap devices, or to write off lost ones. */
export function applyCtrl({ kind }: ListParams) {
  const { tab, search, applies } = kinds[kind]
  const { commit, deleteApply, ...look } = table(kind)
  return statusList<Listed>({
    ...look,
    tabs,
    load: params => myScraps(kind, { ...(params.orderStatus && tab), ...params }),
    actions: (row): Actions => [
      isWithApplicant(row) && { label: '删除', look: 'danger', run: () => deleteApply(row) },
      String(row.status) === '1' && { label: '撤回', look: 'aside', run: () => alert('提示', '敬请期待！') },
      commit(row),
    ],
    corner: () => ({ label: '查找', run: () => goto(search) }),
    buttons: () =>
      applies.map(one => ({
        label: `申请${kinds[one].name}`,
        icon: 'plus',
        look: one === kind ? 'main' : undefined,
        run: () => goto('bfAddApply', { scarpType: kinds[one].scrapType }),
      })),
  })
}
export function searchCtrl({ kind }: ListParams) {
  const { commit, deleteApply: _, ...look } = table(kind)
  return keywordList<Listed>({
    ...look,
    find: variableName => myScraps(kind, { variableName }),
    renewsOnReturn: true,
    actions: row => [commit(row)],
  })
}
