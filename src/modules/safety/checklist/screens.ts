import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const run = statesOf(() => import('./ChecklistPage.vue'))
const detail = statesOf(() => import('./DetailsPage.vue'))
const runs = () => import('./run')
const lists = () => import('./lists')
const details = () => import('./details')

export const screens = {
  aqgkRecordList: listState(lists, 'aqgkRecordListCtrl'),
  aqgkReport: run(runs, 'aqgkReportCtrl'),
  aqgkRecordDetails: detail(details, 'aqgkRecordDetailsCtrl'),
  aqgkRecordModify: run(runs, 'aqgkRecordModifyCtrl'),

  aqgkIndex: listState(lists, 'aqgkIndexCtrl'),
  aqgklist: listState(lists, 'aqgklistCtrl'),
  xunshiSbNew: run(runs, 'xunshiSbNewCtrl'),
  aqgkDetails: detail(details, 'aqgkDetailsCtrl'),

  olvuJobRecordList1: listState(lists, 'olvuJobRecordList1Ctrl'),
  addJobRecord: run(runs, 'addJobRecordCtrl'),
  aqgkDetails2: detail(details, 'aqgkDetails2Ctrl'),
  aqgkModify: run(runs, 'aqgkModifyCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
