import { context } from '@/core/context'
import { getNowDate, getNowFormatDate } from '@/core/dates'
import { alert, loading } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { orOnPhone } from '@/kit/load'
import { spokenTime } from '@/kit/dates/format'
import type { AnyPicture } from '../pictures'

type Degrees = string | number

/** One guarding point on one day, for its guard. */
export interface DayTask {
  id: string
  /** "yyyy-MM-dd" */
  locationDate: string
  /** 2: under way. */
  locationStatus: string | number
  locationStatusStr?: string
  themeId?: string
  themeName?: string
  jdBaidu?: Degrees
  wdBaidu?: Degrees
  /** The point. */
  odl: { id: string; locationName: string; dundianTypeStr?: string }
  /** The task that the day belongs to. */
  olvuDundianTask?: { id: string; dundianTypeStr?: string }
}
type WithStatus = Pick<DayTask, 'locationStatus'>
export const isUnderWay = ({ locationStatus }: WithStatus) => String(locationStatus) === '2'
const tones: Record<string, 'good' | 'bad' | undefined> = { 2: 'good', 3: 'bad' }
export const statusTone = ({ locationStatus }: WithStatus) => tones[locationStatus]

/** A daily window of a task, in which the guard signs in and takes his photos. */
export interface GuardingRule {
  id: string
  ruleName?: string
  /** "HH:mm:ss" */
  startTime?: string
  endTime?: string
  /** How many photos each sign-in wants. */
  shootNum?: string | number
}
export const photosDue = ({ shootNum }: GuardingRule) => Number(shootNum) || 0

/** The day and the window that a guard works in. */
export interface Duty {
  dayTaskItem: DayTask
  guiZeItem: GuardingRule
}

/** One sign-in, with the photos that followed it. */
export interface GuardingRecord {
  id?: string
  userId?: string
  picList?: AnyPicture[]
  createDate?: string
  position?: string
  weather?: string
  remarks?: string
}
/** The request for the sign-ins of one window on one day. */
export const recordsOf = ({ dayTaskItem, guiZeItem }: Duty) =>
  ({
    method: 'post',
    url: '/dunshou/getDunDianRecord',
    params: { ruleId: guiZeItem.id, dayId: dayTaskItem.id },
  }) as const

/** "08:30:00" and "083000" as the number 83000; NaN without a time. */
export const clockNumber = (time: unknown) => Number(String(time ?? '').replaceAll(':', '') || NaN)
/** What the server's clock showed when it was last asked, and the phone's two then. */
let heard: { now: number; date: number; ticks: number } | undefined
/** The server's time of day: the phone's clock can be set. */
export async function serverClock(quiet = false) {
  const now = clockNumber(await httpBare({ method: 'get', url: '/dunshou/getCurrenTime', quiet }))
  if (now >= 0) heard = { now, date: Date.now(), ticks: performance.now() }
  return now
}
/** Without signal the same, by the time that has passed since then: the guard has signed in, and takes his photos. */
export const clockOnDuty = () =>
  orOnPhone(serverClock, async () => {
    if (!heard) return undefined
    const { now, date, ticks } = heard
    // the ticks may rest while the phone sleeps, and the date can be set back
    const passed = Math.max(Date.now() - date, performance.now() - ticks)
    const then = new Date(2000, 0, 1, now / 10_000, (now / 100) % 100, now % 100)
    return clockNumber(getNowFormatDate(Number(then) + passed).slice(11))
  })
/** No window runs over midnight: one from 22:00 to 02:00 is never open. */
export const isOpenAt = (now: number, { startTime, endTime }: Pick<GuardingRule, 'startTime' | 'endTime'>) =>
  clockNumber(startTime) <= now && now <= clockNumber(endTime)
/** Whether the window is open now. If it is not, `tellClosed` tells the user, and may lead him back. */
export async function inWindow({ dayTaskItem, guiZeItem }: Duty, tellClosed: () => unknown, clock = serverClock) {
  const now = await loading(clock)
  if (Number.isNaN(now)) await dutyAlert('没有获取到服务器时间，请稍后重试！')
  else if (!isOpenAt(now, guiZeItem)) await tellClosed()
  else if (await loading(() => isItsDay(dayTaskItem))) return true
  else await dutyAlert(`这是${spokenTime(dayTaskItem.locationDate)}的任务，请返回列表选择今天的任务！`)
  return false
}
/**
 * Whether today is the day of the task. A screen that was left open overnight still shows yesterday's task, whose
 * window is open again. The server is only asked where the phone's date is not that of the task.
 */
export const isItsDay = async (task: DayTask, quiet = false) =>
  task.locationDate === getNowDate() || isItsDayOnServer(task, quiet)
/** A window as people say it: "06:00 至 08:00". */
export function windowText({ startTime, endTime }: GuardingRule) {
  const [from, to] = [startTime, endTime].map((time = '') => time.slice(0, 5))
  if (!from && !to) return ''
  return from === '00:00' && to >= '23:59' ? '全天' : `${from} 至 ${to}`
}
/** Whether today is the day of the task, by the server's date alone. */
export async function isItsDayOnServer({ locationDate }: DayTask, quiet = false) {
  const date = await httpBare({ method: 'get', url: '/dunshou/getCurrenTime', params: { type: '1' }, quiet })
  return String(date) === locationDate.replaceAll('-', '')
}

export const dutyAlert = (text: string) => alert('蹲守拍照', text)
export const sayClosed = () => dutyAlert('请在规定时间内拍照！')

export const me = () => ({ userId: context.user.id })
