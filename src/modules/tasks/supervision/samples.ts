/*
 * Example parameters, and for some the user, with which screens of this folder can be opened.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

/**
 * The Swedish locale writes yyyy-MM-dd in local time; the first 8 characters of 2025-11-20,
 * "2025-11-", then give 2025-11-01.
 */
const today = new Date().toLocaleDateString('sv')
const first = `${today.slice(0, 8)}01`
const scope = { startDateStr: first, endDateStr: today, deptId: 'o-1' }

export const samples: Samples<typeof screens> = {
  wodeyuqi: { as: 'liwei' },
  wodeyuqi_teshu: { as: 'liwei' },
  yujingtongjiOwner: {
    params: { owner: { ownerId: 'u-liwei', ownerName: '李伟', unitid: 'o-1' }, startDateStr: first, major: '1' },
  },
  yujingtongjiTower: {
    params: { tower: { towerId: 'l-qd-021', towerName: '220kV泉东线021号杆塔' }, dateStr: first, major: '1' },
  },
  queryTowerOpLines: { params: { team: { id: 'o-1', name: '输电运维一班' }, scope } },
  queryTowerOpTowers: { params: { line: { id: 'l-qd', lineName: '220kV泉东线' }, scope } },
}
