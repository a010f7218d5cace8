import { account, context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { utils } from '@/core/position'
import { type RowOf, table } from '@/core/tables'

/** A visit of a tower or a channel that was made without signal, until it has gone up. */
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
    op_type: 'text',
    lixian: 'integer',
    /** "1" checked in, "2" checked out. */
    opstatus: 'text',
    optime: 'text',
    intime: 'text',
    in_wd_gps: 'text',
    in_jd_gps: 'text',
    outtime: 'text',
    out_jd_gps: 'text',
    out_wd_gps: 'text',
    /** The companions: their ids, each followed by a comma, and their names. */
    buiid: 'text',
    isoperated: 'text',
    /** "1" once the server has it. */
    remark: 'text',

    // only of a day plan's tower
    tower_no: 'text',
    line_id: 'text',
    line_name: 'text',
    ttsh_flag: 'text',
    /** The patrol's way ("1" the tower, "2" the corridor) and, of a special one, its type. */
    daota: 'text',
    from_opid: 'text',
    /** "1" after a check of the tower's position, and that position; GPS, whatever the names say. */
    in_sheng: 'text',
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
    /** "1" shows something abnormal: `filedesc` says what, `buiid` is the patrol content. */
    isdanger: 'text',
    filedesc: 'text',
    /** On the photo of a position check, the tower. */
    buiid: 'text',
    /** A clip's name and its cover. */
    fileid: 'text',
    sltid: 'text',
  },
  { indexes: [['id'], ['opid'], ['buiid']] },
)
export type VisitFile = RowOf<typeof visitFiles>
export const fileTypes = { photo: '1', clip: '8', towerCheck: '99' } as const

/** The visits of whoever is logged in, as part of a condition. */
export const myVisits = () => ({ account: account() })
/** Those of them that are finished and that the server does not have. */
export const unsentVisits = () => ({ ...myVisits(), opstatus: '2', remark: null })

/** What every visit begins with. */
export function newVisit() {
  const { id, empName, office } = context.user
  const now = getNowFormatDate()
  const who = { ...myVisits(), opuserid: id, opusername: empName, groupid: office?.id }
  return { ...who, opid: utils.getUUID(), lixian: 1, opstatus: '1', optime: now, intime: now }
}
/** What the row of every photo of a visit has. */
export const newVisitPhoto = (opid: string | undefined, filepath: string, fileremarkname: string) => ({
  id: utils.getUUID(),
  opid,
  filepath,
  fileremarkname,
  scsj: getNowFormatDate(),
  type: fileTypes.photo,
  user_id: context.user.id,
})
