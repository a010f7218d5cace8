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
/** 1 on duty, 2 off duty. */
export type UpDown = 1 | 2

/** The end of duty on the day of a clock-in. */
export const dutyEnd = (dakaTimeStr: string, { downDateStand }: ClockPlace) =>
  downDateStand && `${dakaTimeStr.slice(0, 10)} ${downDateStand}:00`

/** Whether a clock-in is on time, late, early or field work. All but those on time are confirmed under `title`. */
export function judgeClock(upDownFlag: UpDown, dakaTimeStr: string, place: ClockPlace, waiqinFlag: boolean) {
  // field work is never late or early
  if (waiqinFlag) return { upStatus: 2, upTstatus: 1, title: '确定要外勤打卡吗？' }
  const [now, due] = [dakaTimeStr, upDownFlag === 1 ? place.upDateStandTolerate : dutyEnd(dakaTimeStr, place)].map(
    readDate,
  )
  if (now && due && upDownFlag === 1 && now > due) return { upStatus: 1, upTstatus: 4, title: '迟到打卡' }
  if (now && due && upDownFlag === 2 && now < due) return { upStatus: 1, upTstatus: 5, title: '确定要早退打卡吗？' }
  return { upStatus: 1, upTstatus: 1 }
}

/** The part of the user's name that stands in place of his picture. */
export function getShortName(empName = '') {
  const letters = [...empName.trim()]
  if (letters.length > 3) return letters[0]
  return letters.slice(letters.length === 3 ? -2 : 1).join('')
}
