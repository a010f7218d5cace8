import { measured } from '../../../../demo/acceptance/measurements'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  editBoltRate: { params: world => ({ item: measured(world, '8')[0].record, type: '2' }) },
}
