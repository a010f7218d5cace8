import { account, context } from '@/core/context'
import { qavdb, type Statement } from '@/core/database'
import { getNowDate, getNowFormatDate } from '@/core/dates'
import { makeId } from '@/core/ids'
import { type RowOf, table } from '@/core/tables'
import { dayTasks, planTowers, towerStatus } from './plans'
import type { Point } from './towers'

/** The visits made without signal. One that has gone up stays as history; only a spot photo visit is then removed. */
export const visits = table(
  'olvu_job_op',
  {
    opid: 'id',
    /** Whose it is, and on which deployment: nobody else sees, sends or deletes it. */
    account: 'text',
    opuserid: 'text',
    opusername: 'text',
    groupid: 'text',
    /** The tower or channel: its id, name and number. */
    opobjid: 'text',
    opobjname: 'text',
    opno: 'text',
    /** The task tower or the day plan it belongs to; else empty. */
    day_task_id: 'text',
    /** "1" made as a spot photo, "tdfile" of a channel, else an ordinary one. */
    sspflag: 'text',
    /** "1" professional, "2" specialised. */
    major: 'text',
    /** "0" without a task, "1" for a task, a day plan or a channel, "2" for a special day plan. */
    op_type: 'text',
    /** 1; 0 once it is known that the visit was begun with signal, and is open on the server. */
    lixian: 'integer',
    /** "1" under way, "2" finished. */
    opstatus: 'text',
    optime: 'text',
    intime: 'text',
    in_wd_gps: 'text',
    in_jd_gps: 'text',
    outtime: 'text',
    out_jd_gps: 'text',
    out_wd_gps: 'text',
    /** The companions' ids, each followed by a comma. */
    buiid: 'text',
    /** The companions' names. */
    isoperated: 'text',
    /** "1" once the server has the visit and its files. */
    remark: 'text',
    /** Of a spot photo visit: "1" the server has its record, "2" it has also filed a problem for each abnormal photo. */
    posted: 'text',

    // only of a day plan's tower
    tower_no: 'text',
    line_id: 'text',
    line_name: 'text',
    ttsh_flag: 'text',
    /** What is patrolled: "1" the tower, "2" the corridor. */
    daota: 'text',
    /** Of a special day plan, its type, whatever the name says. */
    from_opid: 'text',
    /** "1" where the tower's position was checked before the check-in. */
    in_sheng: 'text',
    /** Where the tower really stands, by that check; GPS, whatever the names say. */
    in_jd_baidu: 'text',
    in_wd_baidu: 'text',
  },
  { indexes: [['opid'], ['account', 'opstatus'], ['opobjid'], ['day_task_id']] },
)
export type LocalVisit = RowOf<typeof visits>

/** A photo or clip of a visit; the file itself stays where the camera put it. */
export const visitFiles = table(
  'olvu_job_opfile',
  {
    id: 'id',
    /** Empty on the photo of a position check, until the check-in. */
    opid: 'text',
    /** The tower's id; in a day plan, that of its row in `planTowers`. */
    itemid: 'text',
    filepath: 'text',
    /** "签到", "签退", "Tamsel" (taken on the patrol), "视频" or "杆塔校验". */
    fileremarkname: 'text',
    /** When it was taken. */
    scsj: 'text',
    /** See `fileTypes`. */
    type: 'text',
    user_id: 'text',
    /** The photo unit. */
    type_id: 'text',
    /** "0" from the camera of one unit, "1" from the checklist camera, "tdfile" of a channel. */
    tableid: 'text',
    /** "1" shows something abnormal, and `filedesc` says what. */
    isdanger: 'text',
    filedesc: 'text',
    /** Of an abnormal photo, the patrol content; of a position check, the tower. */
    buiid: 'text',
    /** A clip's name and its cover. */
    fileid: 'text',
    sltid: 'text',
    /** "1" once the server has it. */
    sent: 'text',
    /** The id that the server gave a clip: its cover is sent under that. */
    video_id: 'text',
  },
  { indexes: [['id'], ['opid'], ['buiid']] },
)
export type VisitFile = RowOf<typeof visitFiles>
export const fileTypes = { photo: '1', clip: '8', towerCheck: '99' } as const

/** The visits of whoever is logged in, as part of a condition. */
export const myVisits = () => ({ account: account() })
/** Those among them that he has not checked out of: no upload offers them. */
export const openVisits = () => visits.all({ ...myVisits(), opstatus: '1' })

/**
 * How many of the user's task towers of today have no visit yet, or one that is still open. `dayTasks` also holds day
 * plans: these have a `plan_type`.
 */
