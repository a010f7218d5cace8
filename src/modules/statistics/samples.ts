import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const [city, province] = [{ as: 'liuyang' }, { as: 'gaolin' }]

export const samples: Samples<typeof screens> = {
  monthReport: { params: { item: 'zhouqi' } },
  monthReport_jiancha: { params: { item: 'task' } },
  towerAnaylze: { as: 'liuyang' },
  towerDetail: {
    params: () => {
      const today = new Date().toLocaleDateString('sv')
      return { type: '2', startDateStr: `${today.slice(0, 8)}01`, endDateStr: today, deptId: 'o-1', dragFlag: '0' }
    },
  },
  diShiXSTongji: { as: 'gaolin' },
  diShiRYTongji: { as: 'gaolin' },

  defectStatisticalDS: city,
  troubleStatisticalDS: city,
  onLineRateStatisticsDS: city,
  jianceTourStatDS: city,
  lineTourStatDS: city,
  towerTourStatDS: city,
  dangerStatistical: province,
  defectStatistical: province,
  troubleStatistical: province,
  onLineRateStatistics: province,
  jianceTourStat: province,
  lineTourStat: province,
  towerTourStat: province,
  inspectionStatistics: province,
  periodicInspectionStatistics: province,
}
