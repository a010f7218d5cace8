import { road } from '../../../../test/roads'
import { provinceJiaYanTowerCtrl } from './provinceJiaYanTower'

const item = { id: 'p', towerId: 'l-qd-001', latitude_gps: '36.66', longitude_gps: '117.05' }
road('a tower’s place is checked', {
  as: 'gaolin',
  state: 'provinceJiaYanTower',
  open: () => provinceJiaYanTowerCtrl({ item }),
  fill: ({ getDingWei }) => getDingWei(),
  save: ({ submitTower }) => submitTower(),
  record: 'POST /base/app/saveCheckTowerData',
  onSite: true,
  untold: 'nobody lists the checks',
})
