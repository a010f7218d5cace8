import { screen } from '@/core/screens'
import { reportState } from '@/kit/report/reportState'

const plans = () => import('./monthReport.vue')
const openRate = () => import('./openRate')
const cities = () => import('./diShiTongji')
const towers = () => import('./towerAnaylze')
export const screens = {
  monthReport: screen(plans, { kind: 'zhouqi' }),
  monthReport_teshu: screen(plans, { kind: 'teshu' }),
  monthReport_jiancha: screen(plans, { kind: 'jiancha' }),
  dailyAnaylze: screen(() => import('./dailyAnaylze.vue')),
  areaAnaylze: reportState(() => import('./areaAnaylze'), 'areaAnaylzeCtrl'),
  taskAnaylze: reportState(() => import('./taskAnaylze'), 'taskAnaylzeCtrl'),
  towerAnaylze: reportState(towers, 'towerAnaylzeCtrl'),
  towerDetail: reportState(towers, 'towerDetailCtrl'),
  attendanceRate: reportState(() => import('./attendanceRate'), 'attendanceRateCtrl'),
  dayOpenRate: reportState(openRate, 'dayOpenRateCtrl'),
  monthOpenRate: reportState(openRate, 'monthOpenRateCtrl'),
  diShiXSTongji: reportState(cities, 'diShiXSTongjiCtr'),
  diShiRYTongji: reportState(cities, 'diShiRYTongjiCtr'),
  inspectionArrivalAnalysis: reportState(() => import('./inspectionArrivalAnalysis'), 'inspectionArrivalAnalysisCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
