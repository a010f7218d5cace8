/*
 * Supplies sample parameters for the two board screens: a position, no towers, and online staff
 * taken from the demo world.
 */
import { onlineStaff } from '../../../../demo/maps/staff'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

/**
 * boardStaff leaves out of users whoever has this empName, so the user is not drawn twice.
 */
const at = (empName: string) => ({ lontitude: '117.05', latitude: '36.66', empName })

export const samples: Samples<typeof screens> = {
  position: {
    params: world => ({ item: { position: at('王芳'), towers: [], users: onlineStaff(world, { unitId: 'o-1' }) } }),
  },
  position_shenji: {
    as: 'gaolin',
    params: world => ({ item: { position: at('高琳'), towers: [], users: onlineStaff(world, { shenjiFlag: '1' }) } }),
  },
}
