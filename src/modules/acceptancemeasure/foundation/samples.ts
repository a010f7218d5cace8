import { measured } from '../../../../demo/acceptance/measurements'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  editBasicInspect: { params: world => ({ item: measured(world, 'F')[1].record, type: '2' }) },
  basicInspectDetail: { params: world => ({ item: measured(world, 'F')[1].record }) },
}
