import { measured } from '../../../../demo/acceptance/measurements'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  editDetectionJcky: { params: world => ({ item: measured(world, '9')[0].record, type: '2' }) },
  editJckyRecord: { params: world => ({ item: measured(world, '9')[1].record, type: '2' }) },
}
