import { allVisits, type Kind, monthPlans, tasks, within } from '../tasks/work'
import { type Line, teams, type Tower, type World } from '../world'

/** A tower that a team had to reach, and whether it has. */
export interface Due {
  tower: Tower
  line: Line
  officeId: string
  reached: boolean
}
export const officeName = (id: string) => Object.values(teams).find(team => team.id === id)?.name

/** The towers of the plans and tasks that fall between two days or months, each once for its team. */
export function dueTowers(world: World, kinds: Kind[], from: string, to = from): Due[] {
  const work = [
    ...monthPlans(world).filter(plan => within(plan.month, from.slice(0, 7), to.slice(0, 7))),
    ...tasks(world).filter(task => !task.stopped && task.to >= from && within(task.from, '', to)),
  ].filter(({ kind }) => kinds.includes(kind))
  const done = allVisits(world).filter(visit => visit.opstatus === '2' && within(visit.intime, from, to))
  const reached = new Set(done.map(visit => visit.towerId))
  const due = new Map<string, Due>()
  for (const { officeId, towerIds } of work) {
    for (const tower of towerIds.flatMap(id => world.tower(id) ?? [])) {
      const line = world.lines.find(({ id }) => id === tower.lineId)!
      due.set(`${officeId} ${tower.id}`, { tower, line, officeId, reached: reached.has(tower.id) })
    }
  }
  const place = ({ line, tower }: Due) => world.lines.indexOf(line) * 10_000 + tower.orders
  return [...due.values()].sort((one, other) => place(one) - place(other))
}

/** Each hundred towers of a line are a section. */
export function sectionOf({ lineId, orders }: Tower) {
  const first = Math.floor((orders - 1) / 100) * 100 + 1
  return { id: `${lineId}-s${first}`, sectionName: `${first}-${first + 99}号` }
}
const keys = {
  office: (due: Due) => due.officeId,
  line: (due: Due) => `${due.officeId} ${due.line.id}`,
  section: (due: Due) => `${due.officeId} ${sectionOf(due.tower).id}`,
}
export type Grouping = keyof typeof keys
export const percentOf = (some: number, all: number) => (all ? Number(((100 * some) / all).toFixed(2)) : 0)

/** A count for each team, line or section, with the tower, line and office of its first tower. */
export const counts = (due: Due[], by: Grouping) =>
  [...new Set(due.map(keys[by]))].map(key => {
    const group = due.filter(one => keys[by](one) === key)
    const done = group.filter(one => one.reached).length
    return { ...group[0], all: group.length, done, percent: percentOf(done, group.length) }
  })

/** The rows of the reports that count towers reached. */
export const reachedRows = (due: Due[], by: Grouping) =>
  counts(due, by).map(({ tower, line, officeId, all, done, percent }) => ({
    unitname: officeName(officeId),
    jgid: officeId,
    zgts: all,
    yxsgts: done,
    gtddl: `${percent}%`,
    ...(by !== 'office' && { lineId: line.id, lineName: line.name }),
    ...(by === 'section' && {
      qdid: sectionOf(tower).id,
      basCSection: { sectionName: sectionOf(tower).sectionName, basCLine: { lineName: line.name } },
    }),
  }))

export const towerRow = ({ tower: { id, towerName, lineName }, officeId }: Due) => ({
  id,
  towerName,
  lineName,
  deptId: officeId,
})
/** Whether a value meets a condition; an empty condition lets all pass. */
export const fits = (asked: string | undefined, value: string) => !asked || asked === value
