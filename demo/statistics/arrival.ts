/*
 * Answers the arrival reports on periodic work: dueTowers finds the towers due, and reachedRows
 * counts them beside those reached. The office, line and section reports go through arrivals,
 * which widens the asked day to its month. The last answer lists unreached towers singly and
 * passes the asked time on uncut.
 */
import type { Answers } from '../answers'
import { addMenus } from '../menus'
import type { World } from '../world'
import { dueTowers, fits, type Grouping, reachedRows, towerRow } from './due'

addMenus('统计', 710, ['到位分析', 'inspectionArrivalAnalysis'])

const arrivals = (world: World, day: string, by: Grouping) =>
  reachedRows(dueTowers(world, ['periodic'], day.slice(0, 7)), by)

export const answers: Answers = {
  'GET /tongji/inspAnsBazhuList': ({ startDateStr }, world) => {
    const list = arrivals(world, startDateStr, 'office')
    // parseFloat stops at the percent sign, so "50%" becomes "50.00".
    const columns = list.map(({ unitname, zgts, yxsgts, gtddl }) => {
      return [unitname, zgts, yxsgts, parseFloat(gtddl).toFixed(2), `{value:${yxsgts},name:'${unitname}'}`]
    })
    // Turns the rows into five columns, names first and chart items last.
    return { list, mapList: [0, 1, 2, 3, 4].map(at => columns.map(row => row[at])) }
  },
  'GET /tongji/inspAnsLineList': ({ startDateStr }, world) => ({ list: arrivals(world, startDateStr, 'line') }),
  'GET /tongji/inspAnsList': ({ startDateStr }, world) => ({ list: arrivals(world, startDateStr, 'section') }),
  'GET /tongji/getWeixunGantaForZhouqi': ({ lineId, deptId, startDateStr }, world) =>
    dueTowers(world, ['periodic'], startDateStr)
      .filter(due => !due.reached && fits(lineId, due.line.id) && fits(deptId, due.officeId))
      .map(towerRow),
}
