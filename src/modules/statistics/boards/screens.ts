/*
 * Maps the names of the statistics screens to their controllers and the fixed parameters they
 * start with. The controllers are imported inside functions and otherwise only as types, so
 * loading this table does not load their code. The table is also merged into the core's `States`,
 * which makes these names and parameters known to the type checker.
 */
import { withChart } from '@/kit/chart/library'
import { boardState, reportState } from '@/kit/report/reportState'
import type { dangerStatisticalCtrl } from './dangerStatistical'
import type { Level } from './shared'
import type { tourStatCtrl } from './tourStat'

/**
 * The edition is typed by the controller itself, so an option added there can be used here at
 * once.
 */
const dangers = (edition: Parameters<typeof dangerStatisticalCtrl>[0]) =>
  boardState(() => import('./dangerStatistical'), 'dangerStatisticalCtrl', edition)
const online = (level: Level) =>
  boardState(() => import('./onLineRateStatistics'), 'onLineRateStatisticsCtrl', { level })
const tours = (of: Parameters<typeof tourStatCtrl>[0]['of'], level: Level) =>
  reportState(
    withChart(() => import('./tourStat')),
    'tourStatCtrl',
    { of, level },
  )

/**
 * The order in `counts` decides which kind a board opens with, since kind 0 is its first entry.
 */
export const screens = {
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
  inspectionStatistics: boardState(() => import('./inspectionStatistics'), 'inspectionStatisticsCtrl'),
  periodicInspectionStatistics: reportState(
    withChart(() => import('./periodicInspectionStatistics')),
    'periodicInspectionStatisticsCtrl',
  ),
}
/**
 * An interface cannot extend a `typeof` expression directly, hence this alias.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
