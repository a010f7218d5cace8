import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const pilot = 'chenfei'
const keeper = 'tianjing'
const approver = 'sunhao'
const signing = (title: string) => ({ params: { title, whose: 'user' as const } })

export const samples: Samples<typeof screens> = {
  uavScanBind: { as: keeper },
  uavMaterialArea: { as: keeper },
  addNewArea: { as: keeper },
  materialInsurance: { as: keeper, params: { item: 'SN2600021' } },

  rkManage: { as: keeper },
  sbRkDetail: { as: keeper, params: { rkId: 'ek-1' } },
  hcRkDetail: { as: keeper, params: { rkId: 'ek-2' } },
  hcRuku: { as: keeper },
  shebruku: { as: keeper },
  purchaseMaterial: { as: keeper },
  purchaseDetail: {
    as: keeper,
    params: { id: 'ep-1', projectName: '2026年无人机补充购置', purchaseNo: 'CG20260031' },
  },
  queryMaterial: { as: pilot },

  reqApply: { as: pilot },
  getNewPage: { as: pilot },
  addReqApply: { as: pilot },
  addHcApply: { as: pilot },
  applyAgain: { as: pilot, params: { applyId: 'er-4' } },
  hcApplyAgain: { as: pilot, params: { applyId: 'er-2' } },
  applyDetail: { as: pilot, params: { applyId: 'er-4' } },
  hcApplyDetail: { as: pilot, params: { applyId: 'er-2' } },

  deviceOut: { as: keeper },
  deviceOutPage: { as: keeper },
  ckDetail: { as: keeper, params: { applyId: 'er-6' } },
  shebchuku: { as: keeper, params: { applyId: 'er-1' } },
  yjChuku: { as: keeper },
  hcChuku: { as: keeper, params: { applyId: 'er-5' } },
  signCircle: { as: pilot },
  qsCkDetail: { as: pilot, params: { ckId: 'eo-2' } },
  qsHcCkDetail: { as: pilot, params: { ckId: 'eo-3' } },
  ckOrderDet: { as: pilot, params: { ckId: 'eo-1' } },

  repairApply: { as: pilot },
  repairNewPage: { as: pilot },
  addRepairApply: { as: pilot, params: { repairType: '1' } },
  repairDetail: { as: pilot, params: { repairId: 'ep-5', repairType: '2' } },
  accidentDetail: { as: pilot, params: { repairId: 'ep-1' } },
  wxRecords: { as: keeper },
  wxRecordsPage: { as: keeper },
  djRepair: { as: keeper, params: { repairId: 'ep-4', materialId: 'ed-32' } },
  smDjRepair: { as: keeper },

  bfApply: { as: pilot },
  dsApply: { as: pilot },
  bfNewPage: { as: pilot },
  dsNewPage: { as: pilot },
  bfAddApply: { as: pilot, params: { scarpType: '2' } },
  bfOrderCommit: { as: pilot, params: { item: '1', scrapId: 'ez-5' } },
  bfComit: { as: pilot, params: { item: '1', scrapId: 'ez-5' } },

  approvalManage: { as: approver },
  approvalPage: { as: approver },
  wxApproval: { as: approver },
  bfApproval: { as: approver },
  dsApproval: { as: approver },
  sqApprovalRecord: { as: approver, params: { relaId: 'er-1' } },
  wbApprovalRecord: { as: approver, params: { relaId: 'ep-1' } },
  bdApprovalRecord: { as: approver, params: { relaId: 'ez-1' } },
  approvalDetail: { as: approver, params: { applyId: 'er-3' } },
  hcApprovalDetail: { as: approver, params: { applyId: 'er-2' } },
  wxRepairApproval: { as: approver, params: { repairId: 'ep-1', repairType: '1' } },
  bfApprovalDetail: { as: approver, params: { scrapId: 'ez-1', scrapType: '1' } },

  uavMaterialSign: signing('申请人签名'),
  approvalSign: signing('审批人签名'),
  uavQsSign: signing('领用人签名'),
  bfSign: signing('申请人签名'),
  gdMap: { as: pilot },
}
