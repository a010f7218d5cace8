import { type Visit, visits } from '../patrol/patrol'
import { type Danger, dangers } from '../risk/dangers'
import { part, type Person, type Tower, type World } from '../world'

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
  /** Of one line. */
  towerIds: string[]
  name?: string
  /** Who looks after its towers. */
  managerId?: string
  /** Dictionary values of IMPORTANT_GRADE and of the patrol cycle. */
  grade?: string
  cycle?: string
  /** "1" periodic, "2" of crossings, "3" of hazards. */
  type?: string
}
export interface Task {
  id: string
  kind: Kind
  name: string
  planId?: string
  officeId: string
  publisherId: string
  /** The day of its dispatch. */
  published: string
  userIds: string[]
  lineId: string
  towerIds: string[]
  /** A special task may be over channels, and has no towers then. */
  channelIds?: string[]
  /** Dictionary value of work_content, where it is not that of its kind. */
  workContent?: string
  /** Of a supervision: "1" by person, and then whose towers; "2" by line. */
  monitor?: string
  managerId?: string
  remarks?: string
  /** Its first and last day, "yyyy-MM-dd". */
  from: string
  to: string
  /** Ended by its publisher before its time. */
  stopped?: boolean
}

export const dayOf = (date = new Date()) => date.toLocaleDateString('sv')
/** A day of this week; 7 is Sunday. */
export function weekday(day: number) {
  const today = new Date()
  return dayOf(new Date(today.getFullYear(), today.getMonth(), today.getDate() + day - (today.getDay() || 7)))
}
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

/** The kinds of task. "periodic, 10": a periodic task has every tenth tower of its line. */
const kinds: [Kind, name: string, every: number][] = [
  ['periodic', '周期巡视', 10],
  ['special', '特殊巡视', 37],
  ['supervision', '监察巡视', 53],
]
const firstTasks = part(world =>
  [5, 4, 3, 2, 1, 0].map(monthBefore).flatMap(({ month, from, to }) =>
    world.lines.flatMap(({ id: lineId, name: lineName, officeId, towers }) =>
      kinds.map(([kind, name, every]): Task => {
        const id = `${kind}-${lineId}-${month}`
        return {
          id: `task-${id}`,
          planId: `plan-${id}`,
          kind,
          name: `${lineName}${Number(month.slice(5))}月${name}`,
          officeId,
          publisherId: 'u-wangfang',
          published: from,
          userIds: world.people.filter(person => person.office.id === officeId).map(person => person.id),
          lineId,
          towerIds: towers.filter(tower => tower.orders % every === 1).map(tower => tower.id),
          from,
          to,
        }
      }),
    ),
  ),
)
/** Dispatched this morning. */
const todaysTask = (): Task => ({
  id: 'task-today',
  kind: 'special',
  name: '220kV泉东线-003、004',
  officeId: 'o-1',
  publisherId: 'u-wangfang',
  published: dayOf(),
  userIds: ['u-liwei'],
  lineId: 'l-qd',
  towerIds: ['l-qd-003', 'l-qd-004'],
  remarks: '大风过后检查导线有无异物',
  from: dayOf(),
  to: dayOf(),
})
export const tasks = part(world => [...structuredClone(firstTasks(world)), todaysTask()])
export const monthPlans = part(world => {
  const managerOf = (officeId: string) => world.people.find(person => person.office.id === officeId)?.id
  const dispatched = firstTasks(world).map(({ planId, kind, name, from, officeId, towerIds }): MonthPlan => {
    const plan = { id: planId!, kind, name, month: from.slice(0, 7), officeId, towerIds: [...towerIds] }
    return { ...plan, managerId: managerOf(officeId), grade: kind === 'periodic' ? '2' : '1', cycle: '30' }
  })
  // each line has a plan of this month that waits for its dispatch
  const waiting = world.lines.map(({ id, name, officeId, towers }): MonthPlan => {
    const plan = { id: `plan-key-${id}`, name: `${name}重点区段`, month: monthBefore(0).month, officeId }
    const towerIds = towers.slice(4, 10).map(tower => tower.id)
    return { ...plan, kind: 'periodic', towerIds, managerId: managerOf(officeId), grade: '1', cycle: '15' }
  })
  return [...dispatched, ...waiting]
})

