import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  ganTaJiaoYan_new: { params: world => ({ jiaoyanTower: world.tower('l-qd-002')! }) },
}
