import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  jcsqSign: { params: { title: '检测申请人签名', whose: 'user' } },
  bfglSign: { params: { title: '报废申请签名', whose: 'user' } },
}
