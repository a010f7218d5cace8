/*
 * Assigns to each statistics screen the account its sample is opened with, one for the screens of
 * a city and one for those of the province; the type ties the entries to the table of screens.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const [city, province] = [{ as: 'liuyang' }, { as: 'gaolin' }]
export const samples: Samples<typeof screens> = {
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
