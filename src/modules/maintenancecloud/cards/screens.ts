import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const cardState = statesOf(() => import('./CardPage.vue'))
const lists = () => import('./lists')
const training = () => import('./training')
const safety = () => import('./safety')

export const screens = {
  trainingList: listState(lists, 'trainingListCtrl'),
  trainingForm: cardState(training, 'trainingFormCtrl'),
  trainingDetail: cardState(training, 'trainingDetailCtrl'),
  workSafetyList: listState(lists, 'workSafetyListCtrl'),
  workSafetyForm: cardState(safety, 'workSafetyFormCtrl'),
  workSafetyMoreForm: cardState(safety, 'workSafetyMoreFormCtrl'),
  workSafetyDetail: cardState(safety, 'workSafetyDetailCtrl'),
  workSafetyMoreDetail: cardState(safety, 'workSafetyMoreDetailCtrl'),
  jxCardSignUser: screen(() => import('@/kit/signature/SignScreen.vue'), { turned: true, empty: '请先签名!' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
