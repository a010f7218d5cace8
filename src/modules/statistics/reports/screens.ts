/*
 * Registers the report screens under the names that `goto` takes, with imports that load a
 * report's code on demand. `withChart` wraps the imports of screens that draw charts, and
 * `reportState` takes the name of the controller its module exports.
 */
import { screen } from '@/core/screens'
import { withChart } from '@/kit/chart/library'
import { reportState } from '@/kit/report/reportState'

const plans = () => import('./monthReport.vue')
const openRate = withChart(() => import('./openRate'))
const cities = withChart(() => import('./diShiTongji'))
const towers = () => import('./towerAnaylze')
/**
 * The three plan reports share one component and differ by `kind`; jiancha goes without the chart
 * library.
 */
export const screens = {
  monthReport: screen(withChart(plans), { kind: 'zhouqi' }),
  monthReport_teshu: screen(withChart(plans), { kind: 'teshu' }),
  monthReport_jiancha: screen(plans, { kind: 'jiancha' }),
  dailyAnaylze: screen(withChart(() => import('./dailyAnaylze.vue'))),
  areaAnaylze: reportState(
    withChart(() => import('./areaAnaylze')),
    'areaAnaylzeCtrl',
  ),
  taskAnaylze: reportState(() => import('./taskAnaylze'), 'taskAnaylzeCtrl'),
  towerAnaylze: reportState(towers, 'towerAnaylzeCtrl'),
  towerDetail: reportState(towers, 'towerDetailCtrl'),
  attendanceRate: reportState(() => import('./attendanceRate'), 'attendanceRateCtrl'),
  dayOpenRate: reportState(openRate, 'dayOpenRateCtrl'),
  monthOpenRate: reportState(openRate, 'monthOpenRateCtrl'),
  diShiXSTongji: reportState(cities, 'diShiXSTongjiCtr'),
  diShiRYTongji: reportState(cities, 'diShiRYTongjiCtr'),
  inspectionArrivalAnalysis: reportState(
    withChart(() => import('./inspectionArrivalAnalysis')),
    'inspectionArrivalAnalysisCtrl',
  ),
}
type Table = typeof screens
/**
 * Merges the names and params of this table into the core's `States`, so the types follow when a
 * screen is added.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}
