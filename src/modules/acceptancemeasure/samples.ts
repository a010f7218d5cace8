import { type Mode, measurementKinds } from '@/domain/measure/measurementKinds'
import { exampleOf } from '../../../demo/acceptance/measurements'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const { foundation } = measurementKinds
/** Each form shows a stored record of its kind. */
const stored = Object.values(measurementKinds).map(kind => [
  kind.edit,
  { params: (world: World) => ({ item: exampleOf(world, kind), type: '2' as Mode }) },
])
export const samples: Samples<typeof screens> = {
  ...Object.fromEntries(stored),
  basicInspectDetail: { params: world => ({ item: exampleOf(world, foundation) }) },
}