export const openTaskCount = () =>
  qavdb.count(
    `SELECT count(1) FROM ${dayTasks.name} task
     LEFT JOIN ${visits.name} visit ON visit.day_task_id = task.id AND visit.account = ?
     WHERE coalesce(task.plan_type, '') = '' AND instr(task.optime, ?) > 0 AND task.user_id = ?
       AND (visit.opid IS NULL OR visit.opstatus = '1')`,
    [account(), getNowDate(), context.user.id],
  )

/**
 * The user's visits of one kind (`major`) for the daily list: those of that day without a task, and all that are still
 * open. An open one whose tower stands in a day plan on the phone is left out, as it is ended from there. After the
 * plan is cleared the visit is listed here again, as nothing else leads to it.
 */
export const visitsAtHand = (major: string, day: string) =>
  visits.select(
    `WHERE account = ? AND major = ? AND (
        op_type = '0' AND substr(intime, 1, 10) = ?
        OR opstatus = '1' AND NOT EXISTS (SELECT 1 FROM ${planTowers.name} tower
          WHERE tower.day_task_id = ${visits.name}.day_task_id AND tower.tower_id = opobjid AND tower.user_id = opuserid)
      ) ORDER BY rowid`,
    [account(), major, day],
  )

/**
 * The visit to go on with instead of beginning a second one. With a task or day plan: its latest, ended or not.
 * Without: the open one.
 */
export async function visitToContinue({ opobjid, day_task_id, sspflag }: Partial<LocalVisit>) {
  const ofTower = await visits.all({ ...myVisits(), opobjid, sspflag })
  return ofTower.findLast(visit =>
    day_task_id ? visit.day_task_id === day_task_id : !visit.day_task_id && visit.opstatus === '1',
  )
}

export interface VisitDay {
  /** The day, and how many visits the user has made on it. */
  intime: string
  nums: number
}
export const visitDays = () =>
  qavdb.all<VisitDay>(
    `SELECT substr(intime, 1, 10) AS intime, count(1) AS nums FROM ${visits.name}
      WHERE account = ? GROUP BY 1 ORDER BY 1 DESC`,
    [account()],
  )

/** What every visit begins with. */
function newVisit() {
  const { id, empName, office } = context.user
  const now = getNowFormatDate()
  const who = { account: account(), opuserid: id, opusername: empName, groupid: office?.id }
  return { ...who, opid: makeId(), lixian: 1, opstatus: '1', optime: now, intime: now }
}
/** The row of a photo. */
const photoRow = (opid: string | undefined, filepath: string, fileremarkname: string) => ({
  id: makeId(),
  opid,
  filepath,
  fileremarkname,
  scsj: getNowFormatDate(),
  type: fileTypes.photo,
  user_id: context.user.id,
})

/** A new file, with the columns in which its row differs from `photoRow`. By default it was taken on the patrol. */
export type NewVisitFile = Partial<VisitFile> & { filepath: string }
const insertFiles = (opid: string, files: readonly NewVisitFile[]) =>
  visitFiles.insert(files.map(file => ({ ...photoRow(opid, file.filepath, 'Tamsel'), ...file })))
export const addVisitFiles = (opid: string, files: readonly NewVisitFile[]) =>
  qavdb.transaction([insertFiles(opid, files)])
/** A clip's row names no user: by that, `countWaiting` leaves it out of the photos. */
export const clipFile = (clip: { fullPath: string; name: string; picPath?: string }): NewVisitFile => ({
  filepath: clip.fullPath,
  fileid: clip.name,
  sltid: clip.picPath,
  type: fileTypes.clip,
  fileremarkname: '视频',
  user_id: undefined,
})

/** Marks a photo as showing something abnormal; without `abnormal`, as normal. */
export function markVisitPhoto(opid: string, filepath: string, abnormal?: Pick<VisitFile, 'filedesc' | 'buiid'>) {
  const marks = abnormal ? { isdanger: 1, ...abnormal } : { isdanger: 0, filedesc: '正常', buiid: null }
  return qavdb.transaction([visitFiles.update({ opid, filepath }, marks)])
}
/**
 * Removes the row of a photo or clip; the file stays on the phone. The row is found by the file's name, because the
 * address of a clip may begin otherwise than the stored path. The "/" before the name is searched for too: "1.jpg"
 * alone would also find "21.jpg".
 */
export const removeVisitPhoto = (opid: string, filepath: string) =>
  qavdb.run(`DELETE FROM ${visitFiles.name} WHERE opid = ? AND instr(filepath, ?) > 0`, [
    opid,
    filepath.slice(Math.max(0, filepath.lastIndexOf('/'))),
  ])

