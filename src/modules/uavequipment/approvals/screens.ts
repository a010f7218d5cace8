import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const steps = (operation: 'getSqApprovalRecord' | 'getWbApprovalRecord' | 'getbdApprovalRecord') =>
  listState(() => import('./lists'), 'approvalRecordCtrl', { operation })
const pending = (of: 'repair' | 'scrap' | 'loss') => listState(() => import('./lists'), 'pendingCtrl', { of })
/** `approvalType` is one of the `types` in `kinds.ts`; without it, a scrapping or a loss is approved. */
const approval = () => import('./approval.vue')
export const screens = {
  approvalManage: listState(() => import('./lists'), 'approvalManageCtrl'),
  approvalPage: listState(() => import('./lists'), 'approvalPageCtrl'),
  wxApproval: pending('repair'),
  bfApproval: pending('scrap'),
  dsApproval: pending('loss'),
  sqApprovalRecord: steps('getSqApprovalRecord'),
  wbApprovalRecord: steps('getWbApprovalRecord'),
  bdApprovalRecord: steps('getbdApprovalRecord'),
  approvalDetail: screen(approval, { approvalType: 1 }),
  hcApprovalDetail: screen(approval, { approvalType: 2 }),
  wxRepairApproval: screen(approval, { approvalType: 3 }),
  bfApprovalDetail: screen(approval),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
