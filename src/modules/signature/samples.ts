import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  sign: { params: { item: { title: '线路台账审批签名' }, whose: 'user' } },
}
