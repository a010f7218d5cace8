import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const run = statesOf(() => import('./checklist/ChecklistPage.vue'))
const detail = statesOf(() => import('./checklist/DetailsPage.vue'))
const runs = () => import('./checklist/run')
const lists = () => import('./checklist/lists')
const details = () => import('./checklist/details')
const photos = statesOf(() => import('./photorecords/PhotoRecordPage.vue'))
const records = () => import('./photorecords/photoRecord')
const form = statesOf(() => import('./projects/PartsPage.vue'))
const facts = statesOf(() => import('./projects/FactsPage.vue'))
const readOnly = () => import('./projects/readOnly')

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

  xunshiSb: photos(records, 'xunshiSbCtrl'),
  xunshiSbChakan: photos(records, 'xunshiSbChakanCtrl'),

  olvuJobProjectList: listState(() => import('./projects/projectList'), 'olvuJobProjectListCtrl'),
  addProject: form(() => import('./projects/projectForm'), 'addProjectCtrl'),
  modifyProject: form(() => import('./projects/projectForm'), 'modifyProjectCtrl'),

  olvuJobSenceList1: listState(() => import('./projects/sceneList'), 'olvuJobSenceList1Ctrl'),
  addScene: form(() => import('./projects/sceneForm'), 'addSceneCtrl'),
  modifyScene: form(() => import('./projects/sceneForm'), 'modifySceneCtrl'),
  sceneDetails: facts(readOnly, 'sceneDetailsCtrl'),

  olvuJobDayReportList1: listState(() => import('./projects/dayReports'), 'olvuJobDayReportList1Ctrl'),
  addDayReport: form(() => import('./projects/dayReportForm'), 'addDayReportCtrl'),
  modifyDayReport: form(() => import('./projects/dayReportForm'), 'modifyDayReportCtrl'),
  dayReportDetails: facts(readOnly, 'dayReportDetailsCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
