/*
 * Gives the channel map a fixed place, shared by the map and the user, and at most twenty towers
 * of one line.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  tongdaoXunshiMap: {
    as: 'liwei',
    params(world) {
      const position = { lontitude: '117.05', latitude: '36.66' }
      const towers = world.towers.filter(tower => tower.lineId === 'l-qd').slice(0, 20)
      return { item: { showBottom: true, position, userPosition: { ...position, empName: '李伟' }, towers } }
    },
  },
}
