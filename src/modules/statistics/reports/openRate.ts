import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { loading, pick } from '@/core/feedback'
import type { Answer, Params } from '@/core/http'
import { axisChart } from '@/kit/chart/charts'
import type { Period } from '@/kit/dates/period'
import { weekStrip } from '@/kit/dates/weekStrip'
import { type Figures, tableOf } from '@/kit/report/figures'
import { openFigures } from '@/kit/report/openFigures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { Column } from '@/kit/table/columns'
import { statisticsMonths } from '../periods'
import type { OpenPerson, OpenRow } from './assumed'
import { type MapList, rateColumn, teal, tongji } from './shared'

/** What differs between the report of a day and that of a month. */
interface Twin {
  title: string
  period: Period
  /** The chosen day or month. */
  time: () => string
  /** The chosen day, or the first day of the chosen month. */
  startDateStr: () => string
  paths: { times: string; teams: string; peopleOfTime: string; peopleOfTeam: string }
  /** The name of the part of the day or month that a row counts. */
  batchName: (row: OpenRow) => string | undefined
  /** The parameters by which the people of that part are asked for. */
  batchParams: (row: OpenRow, time: string) => Params
}

const userTypes = ['设备主人', '班组长']
/** Some columns of `mapList` are not drawn. */
const timeChart = (mapList?: MapList) =>
  axisChart({
    title: '时间段分析',
    names: mapList?.[0],
    stacked: true,
    axes: { values: '人数', rates: '百分比' },
    series: [
      { name: '设备主人', data: mapList?.[1], color: '#105FAD' },
      { name: '班组长', data: mapList?.[8], color: '#D52B2B' },
      { name: '总开机率', data: mapList?.[4], color: '#ff00ff', rate: '开机/总人数' },
    ],
    tip: (name, figures) =>
      [`${name}:`, ...figures.map(([of, value]) => `${of} : ${value}${of.includes('率') ? '%' : '人'}`)].join('\n'),
  })
const teamChart = (mapList?: MapList) =>
  axisChart({
    title: '各班组开机率',
    names: mapList?.[0],
    unit: '%',
    axes: { names: '班组' },
    series: [{ name: '开机率', data: mapList?.[3], color: teal, average: '平均值' }],
  })
const counts: Column<OpenRow>[] = [
  rateColumn('开机率', row => row.rate),
  { label: '开机', text: row => row.count },
  { label: '人数', text: row => row.total },
]
const hint = '点击一行查看人员'
/** The server decodes these texts twice; `http` encodes them once. */
const encoded = (text?: string) => text && uriText(text)

/** Shows the people behind a figure. */
const openModal = (title: string, path: string, params: Params) =>
  openFigures(title, async (): Promise<Figures> => {
    const { t } = await loading(() => tongji<Answer<OpenPerson[]>>(path, params))
    // an empty list means that there was nobody; without a list there is no data
    if (t?.length === 0) return { summary: [['人数', 0]] }
    return {
      table: tableOf<OpenPerson>(t, [
        { label: '姓名', text: person => person.empName },
        { label: '班组', text: person => person.unitname },
        { label: '状态', text: person => person.status },
      ]),
    }
  })

/** How many of the line staff had the app open. */
function openRate({ title, period, time, startDateStr, paths, batchName, batchParams }: Twin) {
  async function ask(path: string) {
    // the user may choose another time before he taps on a row
    const timeOfRows = time()
    const { datas, mapList } = await tongji<{ datas: OpenRow[]; mapList: MapList }>(path, {
      startDateStr: startDateStr(),
    })
    return { timeOfRows, datas, mapList }
  }
  async function loadTowerOwnerData() {
    const { timeOfRows, datas, mapList } = await ask(paths.times)
    const tap = (row: OpenRow) => async () => {
      // a row without a type counts both: the user says whom he wants to see
      const userType = row.userType || (await pick('人员类型', userTypes, type => type))
      if (!userType) return
      await openModal(`${userType}开机率(${batchName(row) ?? ''})`, paths.peopleOfTime, {
        ...batchParams(row, timeOfRows),
        userType: encoded(userType),
        companyId: context.user.companyId,
      })
    }
    const first: Column<OpenRow> = {
      label: '时间段',
      text: row => [batchName(row), row.userType].filter(Boolean).join(' '),
    }
    return { charts: [timeChart(mapList)], table: tableOf(datas, [first, ...counts], { tap, hint }) }
  }
  async function loadOfficeData() {
    const { timeOfRows, datas, mapList } = await ask(paths.teams)
    const tap =
      ({ unitid, unitname }: OpenRow) =>
      () =>
        openModal(`${unitname ?? ''}(${timeOfRows})开机率`, paths.peopleOfTeam, {
          unitid,
          unitname: encoded(unitname),
          batchdate: timeOfRows,
        })
    const first: Column<OpenRow> = { label: '班组', text: row => row.unitname }
    return { charts: [teamChart(mapList)], table: tableOf(datas, [first, ...counts], { tap, hint }) }
  }
  const views = [
    { label: '按时间段', load: loadTowerOwnerData },
    { label: '按班组', load: loadOfficeData },
  ]
  return reportScreen({ title, period, views })
}

export function dayOpenRateCtrl() {
  // the seven days until today, written "03-01"
  const period = weekStrip({ today: 'last', padded: true })
  return openRate({
    title: '日开机率',
    period,
    time: () => period.day,
    startDateStr: () => period.day,
    paths: {
      times: 'map_huxianyuanTimeList',
      teams: 'map_huxianyuanZBFXList',
      peopleOfTime: 'pophuxian',
      peopleOfTeam: 'popzbfx',
    },
    batchName: row => row.batchname,
    batchParams: (row, day) => ({ batchno: row.batchno, startDateLabel: day }),
  })
}
const batchOfMonth = ({ batchdate, batchno }: OpenRow) => batchdate ?? batchno?.toString()
export function monthOpenRateCtrl() {
  const period = statisticsMonths()
  return openRate({
    title: '月开机率',
    period,
    time: () => period.yearMonth,
    startDateStr: () => `${period.yearMonth}-01`,
    paths: {
      times: 'map_huxianyuanMonththTimeList',
      teams: 'map_huxianyuanZBMList',
      peopleOfTime: 'popmhuxian',
      peopleOfTeam: 'popzbM',
    },
    batchName: batchOfMonth,
    batchParams: row => ({ batchdate: batchOfMonth(row) }),
  })
}
