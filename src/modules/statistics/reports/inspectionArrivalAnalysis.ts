import { asList } from '@/core/locals'
import { showWeixunGanta } from './unpatrolled'
import { pieChart, type Slice } from '@/kit/chart/charts'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { View } from '@/kit/report/reportTable'
import type { Column } from '@/kit/table/columns'
import { readRelaxed } from '@/plugins/relaxed'
import { monthSubtitle, statisticsMonths } from '../periods'
import type { ReachedRow } from './assumed'
import { listedOf, nameColumns, reachedColumns } from './reached'
import { arrivalBars, type MapList, tongji, weixunHint } from './shared'

interface ArrivalRow extends ReachedRow {
  /** The id of the office that the towers belong to. */
  jgid?: string
  lineId?: string
}

/** Reads a slice that comes as script, "({name:'…',value:1})". It is never run. One that cannot be read is left out. */
function evalVO(text: unknown): Slice[] {
  try {
    const slice = (typeof text === 'string' ? readRelaxed(text.replace(/^\s*\((.*)\)\s*$/s, '$1')) : text) as Slice
    return slice.name === undefined ? [] : [{ name: slice.name, value: slice.value }]
  } catch {
    return []
  }
}
const teamCharts = (subtitle: string, mapList?: MapList) => [
  arrivalBars({ title: '班组巡视分析', subtitle, names: mapList?.[0] }, mapList?.[3]),
  pieChart({ title: '杆塔到达率分析', subtitle, name: '到达率', slices: asList(mapList?.[4]).flatMap(evalVO) }),
]

/** How far the towers that were due in a month have been reached. */
export function inspectionArrivalAnalysisCtrl() {
  const period = statisticsMonths()
  const view = (label: string, path: string, columns: Column<ReachedRow>[], charts?: typeof teamCharts): View => ({
    label,
    async load() {
      const [month, subtitle] = [period.yearMonth, monthSubtitle(period)]
      const { list, mapList } = await tongji<{ list: ArrivalRow[]; mapList: MapList }>(path, {
        startDateStr: `${month}-01`,
      })
      function unpatrolled(row: ArrivalRow) {
        const { lineId, jgid } = row
        const params = { lineId, deptId: jgid, startDateStr: month }
        return showWeixunGanta('/tongji/getWeixunGantaForZhouqi', params, () => jgid, listedOf(row))
      }
      function tap(row: ArrivalRow) {
        if (row.gtddl === '100%') return undefined
        // asked without an office or a line, the server would list the towers of everybody
        if (!row.jgid && !row.lineId) return undefined
        return () => unpatrolled(row)
      }
      return {
        shareOf: '到达率按应巡杆塔计算',
        charts: charts?.(subtitle, mapList),
        table: tableOf<ArrivalRow>(list, columns, { tap, hint: weixunHint }),
      }
    },
  })
  return reportScreen({
    title: '巡视到位分析',
    period,
    views: [
      view('按班组', 'inspAnsBazhuList', [nameColumns.office, ...reachedColumns], teamCharts),
      view('按线路', 'inspAnsLineList', [nameColumns.line, ...reachedColumns, nameColumns.office]),
      view('按区段', 'inspAnsList', [nameColumns.section, ...reachedColumns, nameColumns.office]),
    ],
  })
}
