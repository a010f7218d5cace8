import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'sunhao'
export const samples: Samples<typeof screens> = {
  approvalManage: { as },
  approvalPage: { as },
  wxApproval: { as },
  bfApproval: { as },
  dsApproval: { as },
  sqApprovalRecord: { as, params: { relaId: 'er-1' } },
  wbApprovalRecord: { as, params: { relaId: 'ep-1' } },
  bdApprovalRecord: { as, params: { relaId: 'ez-1' } },
  approvalDetail: { as, params: { applyId: 'er-3' } },
  hcApprovalDetail: { as, params: { applyId: 'er-2' } },
  wxRepairApproval: { as, params: { repairId: 'ep-1', repairType: '1' } },
  bfApprovalDetail: { as, params: { scrapId: 'ez-1', scrapType: '1' } },
}
