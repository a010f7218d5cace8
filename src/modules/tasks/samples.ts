/*
 * Builds sample parameters for the task screens, keyed by the names in the `screens` table beside
 * it. An entry can name a user in `as`, and its `params` are either a plain object or a function
 * that takes the demo world. The functions pick tasks and visits out of that world, while the date
 * ranges are worked out once, when the module loads.
 */
import { detailsOf, publishedRow } from '../../../demo/tasks/dispatch'
import { allVisits, dayOf, tasks } from '../../../demo/tasks/work'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

/**
 * The first seven characters of a day such as 2024-05-17 are 2024-05, so the id follows the
 * current month.
 */
const periodic = `periodic-l-qd-${dayOf().slice(0, 7)}`
const opened = (id: string) => (world: World) => {
  // The `!` checks nothing at run time, so `id` has to be one of the world's tasks. In the spread
  // below, fields of `detailsOf` win over those of the same name in the row.
  const task = tasks(world).find(({ id: taskId }) => taskId === id)!
  return { item: { ...publishedRow(world, task), ...detailsOf(world, task) } }
}
const lines = { lineIds: 'l-qd,' }
const station = { officeId: 'o-1', officeName: '输电运维一班', zgts: 20, yxsgts: 66, gtddl: '76.74%' }
/**
 * The Swedish locale writes a day as 2024-05-17, in local time; `toISOString` would give the day
 * in UTC, which can differ around midnight.
 */
const today = new Date().toLocaleDateString('sv')
/**
 * Eight characters keep "2024-05-" with its last hyphen, and "01" completes the first of the
 * month.
 */
const first = `${today.slice(0, 8)}01`
const scope = { startDateStr: first, endDateStr: today, deptId: 'o-1' }

export const samples: Samples<typeof screens> = {
  renwuxiada: { params: { item: { selectedYuedujihuaIds: `plan-key-l-qd,plan-${periodic},` } } },
  renwuxiadaForTeShu: { params: { item: lines, type_teshu: 1 } },
  renwuxiadaForTeShuJianCha: { params: { item: lines } },
  xiugairenwu: { params: opened(`task-${periodic}`) },
  xiugairenwuForTeShu: { params: opened('task-today') },
  faBuDetail: { params: opened(`task-${periodic}`) },
  riguankongList: { params: { riguankongListItem: { id: `task-${periodic}` } } },
  xunjiandetail: {
    params(world) {
      // Needs at least one visit in the world: destructuring an undefined first element throws.
      const { opid, towerId } = allVisits(world)[0]
      const tower = { opobjid: towerId, opobjname: world.tower(towerId)!.towerName, basCTower: {} }
      return { stateParamsXunjiandetailCtrl: { ...tower, opid, major: '2', workTypeStr: '周期巡视' } }
    },
  },

  deptUserTJMore: { as: 'liwei' },
  xsOfficeStatistics: { params: { item: { ...station, uavddl: '40%', rxddl: '61.5%', zyxsl: '79%', zxxsl: '55%' } } },
  rxJxStatistics: { params: { jrTjtype: '3' } },
  zyZxStatistics: { params: { jrTjtype: '5' } },
  xsTowerDetail: { params: { type: '1', deptId: 'o-1' } },
  xsMajorTowerDetail: { params: { type: '2', lineId: 'l-tq', major: '1' } },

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
