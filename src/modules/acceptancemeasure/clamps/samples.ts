import { measured } from '../../../../demo/acceptance/measurements'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  editTubeLine: { params: world => ({ item: measured(world, '4')[0].record, type: '1' }) },
  editTubeLinedn: { params: world => ({ item: measured(world, '4')[3].record, type: '2' }) },
}
