import { type Visit, visits } from '../patrol/patrol'
import { type Danger, dangers } from '../risk/dangers'
import { part, type World } from '../world'

/**
 * The office's patrol work: what was planned and dispatched, and what came of it in the last months. Every report and
 * statistic is counted from here, so a visit made today moves today's figures.
 */
export type Kind = 'periodic' | 'special' | 'supervision'
export interface MonthPlan {
  id: string
  kind: Kind
  /** "yyyy-MM". */
  month: string
  officeId: string
  towerIds: string[]
}
export interface Task {
  id: string
  kind: Kind
  name: string
  planId?: string
  officeId: string
  publisherId: string
  userIds: string[]
  towerIds: string[]
  /** Its first and last day, "yyyy-MM-dd". */
  from: string
  to: string
  /** Ended by its publisher before its time. */
  stopped?: boolean
}

export const dayOf = (date = new Date()) => date.toLocaleDateString('sv')
/** The first and last day of the month that lies so many before this one. */
function monthBefore(months: number) {
  const today = new Date()
  const at = (next: number, day: number) => dayOf(new Date(today.getFullYear(), today.getMonth() - months + next, day))
  return { month: at(0, 1).slice(0, 7), from: at(0, 1), to: at(1, 0) }
}
/** From 0 to 1, and always the same for a text: the past does not change from one start to the next. */
export function chance(text: string) {
  let hash = 2166136261
  for (const letter of text) hash = Math.imul(hash ^ letter.codePointAt(0)!, 16777619)
  return (Math.imul(hash ^ (hash >>> 15), 2246822519) >>> 0) / 2 ** 32
}

/** Each kind takes every so-manieth tower of a team's lines. */
const kinds: [Kind, name: string, every: number][] = [
  ['periodic', '周期巡视', 10],
  ['special', '特殊巡视', 37],
  ['supervision', '监察巡视', 53],
]
const firstTasks = part(world =>
  [5, 4, 3, 2, 1, 0].map(monthBefore).flatMap(({ month, from, to }) =>
    [...new Set(world.lines.map(line => line.officeId))].flatMap(officeId =>
      kinds.map(([kind, name, every]): Task => {
        const towers = world.lines.filter(line => line.officeId === officeId).flatMap(line => line.towers)
        const id = `${kind}-${officeId}-${month}`
        return {
          id: `task-${id}`,
          planId: `plan-${id}`,
          kind,
          name: `${Number(month.slice(5))}月${name}`,
          officeId,
          publisherId: 'u-wangfang',
          userIds: world.people.filter(person => person.office.id === officeId).map(person => person.id),
          towerIds: towers.filter(tower => tower.orders % every === 1).map(tower => tower.id),
          from,
          to,
        }
      }),
    ),
  ),
)
export const tasks = part(world => structuredClone(firstTasks(world)))
export const monthPlans = part(world =>
  firstTasks(world).flatMap(({ planId, kind, from, officeId, towerIds }): MonthPlan[] =>
    planId ? [{ id: planId, kind, month: from.slice(0, 7), officeId, towerIds: [...towerIds] }] : [],
  ),
)

/** Most towers of each task were visited on some day of it; the first towers of a line are left for whoever tries the demo. */
const pastVisits = part(world =>
  firstTasks(world).flatMap(({ id, kind, from, userIds, towerIds }) =>
    towerIds.flatMap((towerId): Visit[] => {
      const opid = `op-${id}-${towerId}`
      const day = `${from.slice(0, 8)}${String(1 + Math.floor(chance(`day ${opid}`) * 28)).padStart(2, '0')}`
      const left = from === monthBefore(0).from && world.tower(towerId)!.orders < 12
      if (left || day >= dayOf() || chance(opid) > 0.85) return []
      const hour = `${day} ${String(8 + Math.floor(chance(`hour ${opid}`) * 9)).padStart(2, '0')}`
      return [
        {
          opid,
          userid: userIds[Math.floor(chance(`who ${opid}`) * userIds.length)],
          towerId,
          opstatus: '2',
          major: kind === 'periodic' ? '1' : '2',
          intime: `${hour}:10:00`,
          outtime: `${hour}:35:00`,
          startedAt: new Date(`${hour}:10:00`).getTime(),
          addr: '岱东省泉城市',
          filepath: 'img/photo.jpg',
          photos: ['1', '2'].map(typeId => ({
            id: `${opid}-${typeId}`,
            typeId,
            filepath: 'img/photo.jpg',
            isdanger: 0,
          })),
        },
      ]
    }),
  ),
)
/** The visits of the past months, and those made since the demo started. */
export const allVisits = (world: World) => [...pastVisits(world), ...visits(world)]
/** Whether a time lies between two days or months, both included. */
export const within = (time: string, from = '', to = '9') => time >= from && time.slice(0, to.length) <= to
/** The towers of a plan or task that were patrolled in its time. */
export function patrolled(world: World, towerIds: string[], from: string, to: string) {
  const done = allVisits(world).filter(visit => visit.opstatus === '2' && within(visit.intime, from, to))
  const reached = new Set(done.map(visit => visit.towerId))
  return towerIds.filter(id => reached.has(id))
}

/** One past visit in six found something, which has been put right since. */
const pastDangers = part(world =>
  pastVisits(world)
    .filter(({ opid }) => chance(`found ${opid}`) < 1 / 6)
    .map(({ opid, towerId, userid, intime }): Danger => {
      const defect = chance(`type ${opid}`) < 0.6
      return {
        id: `danger-${opid}`,
        dangerRecordType: defect ? '2' : '1',
        recordTower: towerId,
        recordUserId: userid,
        recordRemarks: defect ? '防振锤滑移' : '通道内有超高树木',
        recordStartTimeStr: intime,
        dangerRange: String(1 + Math.floor(chance(`grade ${opid}`) ** 2 * 3)),
        taskDefinitionKey: 'ybh',
      }
    }),
)
export const allDangers = (world: World) => [...pastDangers(world), ...dangers(world)]
