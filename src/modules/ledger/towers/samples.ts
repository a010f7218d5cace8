import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const line = { lineId: 'l-qd', lineName: '220kV泉东线' }

export const samples: Samples<typeof screens> = {
  towerTaiZhangList: { params: { sbItem: line } },
  towerTaiZhangForm: { params: { item_detail: { ...line, id: 'l-qd-007', show: '2' } } },
  dsjTowerPhotoDataList: { params: { item: { ...line, id: 'l-qd-007' } } },
  towerModify: { params: { item: 'l-qd' } },
  towerDetailsModify: { params: { item: 'l-qd-007', lineId: 'l-qd' } },
  chooseTower: { params: { item: { xlid: 'l-qd' } } },
}
