import { qavdb, type Statement } from '@/core/database'
import { deleteFileByPath } from '@/core/helpers'
import { dayTasks, planTowers } from './plans'
import { type LocalVisit, myVisits, unsentVisits, type VisitFile, visitFiles, visits } from './visits'

// How visits leave the phone. A file is deleted only when no row names it any more.

/** The user's finished visits that no upload has posted, as part of a condition. */
export const waitingVisits = () => ({ ...unsentVisits(), posted: null })
/** Those made as spot photos, also the posted ones whose files have not all gone up. */
export const waitingSpotVisits = () => ({ ...unsentVisits(), sspflag: '1' })

/** How many visits have been checked out of and wait, and how many photos with them. */
export async function countWaiting() {
  const waiting = await visits.all(waitingVisits())
  const out = waiting.filter(visit => visit.outtime)
  let photos = 0
  for (const { opid, opuserid } of out) photos += await visitFiles.count({ opid, user_id: opuserid })
  return { records: out.length, photos, channels: waiting.length - out.length }
}

const deleteFiles = async (paths: (string | undefined)[]) => {
  for (const path of paths) if (path) await deleteFileByPath(path)
}
const pathsOf = (files: VisitFile[]) => files.flatMap(file => [file.filepath, file.sltid])

export const markVisitFileSent = (id: string, video_id?: string) =>
  qavdb.transaction([visitFiles.update({ id }, { sent: '1', video_id })])
export async function removeVisitFile(file: VisitFile) {
  await qavdb.transaction([visitFiles.remove({ id: file.id })])
  await deleteFiles(pathsOf([file]))
}
export const markVisitPosted = (opid: string, posted: '1' | '2') =>
  qavdb.transaction([visits.update({ opid }, { posted })])
/** Deletes a spot photo visit, whose record went up before its files, once the last of these has gone. */
export const removeVisitIfThrough = (opid: string) =>
  qavdb.run(
    `DELETE FROM ${visits.name}
      WHERE opid = ? AND posted = '2' AND NOT EXISTS (SELECT 1 FROM ${visitFiles.name} WHERE opid = ?)`,
    [opid, opid],
  )
export async function discardVisit(opid: string) {
  const files = await visitFiles.all({ opid })
  await qavdb.transaction([visitFiles.remove({ opid }), visits.remove({ opid })])
  await deleteFiles(pathsOf(files))
}

/** The visit's day plan. A task's tower lies in the same table, and is no plan. */
const ofPlan = ({ day_task_id, opuserid }: LocalVisit) => ({
  where: `WHERE id = ? AND user_id = ? AND plan_type <> ''`,
  params: [day_task_id, opuserid],
})
const towerInPlan = ({ day_task_id, opobjid, opuserid }: LocalVisit) => ({
  day_task_id,
  tower_id: opobjid,
  user_id: opuserid,
})
function outOfPlan(visit: LocalVisit): Statement[] {
  const { where, params } = ofPlan(visit)
  const left = `SELECT count(1) FROM ${planTowers.name} tower
    WHERE tower.day_task_id = ${dayTasks.name}.id AND tower.user_id = ${dayTasks.name}.user_id`
  const counts = `plan_tower_num = (${left}), c_tower_num = (${left} AND tower.status = '2')`
  return [
    planTowers.remove(towerInPlan(visit)),
    { sql: `UPDATE ${dayTasks.name} SET ${counts} ${where}`, params },
    { sql: `DELETE FROM ${dayTasks.name} ${where} AND plan_tower_num = 0`, params },
  ]
}

/** The server has the visit and its files: it stays as history, and its tower leaves the plan. */
export async function closeVisit(visit: LocalVisit) {
  const { opid } = visit
  const own = await visitFiles.all({ opid })
  await qavdb.transaction([visits.update({ opid }, { remark: '1' }), visitFiles.remove({ opid }), ...outOfPlan(visit)])
  await deleteFiles(pathsOf(own))
}

/** Takes a visit back, so that its tower is patrolled anew; its files stay. True when its plan is still here. */
export async function reopenVisit(visit: LocalVisit) {
  const { opid } = visit
  if (!(await visits.count({ ...myVisits(), opid }))) return false
  const { where, params } = ofPlan(visit)
  const reopened = `c_tower_num = max(0, coalesce(c_tower_num, 0) - 1),
    status = CASE WHEN status = '2' THEN '1' ELSE status END`
  await qavdb.transaction([
    visitFiles.remove({ opid }),
    visits.remove({ opid }),
    planTowers.update(towerInPlan(visit), { status: null }),
    { sql: `UPDATE ${dayTasks.name} SET ${reopened} ${where}`, params },
  ])
  return (await dayTasks.select(where, params)).length > 0
}
