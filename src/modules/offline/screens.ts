import { screen } from '@/core/screens'
import { searchState } from '@/domain/classification/searchState'
import { listState } from '@/kit/list/listState'

const offline = { offline: true }
const planDetails = () => import('./downloads/planDetails.vue')
const visits = () => import('./patrol/xunshiList_offline.vue')
const report = () => import('@/domain/offlineReport/OfflineReport.vue')
const reports = () => import('./reports/defectsList_offline.vue')
const capture = () => import('./spot/suiShouPaiForUpload_offline.vue')

export const screens = {
  // unlike the other homes no `root`: without a network its exit leads back to where the user came from
  offlineIndex: screen(() => import('./home/offlineIndex.vue'), {}, offline),
  offLine: screen(() => import('./centre/offLine.vue'), {}, offline),

  // what is fetched while there is signal
  offLineData: listState(() => import('./downloads/offLineData'), 'offLineDataCtrl', {}, offline),
  xunshiPlan_offline: listState(() => import('./downloads/xunshiPlan_offline'), 'xunshiPlanOfflineCtrl', {}, offline),
  xunshiPlan_offlineDetail: screen(planDetails, { kind: 'patrol' }, offline),
  jsjdPlan_offline: listState(() => import('./downloads/jsjdPlan_offline'), 'jsjdPlanOfflineCtrl', {}, offline),
  jsjdTowers_offlineDetail: screen(planDetails, { kind: 'supervision' }, offline),
  offJgbData: listState(() => import('./downloads/offJgbData'), 'offJgbDataCtrl', {}, offline),
  offSagData: listState(() => import('./downloads/offSagData'), 'offSagDataCtrl', {}, offline),

  // patrols on foot and by drone
  qianDaoTaskList_offline: screen(() => import('./patrol/qianDaoTaskList_offline.vue'), {}, offline),
  riChangXunShi_offline: screen(() => import('./patrol/riChangXunShi_offline.vue'), {}, offline),
  qianDao_offline: screen(() => import('./patrol/qianDao_offline.vue'), {}, offline),
  qianDao_tdkh_offline: screen(() => import('./patrol/qianDao_tdkh_offline.vue'), {}, offline),
  lishijilu_offline: listState(() => import('./patrol/xunshiList_offline'), 'lishijilu_offlineCtrl', {}, offline),
  lishiDetail_offline: screen(visits, {}, offline),
  xunshiList_offline: screen(visits, {}, offline),
  uavTour_offline: listState(() => import('./uav/uavTour_offline'), 'uavTour_offlineCtrl', {}, offline),

  // defects and hazards
  defectsReport_offline: screen(report, { edition: 'plain' }, offline),
  defectsReportYJ_offline: screen(report, { edition: 'maintenance' }, offline),
  defectsUpgradesReport_offline: screen(report, { edition: 'upgraded' }, offline),
  defectsChange_offline: screen(report, {}, offline),
  serchKeys_offline: searchState(() => import('./reports/serchKeys_offline'), 'serchKeysOfflineCtrl', {}, offline),
  defectsList_offline: screen(reports, { table: 'own' }, offline),
  defectsList_offline2: screen(reports, { table: 'ds' }, offline),
  defectsDetail_offline: screen(() => import('./reports/defectsDetail_offline.vue'), {}, offline),

  suiShouPai_offline: screen(() => import('./spot/suiShouPai_offline.vue'), {}, offline),
  suiShouPaiForUploadPic_offline: screen(capture, { kind: 'picture' }, offline),
  suiShouPaiForUploadText_offline: screen(capture, { kind: 'text' }, offline),
  suiShouPaiForUploadVoice_offline: screen(capture, { kind: 'voice' }, offline),
  suiShouPaiForUploadVideo_offline: screen(capture, { kind: 'video' }, offline),
  // of a record that the server has
  suiShouPaiDetails_offline: screen(() => import('@/domain/spot/suiShouPaiDetails.vue'), {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
