/*
 * Compares the city companies in two reports: towers reached in a month, and people counted on one
 * day. Each load sends the time from its strip to the server and splits the answer in two: `datas`
 * gives the table its rows, while `mapList` gives the chart its names and series as parallel
 * columns, picked by position.
 */
import { getNowFormatDate } from '@/core/dates'
import { type AxisChart, axisChart } from '@/kit/chart/charts'
import { weekStrip } from '@/kit/dates/weekStrip'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { Column } from '@/kit/table/columns'
import { statisticsMonths } from '../periods'
import type { CompanyRow } from './assumed'
import { reachedColumns } from './reached'
import { type MapList, tongji } from './shared'

interface CompaniesAnswer {
  datas: CompanyRow[]
  mapList: MapList
}
const color = '#1E89A2'
const company: Column<CompanyRow> = { label: '公司', text: row => row.companyName }
/**
 * Puts the company's name on the first line and each figure on its own line below, so a pair of
 * "人数" and 12 reads "人数:12".
 */
const tipOf =
  (what: string): AxisChart['tip'] =>
  (name, figures) =>
    [`${what}：${name}`, ...figures.map(line => line.join(':'))].join('\n')

/**
 * The towers that each city's company has reached in a month. At first it is the current month, even if the strip opens
 * on a month that was chosen in another report.
 */
export function diShiXSTongjiCtr() {
  const period = statisticsMonths()
  let chosenMonth: string | undefined
  // Changes of the strip other than a tap leave `chosenMonth` alone, so they do not move the
  // report off the current month.
  period.onChoice(how => {
    if (how === 'tap') chosenMonth = `${period.yearMonth}-01 00:00:01`
  })

  async function load() {
    const startDateStr = chosenMonth ?? getNowFormatDate()
    const [year, month] = startDateStr.split('-')
    // Compared as text, so both sides need the month in two digits: "2024-03" does not equal
    // "2024-3".
    const isMarkedInStrip = period.yearMonth === `${year}-${month}`
    const { datas, mapList } = await tongji<CompaniesAnswer>('getDiShiXSTongJi', { startDateStr })
    const chart = axisChart({
      title: '杆塔到达分析',
      names: mapList?.[0],
      axes: { values: '杆塔数', rates: '到达率' },
      series: [
        { name: '已巡视杆塔数', data: mapList?.[2], color },
        { name: '到达率', data: mapList?.[3], rate: '已巡视/全部', average: '平均值', unlisted: true },
      ],
      tip: tipOf('公司'),
      tools: ['shape', 'restore', 'save'],
    })
    // The month is spelled out only when the strip marks another one; `Number` drops the zero, so
    // "03" becomes "3月".
    return {
      period: isMarkedInStrip ? undefined : `${year}年${Number(month)}月`,
      charts: [chart],
      table: tableOf<CompanyRow>(datas, [company, ...reachedColumns]),
    }
  }
  return reportScreen({ title: '地市巡视统计', period, loadsOn: 'tap', views: [{ load }] })
}

/** The people of each city's company on one day. */
export function diShiRYTongjiCtr() {
  // the seven days until today, written "03-01"
  const period = weekStrip({ today: 'last', padded: true })
  async function load() {
    const { datas, mapList } = await tongji<CompaniesAnswer>('getDiShiRYTongJi', { sbsj: period.day })
    const chart = axisChart({
      title: '人员到达分析',
      names: mapList?.[0],
      axes: { names: '公司', values: '人数' },
      series: [{ name: '人数', data: mapList?.[1], color }],
      tip: tipOf('地市'),
      tools: ['restore', 'save'],
    })
    return { charts: [chart], table: tableOf(datas, [company, { label: '人数', text: row => row.count }]) }
  }
  return reportScreen({ title: '地市人员统计', period, loadsOn: 'tap', views: [{ load }] })
}
