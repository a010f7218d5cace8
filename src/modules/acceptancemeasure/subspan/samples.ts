import { measured } from '../../../../demo/acceptance/measurements'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  editTimeSpan: { params: world => ({ item: measured(world, '3')[0].record, type: '2' }) },
}
