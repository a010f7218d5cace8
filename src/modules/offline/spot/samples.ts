import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  suiShouPaiDetails_offline: { params: { item: 'spot-1' } },
}
