import { context } from '@/core/context'
import { goto } from '@/core/screens'
import type { RowLook } from '@/kit/list'
import { kindOf } from '../common/assumed'
import { byKind } from '../common/byKind'
import { kindNames, numbered } from '../common/papers'
import { listOf } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import { type Listed, remove } from '../requisitions/requests'
import { issuedStatuses } from './toIssue'

const toIssue = { code: '1', label: '待出库', due: true, statuses: ['1', '2', '3', '5', '6'] }
const issued = { code: '2', label: '已出库', statuses: issuedStatuses }
const isIn = ({ statuses }: Pick<typeof issued, 'statuses'>, { status }: Partial<Listed>) =>
  statuses.includes(String(status))

const issueStates = { device: 'shebchuku', consumable: 'hcChuku' } as const
function open(row: Listed) {
  if (!isIn(toIssue, row)) return goto('ckDetail', { applyId: row.id })
  return byKind(row, kind => goto(issueStates[kind], { applyId: row.id }))
}
const look = (row: Listed): RowLook => ({
  title: row.reason || row.applyNo,
  right: [toIssue, issued].find(tab => isIn(tab, row))?.label,
  tone: isIn(toIssue, row) ? 'warn' : undefined,
  lines: [
    [kindNames[kindOf(row)!], row.applicant, row.applyDept].filter(Boolean).join(' · '),
    numbered(row.applyNo, row.lyDate),
  ],
})
/** True also after a refusal: the list is then loaded again, and shows what the service has. */
const cancel = (row: Listed) =>
  byKind(row, async kind => {
    await remove(kind, row.id, '消单中,请稍候...')
    return true
  })
const find = (variableName: string) => listOf<Listed>('getCkPage', { variableName })

/** The requisitions that the keeper issues, and those that he has issued. */
export const deviceOutCtrl = () =>
  statusList<Listed>({
    title: '设备出库',
    tabs: [toIssue, issued],
    load: params => listOf('getApplyCkOrder', { operatorId: context.user.id, ...params }),
    find,
    row: look,
    open,
    actions: row =>
      isIn(toIssue, row)
        ? [
            {
              label: '消单',
              look: 'danger',
              confirm: ['请确认', '是否确定消单？'],
              run: () => cancel(row),
              after: 'reload',
            },
            { label: '出库', look: 'main', run: () => open(row) },
          ]
        : [],
    corner: () => ({ label: '查找', run: () => goto('deviceOutPage') }),
    buttons: () => [{ label: '应急出库', icon: 'plus', look: 'main', run: () => goto('yjChuku') }],
  })
export const deviceOutPageCtrl = () =>
  keywordList<Listed>({
    title: '设备出库',
    find,
    row: look,
    open,
    buttons: () => [{ label: '应急出库', icon: 'plus', look: 'main', run: () => goto('yjChuku') }],
  })
