import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { httpBare } from '@/core/http'
import type { StoredFile } from '@/kit/record/storedFiles'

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
export const isUnderWay = ({ locationStatus }: Pick<DayTask, 'locationStatus'>) => String(locationStatus) === '2'

/** A daily window of a task, in which the guard signs in and takes his photos. */
export interface GuardingRule {
  id: string
  ruleName?: string
  /** "HH:mm:ss" */
  startTime: string
  endTime: string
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
  picList?: StoredFile[]
  createDate?: string
  position?: string
  weather?: string
  remarks?: string
}
export const recordsOf = ({ dayTaskItem, guiZeItem }: Duty) =>
  ({
    method: 'post',
    url: '/dunshou/getDunDianRecord',
    params: { ruleId: guiZeItem.id, dayId: dayTaskItem.id },
  }) as const

/** "08:30:00" and "083000" as one number; nothing at all is no time. */
const clockNumber = (time: unknown) => Number(String(time ?? '').replaceAll(':', '') || NaN)
/** Whether the window is open now, by the server's clock: the phone's can be set. It never runs over midnight. */
export async function inWindow({ startTime, endTime }: GuardingRule) {
  const now = clockNumber(await loading(() => httpBare({ method: 'get', url: '/dunshou/getCurrenTime' })))
  return clockNumber(startTime) <= now && now <= clockNumber(endTime)
}
/** Whether it is the day of the task, by the server's calendar. */
export async function isToday({ locationDate }: DayTask) {
  const date = await httpBare({ method: 'get', url: '/dunshou/getCurrenTime', params: { type: '1' } })
  return String(date) === locationDate.replaceAll('-', '')
}

export const dutyAlert = (text: string) => alert('蹲守拍照', text)
export const sayClosed = () => dutyAlert('请在规定时间内拍照！')

export const me = () => ({ userId: context.user.id })
