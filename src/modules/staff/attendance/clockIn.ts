import { readDate } from '@/core/dates'

/** Where the user clocks in, and when his duty begins and ends. */
export interface ClockPlace {
  id?: string
  name?: string
  upBtime?: string
  tolerateTime?: string | number
  /** The latest clock-in that is on time, with its day. */
  upDateStandTolerate?: string
  /** The earliest clock-out that is on time, "HH:mm". */
  downDateStand?: string
  workDate?: string
}
/** 1 begins duty, 2 ends it. */
export type UpDown = 1 | 2
export interface ClockIn {
  upDownFlag: UpDown
  dakaTimeStr: string
  /** 1 at the clock-in place, 2 field work. */
  upStatus: number
  /** 1 on time, 4 late, 5 too early. */
  upTstatus: number
  upRemarks: string
}

/** The end of duty on the day of a clock-in. */
export const dutyEnd = (dakaTimeStr: string, { downDateStand }: ClockPlace) =>
  downDateStand && `${dakaTimeStr.slice(0, 10)} ${downDateStand}:00`

/** With a `title` the user has to confirm the clock-in. */
type Judgement = Pick<ClockIn, 'upStatus' | 'upTstatus'> & { title?: string }
/** Whether a clock-in is on time, late, too early or field work. */
export function judgeClock(upDownFlag: UpDown, dakaTimeStr: string, place: ClockPlace, waiqinFlag: boolean): Judgement {
  // field work is never late or early
  if (waiqinFlag) return { upStatus: 2, upTstatus: 1, title: '确定要外勤打卡吗？' }
  const onTime = { upStatus: 1, upTstatus: 1 }
  const begins = upDownFlag === 1
  const now = readDate(dakaTimeStr)
  const due = readDate(begins ? place.upDateStandTolerate : dutyEnd(dakaTimeStr, place))
  if (!now || !due) return onTime
  if (begins && now > due) return { upStatus: 1, upTstatus: 4, title: '迟到打卡' }
  if (!begins && now < due) return { upStatus: 1, upTstatus: 5, title: '确定要早退打卡吗？' }
  return onTime
}

/** What stands in place of the user's picture: 伟 for 李伟, 小芳 for 王小芳, 欧 for 欧阳小芳. */
export function getShortName(empName = '') {
  const letters = [...empName.trim()]
  if (letters.length > 3) return letters[0]
  return letters.slice(letters.length === 3 ? -2 : 1).join('')
}
