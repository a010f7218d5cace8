/*
 * Describes two forms to `keptForm`: the user, the screen with its parameters, how to open and
 * fill it, and how to read back what was entered. Parameters and controller share one object, so
 * both speak of the same photos or tower.
 */
import { keptForm, type } from '../../../test/forms'
import { cameras } from '../../../test/offlineVisits'
import { uavReportCtrl } from './photos/uavReport'
import { provinceJiaYanTowerCtrl } from './towers/provinceJiaYanTower'

const photos = { towerId: 't-1', towerName: '#001', item: 'a-1,a-2', flightType: '1' }
const tower = { id: 'p', towerId: 'l-qd-001', latitude_gps: '31', longitude_gps: '117' }

keptForm('a defect that flight photos show', {
  as: 'chenfei',
  state: 'uavReport',
  params: photos,
  open: () => uavReportCtrl(photos),
  fill: ({ form: defect, fields }) => type(fields, defect, { recordRemarks: '绝缘子破损' }),
  entered: ({ form: defect }) => defect.recordRemarks,
})
keptForm('where a tower stands, and its photo', {
  as: 'gaolin',
  state: 'provinceJiaYanTower',
  params: { item: tower },
  open: () => provinceJiaYanTowerCtrl({ item: tower }),
  async fill({ getDingWei, photos: list }) {
    cameras()
    await getDingWei()
    await list.take()
  },
  // Compares the files themselves, together with the located state.
  entered: ({ state, photos: list }) => [state, list.photos.map(({ file }) => file)],
})
