import { context } from '@/core/context'
import type { Params } from '@/core/http'
import { axisChart } from '@/kit/chart/charts'
import { drillBoard } from '@/kit/report/drillBoard'
import { askFigures } from '../askFigures'
import { statisticsDays } from '../periods'
import type { Figure } from '../reports/shared'
import type { OnlineUnits } from './assumed'
import { type Level, unitsOf } from './shared'

type OnlineCounts = Record<'nameList' | 'monthList', string[]> &
  Record<'countList' | 'onlineCountList' | 'rateList', Figure[]> & { provinceEmpCount: Figure } & OnlineUnits
const ask = (url: string, params: Params) => askFigures<OnlineCounts>(url, params, 1_000_000)

/** How many people were online: on the period's first day by unit, in the whole period by type of user and by month. */
export function onLineRateStatisticsCtrl({ level }: { level: Level }) {
  const family = level === 'city' ? '/dishi' : '/province'
  const period = statisticsDays({ since: 'today', startSetsBoth: true })
  const within = (companyId?: string) => ({ startDate: period.from, endDate: period.to, companyId })

  return drillBoard({
    title: '在线率统计',
    period,
    whole: (level === 'city' && context.user.companyName) || '全省',
    async top() {
      const day = period.from
      const answer = await ask(`${family}/personStatisticsByCompany`, { startDate: day, endDate: day })
      const series = [
        { name: '人数', data: answer.countList, color: '#0098D9' },
        // written as they came: nobody knows whether 0.87 or 87 stands for 87 %
        { name: '在线率', data: answer.rateList, color: '#2B821D', rate: '在线/总人数', asCame: true },
      ]
      return {
        // named here where the chosen period is longer than that day
        period: day === period.to ? undefined : day,
        summary: [['总人数', answer.provinceEmpCount]],
        charts: [axisChart({ names: answer.nameList, series })],
        units: unitsOf(answer.nameList, answer.idList),
      }
    },
    panels: [
      {
        label: '人员类型',
        async load(unitId) {
          const answer = await ask(`${family}/personStatisticsByUserType`, within(unitId))
          const series = [
            { name: '总人数', data: answer.countList, color: '#0098D9' },
            { name: '在线人数', data: answer.onlineCountList, color: '#2B821D' },
          ]
          return { charts: [axisChart({ names: answer.nameList, series })] }
        },
      },
      {
        label: '按月',
        async load(unitId) {
          // a city has no request of its own for this
          const { monthList, rateList } = await ask('/province/personStatisticsByMonth', within(unitId))
          const line = { name: '在线率', data: rateList, color: '#0098D9', shape: 'line' } as const
          return { charts: [axisChart({ names: monthList, time: true, series: [line] })] }
        },
      },
    ],
  })
}
