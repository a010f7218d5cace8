import { type Answers, yes } from '../answers'
import { teams } from '../world'

/** What every detection screen looks up: stations, their people, the towers of a line. */
export const answers: Answers = {
  'GET /olvuXjKpiTask/getOfficeByCompanyId': () =>
    yes(
      Object.values(teams).map(({ id, name }) => ({ id, name })),
      '1',
    ),
  'GET /olvuXjKpiTask/getUserListBydeptId': ({ id }, world) =>
    yes(
      world.people.filter(one => one.office.id === id).map(one => ({ id: one.id, empName: one.empName })),
      '1',
    ),
  'GET /olvuDetectionJcky/getTowersByLineId': ({ lineId }, world) => ({
    t: world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerNo }) => ({ id, towerNo })),
  }),
}
