import { measured } from '../../../../demo/acceptance/measurements'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  editLineResistance: { params: world => ({ item: measured(world, '1')[0].record, type: '2' }) },
}
