import { shallowRef } from 'vue'

const two = (n: number) => String(n).padStart(2, '0')
const day = (date: Date) => [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
const clock = (date: Date) => [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')

/** Reads "yyyy-MM-dd HH:mm:ss" and its shorter and slashed forms as local time; anything else gives nothing. */
export function readDate(value: unknown): Date | undefined {
  if (typeof value === 'number') return readDate(new Date(value))
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? undefined : value
  const parts = /^\s*(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ](\d{1,2}):(\d{1,2})(?::(\d{1,2}))?)?/.exec(String(value))
  if (!parts) return
  const [, y, m, d, h = 0, min = 0, s = 0] = parts.map(Number) as number[]
  const date = new Date(y, m - 1, d, h || 0, min || 0, s || 0)
  return date.getMonth() === m - 1 ? date : undefined
}

/** A time as "yyyy-MM-dd HH:mm:ss", however a server writes it. What is no date stays as it is: it is not of now. */
export function timeText(value?: Date | string | number | null) {
  const date = readDate(value)
  return date ? `${day(date)} ${clock(date)}` : String(value ?? '')
}
/** The same for a moment that the client knows; without one it is now. */
export const getNowFormatDate = (moment?: Date | number) => timeText(readDate(moment) ?? new Date())
/** The time of day as "HH:mm:ss". */
export const clockNow = () => clock(new Date())
/** Today as "yyyy-MM-dd". */
export const getNowDate = () => day(new Date())
/**
 * The day that the screens show, set anew when the user comes back to the app. What reads it is then written again: what
 * came "今天" is of "昨天" on a screen that was open over night.
 */
export const shownDay = shallowRef(getNowDate())
export const formatDay = (date: Date) => day(date)
/** The day of a date, however a server writes it. */
export function dayText(value?: string | number) {
  const date = readDate(value)
  return date ? day(date) : String(value ?? '').slice(0, 10)
}
/** Today only where there is no date. */
export const dayOrToday = (value?: string | number) => dayText(value) || getNowDate()
export const getLastDayOfMonth = (year: number, month: number) => new Date(year, month, 0).getDate()
/** The last day of a month given as "2024-02", else of this one. */
export function getLastDateOfMonth(yearMonth = getNowDate().slice(0, 7)) {
  const [year, month] = yearMonth.split('-').map(Number)
  return `${yearMonth}-${getLastDayOfMonth(year, month)}`
}

export function daysFrom(date: Date, days: number) {
  const moved = new Date(date)
  moved.setDate(moved.getDate() + days)
  return moved
}

/** "今天" and "明天" in place of a day's date; a text with a time of day, or one that is no date, stays as it is. */
export function displayDate(input: string) {
  const date = readDate(input)
  if (!date || clock(date) !== '00:00:00') return input
  const now = new Date()
  if (day(date) === day(now)) return '今天'
  return day(date) === day(daysFrom(now, 1)) ? '明天' : input
}