/** Most towers of each task were visited. This month's first ones of a line are left for whoever tries the demo. */
export const pastVisits = part(world => {
  const [thisMonth, today] = [monthBefore(0).from, dayOf()]
  return firstTasks(world).flatMap(({ id, kind, from, userIds, towerIds }) =>
    towerIds.flatMap((towerId): Visit[] => {
      const opid = `op-${id}-${towerId}`
      const day = `${from.slice(0, 8)}${String(1 + Math.floor(chance(`day ${opid}`) * 28)).padStart(2, '0')}`
      const left = from === thisMonth && world.tower(towerId)!.orders < 12
      if (left || day >= today || chance(opid) > 0.85) return []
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
  )
})
/** The visits of the past months, and those made since the demo started. */
export const allVisits = (world: World) => [...pastVisits(world), ...visits(world)]
/** The visits of one tower, or this year's at the towers of a team or of all; the latest first. */
export const patrolsOf = (world: World, { officeId, towerId }: { officeId?: string; towerId?: string }) =>
  allVisits(world)
    .filter(visit => (towerId ? visit.towerId === towerId : visit.intime.startsWith(dayOf().slice(0, 4))))
    .filter(visit => !officeId || world.lineOf(visit.towerId)?.officeId === officeId)
    .sort((one, other) => other.intime.localeCompare(one.intime))
/** Whether a time lies between two days or months, both included. */
export const within = (time: string, from = '', to = '9') => time >= from && time.slice(0, to.length) <= to
/** The towers of a plan or task that were patrolled in its time. */
export function patrolled(world: World, towerIds: string[], from: string, to: string) {
  const done = allVisits(world).filter(visit => visit.opstatus === '2' && within(visit.intime, from, to))
  const reached = new Set(done.map(visit => visit.towerId))
  return towerIds.filter(id => reached.has(id))
}

/** How the servers tell the kind of a task. */
export function workOf(world: World, { kind, workContent = kind === 'supervision' ? '2' : '1' }: Task) {
  const workType = kind === 'periodic' ? '1' : '4'
  const label = (type: string, value: string) => world.dictionaries[type].find(item => item.value === value)?.label
  return {
    workType,
    workTypeStr: label('work_type', workType),
    workContent,
    workContentStr: label('work_content', workContent),
  }
}
/** The tasks that a person takes part in today, the latest first. */
export const runningTasks = (world: World, userId: string) =>
  tasks(world)
    .filter(({ stopped, userIds, from, to }) => !stopped && userIds.includes(userId) && within(dayOf(), from, to))
    .reverse()
/** The towers of a person's running tasks, each once, without those that were patrolled before today. */
export function dueTowers(world: World, userId: string, kind?: Kind) {
  const yesterday = dayOf(new Date(Date.now() - 86_400_000))
  const due = new Map<string, { tower: Tower; task: Task }>()
  for (const task of runningTasks(world, userId).filter(task => !kind || task.kind === kind)) {
    const done = patrolled(world, task.towerIds, task.from, yesterday)
    for (const id of task.towerIds)
      if (!done.includes(id) && !due.has(id)) due.set(id, { tower: world.tower(id)!, task })
  }
  return [...due.values()]
}

/** The id under which one of a person's towers stands among the tasks of today, with signal and without. */
export const dayTaskId = (me: Person, workId: string, tower: Pick<Tower, 'id'>) =>
  `task-${me.loginName}-${workId}-${dayOf()}-${tower.id}`

/** One past visit in six found a problem, which has been eliminated since. */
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
