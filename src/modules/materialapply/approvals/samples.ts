import { paperRow } from '../../../../demo/materials/applications'
import type { Samples } from '../../../../test/samples'
import type { World } from '../../../../demo/world'
import type { screens } from './screens'

const as = 'sunhao'
const paper = (id: string) => ({ as, params: (world: World) => ({ item: paperRow(world, id) }) })
export const samples: Samples<typeof screens> = {
  wxshlb: { as },
  wxsh: paper('wx-33'),
  jcshlb: { as },
  jcsh: paper('jc-28'),
  bfshlb: { as },
  bfsh: paper('bf-25'),
}
