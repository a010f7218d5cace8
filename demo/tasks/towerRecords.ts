/*
 * Answers one request with a tower's visits in a span of time, the latest first, and the people of
 * the office that its line belongs to.
 */
import type { TowerRecords } from '@/domain/towers/towerRecords'
import type { Answers } from '../answers'
import { allVisits, tasks, within } from './work'

export const answers: Answers = {
  'GET /bas/getTowerOpDetail': ({ opobjid, deptId, startDateStr, endDateStr }, world): TowerRecords => {
    const tower = world.tower(opobjid)
    const officeId = world.lineOf(opobjid)?.officeId
    // Tells whether a visit fell into the days of some task with this tower, whoever made the
    // visit and whatever the task's kind; it becomes `opType` 1 or 0. The last day counts in full,
    // because `within` cuts the time to the length of `to`.
    const byTask = (time: string) =>
      tasks(world).some(task => task.towerIds.includes(opobjid) && within(time, task.from, task.to))
    return {
      opList: allVisits(world)
        .filter(visit => visit.towerId === opobjid && within(visit.intime, startDateStr, endDateStr))
        .filter(visit => !deptId || world.person(visit.userid)?.office.id === deptId)
        .toSorted((a, b) => b.intime.localeCompare(a.intime))
        .map(({ opid, userid, intime, major }) => ({
          opid,
          opobjid,
          opobjname: tower!.towerName,
          intime,
          opusername: world.person(userid)?.empName,
          major: Number(major),
          opType: Number(byTask(intime)),
        })),
      ownerList: world.people
        .filter(person => person.office.id === officeId)
        .map(({ empName }) => ({ ownerName: empName })),
    }
  },
}
