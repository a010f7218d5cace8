/*
 * Shows the periodic patrols of the province by unit, as bars and as a table drawn from one
 * answer. The report screen hands the conditions of the filter to the loader, which joins them
 * with the days of the period.
 */
import { getNowDate } from '@/core/dates'
import { listFilter } from '@/kit/filter/listFilter'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { Params } from '@/core/http'
import { statisticsDays } from '../periods'
import type { ReachedRow } from '../reports/assumed'
import { reachedColumns } from '../reports/reached'
import { arrivalBars, type Figure, tongji } from '../reports/shared'
import { crossingFlags } from './assumed'

/** The province's periodic patrols. Its answer is assumed to be like those of `dailyAnaylze`. */
export function periodicInspectionStatisticsCtrl() {
  // Opens on a working week; on Sunday 2026-05-17 that is the coming one, 05-18 to 05-22.
  const period = statisticsDays({ since: 'workweek' })
  const filter = listFilter([
    { key: 'sankuaFlag', label: '是否三跨', items: crossingFlags, optional: true },
    { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE', optional: true },
  ])
  async function load(conditions: Params) {
    type Body = { datas: ReachedRow[]; chartDatas: { unitname?: string[]; gtddl?: Figure[] } }
    // The days are text with the year first, so the comparison below orders them by date:
    // "2026-05-18" is later than "2026-05-17", and the caption then says that the days are still
    // to come.
    const params = { startDateStr: period.from, endDateStr: period.to, ...conditions }
    const { datas, chartDatas } = await tongji<Body>('inspAnsUnitZYDXZListProvince', params)
    return {
      narrowedTo: params.startDateStr > getNowDate() ? '所选日期尚未到来' : undefined,
      charts: [arrivalBars({ names: chartDatas?.unitname, axes: { names: '单位' } }, chartDatas?.gtddl)],
      table: tableOf(datas, [{ label: '单位', text: row => row.unitname }, ...reachedColumns]),
    }
  }
  return reportScreen({ title: '周期巡视统计', period, filter, views: [{ load }] })
}
