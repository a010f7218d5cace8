/*
 * Opens the two task screens that need params: the towers of plan-1, and the defects of tower 003
 * for a group of type "1".
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const task = { id: 'plan-1', planType: '1', panelType: '1', lName: '验收一组', ysStage: '2' }
const tower = { towerId: 'l-ds-003', lineId: 'l-ds', lineName: '110kV东山线', towerNo: '003' }
export const samples: Samples<typeof screens> = {
  woderenwuForTower: { params: { item: task } },
  woderenwuxqForLine: { params: { item: tower, group: { majorType: '1' } } },
}
