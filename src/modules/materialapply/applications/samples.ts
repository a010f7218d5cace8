import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'jc-28', mcode: 'JC20260128', applicantName: '李伟', remark: '安全带年度试验' }
export const samples: Samples<typeof screens> = {
  wxgl: { as: 'liwei' },
  jcgl: { as: 'liwei' },
  bfglIndex: { as: 'liwei' },
  wxglDetail: { params: { item } },
  jcsqDetail: { params: { item } },
  bfglDetail: { params: { item } },
}
