import { type Answers, yes } from '../answers'

/** The lines and towers that forms offer. */
export const answers: Answers = {
  'GET /bas/chooseLineCompany': ({ companyId }, world) =>
    yes(
      world.lines
        .filter(line => !companyId || line.companyId === companyId)
        .map(({ id, name }) => ({ xlid: id, lineName: name })),
    ),
  'GET /bas/chooseTowerCompany': ({ lineId }, world) => yes(world.towers.filter(tower => tower.lineId === lineId)),
}
