/*
 * Lists the applications that wait for the signed-in user, as a hub with a tab for each type, as a
 * keyword search and as separate lists of one kind, and also the steps that one application has
 * taken. The lists of applications share `look` for their rows and `open` for the way to the
 * approval screen. Both depend on the type of a row: the hub and the search read it from
 * `orderFlag`, while a list of one kind supplies it.
 */
import { context } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { goHome, goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, type RowLook } from '@/kit/list'
import { listOf, recordOf } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import type { StepRow } from './assumed'
import { type ApprovalType, approvalTypes, kinds, types } from './kinds'

/** An application that waits for the user. */
interface Entry {
  id: string
  orderFlag?: string
  /** "1" repair, "2" maintenance. */
  repairType?: string
  /** "1" scrap, "2" loss. */
  scrapType?: string
  status?: string
  applyNo?: string
  repairNo?: string
  scrapNo?: string
  reason?: string
  /** The faults of a damaged device. */
  hwFault?: string
  applicant?: string
  applicantName?: string
  applyDept?: string
  deptName?: string
  lyDate?: string
}
/**
 * Compared as text, so 3 and "3" both match. An unknown or absent flag gives undefined, which the
 * callers must expect.
 */
const typeOf = ({ orderFlag }: Entry) => approvalTypes.find(type => String(type) === String(orderFlag))

/**
 * A list that knows the type of its rows passes it in; otherwise the flag decides. Without a type
 * none of the conditions below holds, and the toast is all that happens.
 */
function open(entry: Entry, type = typeOf(entry)) {
  const { id, repairType } = entry
  if (!type) showToastTop('无法识别该申请的类型')
  if (type === types.device) goto('approvalDetail', { applyId: id })
  if (type === types.consumable) goto('hcApprovalDetail', { applyId: id })
  if (type === types.repair) goto('wxRepairApproval', { repairId: id, repairType })
  if (type === types.scrap) goto('bfApprovalDetail', { scrapId: id, scrapType: '1' })
  if (type === types.loss) goto('bfApprovalDetail', { scrapId: id, scrapType: '2' })
}
/**
 * A repair is named more closely by its `repairType`. A value other than 1 or 2 gives no text, and
 * neither does an unknown type.
 */
function kindText(entry: Entry, type = typeOf(entry)) {
  if (type === types.repair) return { 1: '维修', 2: '保养' }[String(entry.repairType)]
  return type && kinds[type].label
}
const numberOf = ({ applyNo, repairNo, scrapNo }: Entry) => applyNo ?? repairNo ?? scrapNo ?? ''
/** What the application is about, where the applicant has said it. */
const aboutOf = ({ reason, hwFault }: Entry) => reason || hwFault?.replaceAll(',', '、')
/**
 * The first call fixes type and approver for a whole list, the second draws one row. A row with
 * just `repairNo` "SQ1" takes that as its title, and the line with the number is then dropped so
 * that it does not appear twice.
 */
const look =
  (type?: ApprovalType, approver?: string) =>
  (entry: Entry): RowLook => ({
    title: aboutOf(entry) || numberOf(entry),
    right: kindText(entry, type ?? typeOf(entry)),
    lines: [
      [entry.applicantName ?? entry.applicant, entry.deptName ?? entry.applyDept].filter(Boolean).join(' · '),
      aboutOf(entry) && `单号：${numberOf(entry)}`,
      spokenTime(entry.lyDate),
      approver && `审批人 ${approver}`,
    ],
  })
/**
 * A function, so that each request names whoever is signed in at that time.
 */
const me = () => ({ operatorId: context.user.id })

/** All that waits for the user's approval. */
export const approvalManageCtrl = () =>
  statusList<Entry>({
    title: '待我审批',
    tabs: approvalTypes.map(type => ({
      code: String(type),
      label: kinds[type].label,
      due: true,
      holds: entry => typeOf(entry) === type,
    })),
    // `orderStatus` is the code of the tab, here a type. For "全部" there is none: `getApprovalOrders` answers all types,
    // whichever it is asked for
    load: ({ orderStatus }) =>
      orderStatus
        ? listOf('getApprovalOrder', { ...me(), approvalType: orderStatus })
        : listOf('getApprovalOrders', { ...me(), approvalType: '1' }),
    row: look(),
    // Wrapped, because a second argument passed by the list would otherwise be taken for the type.
    open: entry => open(entry),
    corner: () => ({ label: '查找', run: () => goto('approvalPage') }),
  })
export const approvalPageCtrl = () =>
  keywordList<Entry>({
    title: '待我审批',
    find: variableName => listOf('queryApprovalOrder', { ...me(), variableName }),
    row: look(),
    open: entry => open(entry),
  })

/** The applications of one kind that wait for the user, with a menu entry of their own. */
const pending = {
  repair: { title: '维保审批', operation: 'getRepairApproval', type: (): ApprovalType => types.repair, params: {} },
  scrap: { title: '报废审核', operation: 'getBfApproval', type: scrapKind(types.scrap), params: { applyType: '1' } },
  loss: { title: '丢失审核', operation: 'getDsApproval', type: scrapKind(types.loss), params: { applyType: '2' } },
} as const
interface PendingParams {
  of: keyof typeof pending
}
/** A row without a `scrapType` is of the kind that its list is for. */
function scrapKind(usual: typeof types.scrap | typeof types.loss) {
  // Stays inside the function: `pending` above calls `scrapKind` while the module loads, when a
  // constant declared down here would not exist yet.
  const byScrapType: Record<string, ApprovalType | undefined> = { 1: types.scrap, 2: types.loss }
  return ({ scrapType }: Entry): ApprovalType => byScrapType[String(scrapType)] ?? usual
}
export function pendingCtrl({ of }: PendingParams) {
  const { title, operation, type, params } = pending[of]
  // Only scrappings and losses get a line naming the user as approver.
  const approver = of === 'repair' ? undefined : context.user.empName
  return listScreen<Entry>({
    title,
    pages: () => listOf(operation, { ...me(), ...params }),
    empty: '没有待审批的申请',
    back: goHome,
    // The type is worked out for each row, here and in `open` alike, so the label and the screen
    // that opens agree.
    row: entry => look(type(entry), approver)(entry),
    open: entry => open(entry, type(entry)),
  })
}

interface StepsParams {
  relaId: string
  operation: 'getSqApprovalRecord' | 'getWbApprovalRecord' | 'getbdApprovalRecord'
}
export const approvalRecordCtrl = ({ relaId, operation }: StepsParams) =>
  listScreen<StepRow>({
    title: '审批记录',
    // The record answered is itself the array of steps; when none comes, the list is empty.
    pages: async () => (await recordOf<StepRow[]>(operation, { id: relaId }, '0')) ?? [],
    row: step => ({
      title: step.approverName,
      right: step.shResult,
      lines: [spokenTime(step.approveTimeStr), step.approveRemark],
    }),
  })
