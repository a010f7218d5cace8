import { screen } from '@/core/screens'
import { statesOf } from '@/kit/screen/pageState'

const areaState = statesOf(() => import('./AreaPage.vue'))
const areas = () => import('./areas')

export const screens = {
  uavScanBind: screen(() => import('./uavScanBind.vue')),
  uavMaterialArea: areaState(areas, 'uavMaterialAreaCtrl'),
  addNewArea: areaState(areas, 'addNewAreaCtrl'),
  materialInsurance: screen(() => import('./materialInsurance.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
