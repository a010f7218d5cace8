import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const project = statesOf(() => import('./ProjectPage.vue'))
const form = statesOf(() => import('./PartsPage.vue'))
const detail = statesOf(() => import('./FactsPage.vue'))
const readOnly = () => import('./readOnly')

export const screens = {
  olvuJobProjectList: listState(() => import('./projectList'), 'olvuJobProjectListCtrl'),
  addProject: project(() => import('./projectForm'), 'addProjectCtrl'),
  modifyProject: project(() => import('./projectForm'), 'modifyProjectCtrl'),

  olvuJobSenceList1: listState(() => import('./sceneList'), 'olvuJobSenceList1Ctrl'),
  addScene: form(() => import('./sceneForm'), 'addSceneCtrl'),
  modifyScene: form(() => import('./sceneForm'), 'modifySceneCtrl'),
  sceneDetails: detail(readOnly, 'sceneDetailsCtrl'),

  olvuJobDayReportList1: listState(() => import('./dayReports'), 'olvuJobDayReportList1Ctrl'),
  addDayReport: form(() => import('./dayReportForm'), 'addDayReportCtrl'),
  modifyDayReport: form(() => import('./dayReportForm'), 'modifyDayReportCtrl'),
  dayReportDetails: detail(readOnly, 'dayReportDetailsCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
