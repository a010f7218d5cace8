import { detectionsOf } from '../../../demo/detection/store'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { Earthing } from './earthing/requests'
import type { screens } from './screens'

const failed: Earthing = {
  id: 'jd-2',
  type: '1',
  lineName: '220kV泉东线',
  towerId: 'l-qd-014',
  towerNo: '014',
  towerType: '3',
  design: '10',
  jjxs: '1.5',
  gaugeda: '5.1',
  gaugeda2: '7.65',
  gaugedb: '9.6',
  gaugedb2: '14.40',
  gaugeflag: '1',
  personName: '王芳',
  examineTime: '2026-10-16 10:20:00',
}
const retrofitted: Earthing = { ...failed, gaugedb: '5', gaugedb2: '7.50', gaugeflag: '0', stantanceStates: '2' }
/** A step opens only on a record that still waits for it. */
const waiting = (id: string) => (world: World) => ({
  item: detectionsOf<Earthing>(world, 'GPJDDZCL').find(detection => detection.id === id)!.record,
})
/** One of two circuits on its tower. */
const tower = { lineId: 'l-qd', lineName: '220kV泉东线', towerId: 'l-qd-005', towerNo: '005' }
const crossing = { params: { item: 'jk-l-tq-020' } }

export const samples: Samples<typeof screens> = {
  addDetectionClresistanceReadonly: { params: { item: failed } },
  updateClDetectionClresistance: { params: { item: 'jd-2' } },
  gzDetectionClresistance: { params: waiting('jd-2') },
  gzDetectionClresistanceReadonly: { params: { item: failed } },
  ysDetectionClresistance: { params: waiting('jd-5') },
  ysDetectionClresistanceReadonly: { params: { item: retrofitted } },

  addInfrared: { as: 'liwei', params: { hwItem: tower } },

  olvuDetectionCjgcForm: { params: { entry: { id: 'jc-CJGC-1', show: '1' } } },
  olvuDetectionDtjcForm: { params: { entry: { id: 'jc-DTJC-1', show: '2' } } },
  olvuDetectionYmjcForm: { params: { entry: { id: 'jc-YHMDJC-1', show: '2' } } },

  modifyJckyTaiZhang: crossing,
  jckyTaiZhangDetail: crossing,
  jcgljiaokuataizhangRecode: crossing,
  jckyrecordList: { params: { jk_item_detail: { towerId: 'l-tq-020' } } },
  addJckyTaiZhangRecodeNew: crossing,
  modifyJckyTaiZhangRecode: { params: { item: 'jk-l-tq-020-1' } },

  signaDetectCtrl: { as: 'liwei', params: { item: { titleName: '接地电阻测量' }, whose: 'user' } },
}
