import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

const file = () => import('./detectionJcky')

export const screens = {
  detectionJcky: listState(file, 'detectionJckyListCtrl'),
  addDetectionJcky: measureState(file, 'addDetectionJckyCtrl'),
  editDetectionJcky: measureState(file, 'addDetectionJckyCtrl'),
  addJckyRecord: measureState(file, 'addJckyRecordCtrl'),
  editJckyRecord: measureState(file, 'addJckyRecordCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
