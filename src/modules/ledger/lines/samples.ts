import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { lineId: 'l-tq', lineName: '500kV泰泉I线' }
const station = { params: { tjdeptId: 'o-1' } }

export const samples: Samples<typeof screens> = {
  taiZhangForm: { params: { item_detail: { id: 'l-qd', show: '2' } } },
  dsjJcglJiaokuaTaizhang: { params: { item, type: 'JCKY' } },
  dsjJcglJiaokuaTaizhangRecode: { params: { item: { id: 'jk-l-tq-020' } } },
  dsjAccrossList: { params: { item, type: 'SK' } },
  lineList: station,
  towerTzList: station,
  userTzList: station,
  scribblingsTzList: { params: { xsTjLineId: 'l-qd' } },
  xsTzList: { params: { tjTower: 'l-qd-021' } },
}
