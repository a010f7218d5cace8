import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

/** One of two circuits on its tower. */
const tower = { lineId: 'l-qd', lineName: '220kV泉东线', towerId: 'l-qd-005', towerNo: '005' }

export const samples: Samples<typeof screens> = {
  addInfrared: { as: 'liwei', params: { hwItem: tower } },
}
