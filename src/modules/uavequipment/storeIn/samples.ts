import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
export const samples: Samples<typeof screens> = {
  rkManage: { as },
  sbRkDetail: { as, params: { rkId: 'ek-1' } },
  hcRkDetail: { as, params: { rkId: 'ek-2' } },
  hcRuku: { as },
  shebruku: { as },
  purchaseMaterial: { as },
  purchaseDetail: { as, params: { id: 'ep-1', projectName: '2026年无人机补充购置', purchaseNo: 'CG20260031' } },
  queryMaterial: { as: 'chenfei' },
}