/** The condition that finds the visit's day plan. `dayTasks` also holds the towers of tasks, which have no `plan_type`. */
export const planOf = ({ day_task_id, opuserid }: Partial<LocalVisit>) => ({
  where: `WHERE id = ? AND user_id = ? AND plan_type <> ''`,
  params: [day_task_id, opuserid],
})
/** Counts the towers of the visit's day plan anew, and those among them that are done. */
export function countTowers(visit: Partial<LocalVisit>): Statement {
  const { where, params } = planOf(visit)
  const towers = `SELECT count(1) FROM ${planTowers.name} tower
    WHERE tower.day_task_id = ${dayTasks.name}.id AND tower.user_id = ${dayTasks.name}.user_id`
  const counts = `plan_tower_num = (${towers}), c_tower_num = (${towers} AND tower.status = '${towerStatus.done}')`
  return { sql: `UPDATE ${dayTasks.name} SET ${counts} ${where}`, params }
}
/** Finds the visit's tower in its day plan. Without a plan (`day_task_id` is empty or `undefined`) no row matches. */
export const towerInPlan = ({ day_task_id, opobjid, opuserid = context.user.id }: Partial<LocalVisit>) => ({
  day_task_id,
  tower_id: opobjid,
  user_id: opuserid,
})

/** Columns of a position check's photo that belongs to no visit yet; used to insert the row and to find it. */
const looseCheckPhoto = (buiid?: string) => ({
  type: fileTypes.towerCheck,
  buiid,
  user_id: context.user.id,
  opid: null,
})

/** Moves a plan's tower to where it really stands. Of several checks before one check-in the last photo counts. */
export async function checkTowerPosition(
  tower: { id: string; tower_id: string; day_task_id?: string },
  place: { longitude_gps: string; latitude_gps: string },
  filepath: string,
) {
  const { id: itemid, tower_id, day_task_id } = tower
  const earlier = await visitFiles.one(looseCheckPhoto(tower_id))
  const photo = { ...photoRow(undefined, filepath, '杆塔校验'), ...looseCheckPhoto(tower_id) }
  await qavdb.transaction([
    earlier
      ? visitFiles.update({ id: earlier.id }, { filepath, scsj: photo.scsj })
      : visitFiles.insert({ ...photo, itemid, filedesc: '杆号牌' }),
    planTowers.update(towerInPlan({ day_task_id, opobjid: tower_id }), { ...place, status: towerStatus.checked }),
  ])
}

/**
 * Opens a visit with its first photos, and begins its tower in the day plan. After a check of the tower's position
 * (`in_sheng`) the photo of that check becomes the visit's.
 */
export async function checkIn(columns: Partial<LocalVisit>, at: Point, files: readonly NewVisitFile[] = []) {
  const place = { in_wd_gps: String(at.latitude), in_jd_gps: String(at.lontitude) }
  const visit: LocalVisit = { ...newVisit(), day_task_id: '', ...place, ...columns }
  const { opid, opobjid } = visit
  await qavdb.transaction([
    visits.insert(visit),
    ...(visit.in_sheng === '1' ? [visitFiles.update(looseCheckPhoto(opobjid), { opid })] : []),
    insertFiles(opid, files),
    planTowers.update(towerInPlan(visit), { status: towerStatus.begun }),
  ])
  return visit
}

/** Finishes the visit's day plan if all its towers are done. */
export function finishPlan(visit: Partial<LocalVisit>): Statement {
  const { where, params } = planOf(visit)
  return { sql: `UPDATE ${dayTasks.name} SET status = '2' ${where} AND c_tower_num = plan_tower_num`, params }
}

export interface Leaving {
  time?: string
  /** Who came along: their ids, each followed by a comma, and their names. */
  companionIds?: string
  companionNames?: string
  photo?: string
}
/** Ends a visit, and with it its tower in the day plan. */
export async function storeCheckOut(visit: LocalVisit, at: Point, leaving: Leaving = {}): Promise<LocalVisit> {
  const { time = getNowFormatDate(), companionIds = '', companionNames = '', photo } = leaving
  const changes = {
    opstatus: '2',
    outtime: time,
    out_jd_gps: String(at.lontitude),
    out_wd_gps: String(at.latitude),
    buiid: companionIds,
    isoperated: companionNames,
  }
  await qavdb.transaction([
    visits.update({ opid: visit.opid }, changes),
    insertFiles(visit.opid, photo ? [{ filepath: photo, fileremarkname: '签退' }] : []),
    planTowers.update(towerInPlan(visit), { status: towerStatus.done }),
    countTowers(visit),
    finishPlan(visit),
  ])
  return { ...visit, ...changes }
}
