import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const atTower = (world: World) => ({ qianDaoTowerParams: { ...world.tower('l-qd-001')!, opstatus: '-1' } })

export const samples: Samples<typeof screens> = {
  qianDao: { as: 'liwei', params: atTower },
  qiandao_yiganliuta: { as: 'liwei', params: atTower },
  qianDaoTaskList: { as: 'liwei' },
  riChangXunShi: { as: 'liwei' },
}
