import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  uavMaterialSign: { params: { title: '申请人签名', whose: 'user' } },
  approvalSign: { params: { title: '审批人签名', whose: 'user' } },
  uavQsSign: { params: { title: '领用人签名', whose: 'user' } },
  bfSign: { params: { title: '申请人签名', whose: 'user' } },
  gdMap: { as: 'chenfei' },
}
