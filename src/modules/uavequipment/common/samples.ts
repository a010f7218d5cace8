import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  uavMaterialSign: { params: { title: '申请人签名' } },
  approvalSign: { params: { title: '审批人签名' } },
  uavQsSign: { params: { title: '领用人签名' } },
  bfSign: { params: { title: '申请人签名' } },
  gdMap: { as: 'chenfei' },
}
