import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  signaDetectCtrl: { as: 'liwei', params: { item: { titleName: '接地电阻测量' }, whose: 'user' } },
}
