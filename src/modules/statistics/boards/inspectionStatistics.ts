/*
 * Counts the patrols of the province in a range of days and lets the user narrow them to one
 * company. The top request draws the bars and ties each company's name to its id; after a tap that
 * id goes into the requests of the panels. The loaders share one helper, which reads the period at
 * the time of the call.
 */
import { axisChart, pieChart, type Slice } from '@/kit/chart/charts'
import { drillBoard } from '@/kit/report/drillBoard'
import { askFigures } from '../askFigures'
import { statisticsDays } from '../periods'
import type { Figure } from '../reports/shared'
import { each, unitsOf } from './shared'

/**
 * One type for the answers of four paths. It does not tell which path sends which member; each
 * loader takes only those it draws.
 */
interface TourCounts {
  provinceCount: Figure
  companyNameList: string[]
  companyCountList: { companyId: string; count: Figure }[]
  voltageList: Slice[]
  tourTypeList: string[]
  tourCountList: Figure[]
  monthList: string[]
  countList: Figure[]
}
const name = '巡视记录数'

/** The province's patrols: of each company, and by voltage grade, by type and by month. */
export function inspectionStatisticsCtrl() {
  const period = statisticsDays()
  // Without a `companyId` the whole province is counted. The top passes none, so its bars keep
  // showing all companies while the panels are narrowed.
  const ask = (path: string, companyId?: string) =>
    askFigures<TourCounts>(`/province/${path}`, { startDate: period.from, endDate: period.to, companyId })

  return drillBoard({
    title: '巡视统计',
    period,
    whole: '全省',
    // a tap on a company shows its voltage levels, whichever panel was open
    unitTurnsBack: true,
    async top() {
      const { provinceCount, companyNameList, companyCountList } = await ask('getTourCompanyStatistics')
      // `each` keeps the order of the rows, on which the match between bars and names rests.
      const bars = { name: '巡视次数', data: each(companyCountList, 'count'), color: '#3FA0B3' }
      return {
        summary: [['全省巡视次数', provinceCount]],
        charts: [axisChart({ names: companyNameList, series: [bars] })],
        units: unitsOf(companyNameList, each(companyCountList, 'companyId')),
      }
    },
    panels: [
      {
        label: '电压等级',
        async load(unitId) {
          const { voltageList } = await ask('getTourVoltageStatistics', unitId)
          return { charts: [pieChart({ name, slices: voltageList })] }
        },
      },
      {
        label: '巡视类型',
        async load(unitId) {
          const { tourTypeList, tourCountList } = await ask('getTourStatisticsPerType', unitId)
          return {
            charts: [axisChart({ names: tourTypeList, series: [{ name, data: tourCountList, color: '#2B821D' }] })],
          }
        },
      },
      {
        label: '按月',
        async load(unitId) {
          const { monthList, countList } = await ask('tourStatisticsByMonth', unitId)
          // `as const` keeps the shape as the literal "area"; otherwise its type would widen to
          // any string.
          const area = { name, data: countList, color: '#0098D9', shape: 'area' } as const
          return { charts: [axisChart({ names: monthList, time: true, series: [area] })] }
        },
      },
    ],
  })
}
