import { detailsOf, publishedRow } from '../../../../demo/tasks/dispatch'
import { allVisits, dayOf, tasks } from '../../../../demo/tasks/work'
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const periodic = `periodic-l-qd-${dayOf().slice(0, 7)}`
const opened = (id: string) => (world: World) => {
  const task = tasks(world).find(({ id: taskId }) => taskId === id)!
  return { item: { ...publishedRow(world, task), ...detailsOf(world, task) } }
}
const lines = { lineIds: 'l-qd,', renwudate: '' }

export const samples: Samples<typeof screens> = {
  renwuxiada: { params: { item: { selectedYuedujihuaIds: `plan-key-l-qd,plan-${periodic},`, renwudate: '' } } },
  renwuxiadaForTeShu: { params: { item: lines, type_teshu: 1 } },
  renwuxiadaForTeShuJianCha: { params: { item: lines } },
  xiugairenwu: { params: opened(`task-${periodic}`) },
  xiugairenwuForTeShu: { params: opened('task-today') },
  faBuDetail: { params: opened(`task-${periodic}`) },
  riguankongList: { params: { riguankongListItem: { id: `task-${periodic}` } } },
  xunjiandetail: {
    params(world) {
      const { opid, towerId } = allVisits(world)[0]
      const tower = { opobjid: towerId, opobjname: world.tower(towerId)!.towerName, basCTower: {} }
      return { stateParamsXunjiandetailCtrl: { ...tower, opid, major: '2', workTypeStr: '周期巡视' } }
    },
  },
}
