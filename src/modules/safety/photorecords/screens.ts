import { statesOf } from '@/kit/screen/pageState'

const state = statesOf(() => import('./PhotoRecordPage.vue'))
const records = () => import('./photoRecord')

export const screens = {
  xunshiSb: state(records, 'XunshiSbCtrl'),
  xunshiSbChakan: state(records, 'XunshiSbChakanCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
