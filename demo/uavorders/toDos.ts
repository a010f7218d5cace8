import type { CityToDos, ProvinceToDos } from '@/modules/uavorders/hub/requests'
import { type Answers, no, yes } from '../answers'
import type { Person, World } from '../world'

type Sources<Lists> = { [Name in keyof Lists]?: (world: World, me: Person) => Lists[Name] }
/**
 * What waits for a person, by the lists of the to-do record. A feature sets its own, and the home's count follows:
 *
 *     toDos.jjbPlanLogList = (world, me) => logs(world).filter(log => waitsFor(log, me))
 */
export const toDos: Sources<CityToDos> = {}
/** The same on the maintenance cloud. */
export const cloudToDos: Sources<ProvinceToDos> = {}

function recordOf<Lists>(sources: Sources<Lists>, world: World, me: Person) {
  const all = Object.entries<(world: World, me: Person) => unknown[]>(sources as {})
  const lists = Object.fromEntries(all.map(([name, rows]) => [name, rows(world, me)]))
  return { ...lists, backLogNum: Object.values(lists).flat().length }
}
const listed =
  <Lists>(sources: Sources<Lists>): Answers[string] =>
  ({ userId }, world) => {
    const me = world.person(userId)
    return me ? yes(recordOf(sources, world, me), '1') : no('没有该用户', '0')
  }

export const answers: Answers = {
  'GET /backLogNew/findBackLogList': listed(toDos),
  'GET /backLogNew/findBackLogCount': ({ userId }, world) => {
    const me = world.person(userId)!
    const record = me.companyId === 'c-sd' ? recordOf(cloudToDos, world, me) : recordOf(toDos, world, me)
    return yes(record.backLogNum, '1')
  },
}
export const cloudAnswers: Answers = {
  'GET /plantask/app/backLogNew/findBackLogList': listed(cloudToDos),
  'POST /plantask/app/backLogNew/findBackLogList': listed(toDos),
}
