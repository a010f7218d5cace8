import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'jc-28', mcode: 'JC20260128', applicantName: '赵磊', remark: '安全带年度试验' }
export const samples: Samples<typeof screens> = {
  wxgl: { as: 'zhaolei' },
  jcgl: { as: 'zhaolei' },
  bfglIndex: { as: 'zhaolei' },
  wxglDetail: { params: { item } },
  jcsqDetail: { params: { item } },
  bfglDetail: { params: { item } },
}
