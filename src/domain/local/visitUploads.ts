import { context } from '@/core/context'
import { qavdb, type Statement } from '@/core/database'
import { deleteFileByPath } from '@/plugins/files'
import { dayTasks, planTowers } from './plans'
import {
  countTowers,
  type LocalVisit,
  myVisits,
  planOf,
  towerInPlan,
  type VisitFile,
  visitFiles,
  visits,
} from './visits'

// How visits leave the phone. Rows go first, then their files: a row never names a file that is gone.

/**
 * The user's finished visits of which the server lacks something, as part of a condition. A spot photo visit whose record
 * has gone up, but not all of its photos, is one of them.
 */
export const waitingVisits = () => ({ ...myVisits(), opstatus: '2', remark: null })
/** Those among them that were made as spot photos. */
export const waitingSpotVisits = () => ({ ...waitingVisits(), sspflag: '1' })

/** What waits to go up: the visits of towers, their photos, and the visits of channels, which have no check-out. */
export async function countWaiting() {
  const waiting = await visits.all(waitingVisits())
  const checkedOut = waiting.filter(visit => visit.outtime)
  let photos = 0
  for (const { opid, opuserid } of checkedOut) photos += await visitFiles.count({ opid, user_id: opuserid, sent: null })
  return { records: checkedOut.length, photos, channels: waiting.length - checkedOut.length }
}

const deleteFiles = async (paths: (string | undefined)[]) => {
  for (const path of paths) if (path) await deleteFileByPath(path)
}
/** The files on the phone that these rows name. A clip has its cover too. */
const pathsOf = (files: VisitFile[]) => files.flatMap(file => [file.filepath, file.sltid])

export const markVisitFileSent = (id: string, video_id?: string) =>
  qavdb.transaction([visitFiles.update({ id }, { sent: '1', video_id })])
export async function removeVisitFile(file: VisitFile) {
  await qavdb.transaction([visitFiles.remove({ id: file.id })])
  await deleteFiles(pathsOf([file]))
}
export const markVisitPosted = (opid: string, posted: '1' | '2') =>
  qavdb.transaction([visits.update({ opid }, { posted })])
/** Deletes a spot photo visit once its last file has gone up. Its record has gone up before its files. */
export const removeVisitIfThrough = (opid: string) =>
  qavdb.run(
    `DELETE FROM ${visits.name}
      WHERE opid = ? AND posted = '2' AND NOT EXISTS (SELECT 1 FROM ${visitFiles.name} WHERE opid = ?)`,
    [opid, opid],
  )
/**
 * Gives a visit another id: that of one which the server has open (`lixian` is 0 then), or again one of its own. All its
 * photos go up under that.
 */
export async function renameVisit(visit: LocalVisit, opid: string, lixian: 0 | 1): Promise<LocalVisit> {
  const changes = { opid, lixian }
  await qavdb.transaction([
    visits.update({ opid: visit.opid }, changes),
    visitFiles.update({ opid: visit.opid }, { opid, sent: null }),
  ])
  return { ...visit, ...changes }
}
export async function discardVisit(opid: string) {
  const files = await visitFiles.all({ opid })
  await qavdb.transaction([visitFiles.remove({ opid }), visits.remove({ opid })])
  await deleteFiles(pathsOf(files))
}

/** Takes the visit's tower out of its day plan, and the plan off the phone with its last tower. */
function outOfPlan(visit: Partial<LocalVisit>): Statement[] {
  const { where, params } = planOf(visit)
  return [
    planTowers.remove(towerInPlan(visit)),
    countTowers(visit),
    { sql: `DELETE FROM ${dayTasks.name} ${where} AND plan_tower_num = 0`, params },
  ]
}

/**
 * For a patrol that was ended with signal: a day plan on the phone would else send the user there once more. Where he has
 * a visit of that tower on the phone too, that one's upload takes it out.
 */
export async function leavePlan(day_task_id: string, opobjid: string) {
  const visit = { day_task_id, opobjid, opuserid: context.user.id }
  if (!(await visits.count({ ...myVisits(), day_task_id, opobjid, remark: null })))
    await qavdb.transaction(outOfPlan(visit))
}

/** For a visit that the server has with its files. The visit stays as history, its tower leaves the day plan. */
export async function closeVisit(visit: LocalVisit) {
  const { opid } = visit
  const files = await visitFiles.all({ opid })
  await qavdb.transaction([visits.update({ opid }, { remark: '1' }), visitFiles.remove({ opid }), ...outOfPlan(visit)])
  await deleteFiles(pathsOf(files))
}

/**
 * Deletes a visit, so that its tower is patrolled anew. Its photos stay on the phone. Returns true when its day plan is
 * still here.
 */
export async function reopenVisit(visit: LocalVisit) {
  const { opid } = visit
  if (!(await visits.count({ ...myVisits(), opid }))) return false
  const { where, params } = planOf(visit)
  const oneLess = `c_tower_num = max(0, coalesce(c_tower_num, 0) - 1),
    status = CASE WHEN status = '2' THEN '1' ELSE status END`
  await qavdb.transaction([
    visitFiles.remove({ opid }),
    visits.remove({ opid }),
    planTowers.update(towerInPlan(visit), { status: null }),
    { sql: `UPDATE ${dayTasks.name} SET ${oneLess} ${where}`, params },
  ])
  return (await dayTasks.select(where, params)).length > 0
}
