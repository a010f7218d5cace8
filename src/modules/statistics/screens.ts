import { screen } from '@/core/screens'
import { withChart } from '@/kit/chart/library'
import { boardState, reportState } from '@/kit/report/reportState'
import type { dangerStatisticalCtrl } from './boards/dangerStatistical'
import type { Level } from './boards/shared'
import type { tourStatCtrl } from './boards/tourStat'

const plans = () => import('./reports/monthReport')
const openRate = withChart(() => import('./reports/openRate'))
const cities = withChart(() => import('./reports/diShiTongji'))
const towers = () => import('./reports/towerAnaylze')
const dangers = (edition: Parameters<typeof dangerStatisticalCtrl>[0]) =>
  boardState(() => import('./boards/dangerStatistical'), 'dangerStatisticalCtrl', edition)
const online = (level: Level) =>
  boardState(() => import('./boards/onLineRateStatistics'), 'onLineRateStatisticsCtrl', { level })
const tours = (of: Parameters<typeof tourStatCtrl>[0]['of'], level: Level) =>
  reportState(
    withChart(() => import('./boards/tourStat')),
    'tourStatCtrl',
    { of, level },
  )

export const screens = {
  monthReport: reportState(withChart(plans), 'monthReportCtrl', { kind: 'zhouqi' }),
  monthReport_teshu: reportState(withChart(plans), 'monthReportCtrl', { kind: 'teshu' }),
  monthReport_jiancha: reportState(plans, 'monthReportCtrl', { kind: 'jiancha' }),
  dailyAnaylze: screen(withChart(() => import('./reports/dailyAnaylze.vue'))),
  areaAnaylze: reportState(
    withChart(() => import('./reports/areaAnaylze')),
    'areaAnaylzeCtrl',
  ),
  taskAnaylze: reportState(() => import('./reports/taskAnaylze'), 'taskAnaylzeCtrl'),
  towerAnaylze: reportState(towers, 'towerAnaylzeCtrl'),
  towerDetail: reportState(towers, 'towerDetailCtrl'),
  attendanceRate: reportState(() => import('./reports/attendanceRate'), 'attendanceRateCtrl'),
  dayOpenRate: reportState(openRate, 'dayOpenRateCtrl'),
  monthOpenRate: reportState(openRate, 'monthOpenRateCtrl'),
  diShiXSTongji: reportState(cities, 'diShiXSTongjiCtr'),
  diShiRYTongji: reportState(cities, 'diShiRYTongjiCtr'),
  inspectionArrivalAnalysis: reportState(
    withChart(() => import('./reports/inspectionArrivalAnalysis')),
    'inspectionArrivalAnalysisCtrl',
  ),

  defectStatisticalDS: dangers({ level: 'city', counts: ['defect', 'hazard'] }),
  troubleStatisticalDS: dangers({ level: 'city', counts: ['hazard'], gradedToday: true }),
  dangerStatistical: dangers({ level: 'province', counts: ['defect', 'hazard'] }),
  defectStatistical: dangers({ level: 'province', counts: ['defect'] }),
  troubleStatistical: dangers({ level: 'province', counts: ['hazard'] }),
  onLineRateStatisticsDS: online('city'),
  onLineRateStatistics: online('province'),
  jianceTourStatDS: tours('jiance', 'city'),
  lineTourStatDS: tours('line', 'city'),
  towerTourStatDS: tours('tower', 'city'),
  jianceTourStat: tours('jiance', 'province'),
  lineTourStat: tours('line', 'province'),
  towerTourStat: tours('tower', 'province'),
  inspectionStatistics: boardState(() => import('./boards/inspectionStatistics'), 'inspectionStatisticsCtrl'),
  periodicInspectionStatistics: reportState(
    withChart(() => import('./boards/periodicInspectionStatistics')),
    'periodicInspectionStatisticsCtrl',
  ),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
