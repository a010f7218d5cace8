import { dayText, daysFrom, displayDate, formatDay, getNowDate, readDate, shownDay } from '@/core/dates'

/**
 * A date written by a pattern, in local time: y year, M month, d day, h hour (0 to 23), m minute, s second, q quarter,
 * S milliseconds. Only the first run of each letter counts; a run of two or more is padded to two digits.
 */
export function format(date: Date, pattern: string) {
  const parts = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    q: Math.floor(date.getMonth() / 3) + 1,
  }
  let text = pattern.replace(/y+/, run => String(date.getFullYear()).slice(4 - run.length))
  for (const [letter, number] of Object.entries(parts)) {
    text = text.replace(new RegExp(`${letter}+`), run => String(number).padStart(Math.min(run.length, 2), '0'))
  }
  return text.replace('S', String(date.getMilliseconds()))
}

/**
 * A time as people say it in a row: "今天 17:24", "昨天 07:48", "12-26 10:20", "2024-12-26 10:20"; without a clock where
 * only the day is known. Any other text stays as it is.
 */
export function spokenTime(value: string | number = '') {
  const isTime = typeof value === 'number' || /^[\d/.-]+([T ][\d:.]+)?$/.test(value.trim())
  const date = isTime && readDate(value)
  if (!date) return String(value)
  void shownDay.value
  const day = formatDay(date)
  const thisYear = getNowDate().slice(0, 5)
  const spoken = day === formatDay(daysFrom(new Date(), -1)) ? '昨天' : displayDate(day).replace(thisYear, '')
  const clock = format(date, 'hh:mm')
  return clock === '00:00' ? spoken : `${spoken} ${clock}`
}
/** From one day to another: "今天 至 12-29"; for a single day only "今天". */
export const spokenDays = (...days: (string | undefined)[]) =>
  [...new Set(days)].filter(Boolean).map(spokenTime).join(' 至 ')
/**
 * From when to when: "今天 09:01 - 09:40", or "昨天 16:30 - 今天 09:40". If both times lie in the same minute, only the first
 * is written.
 */
export function spokenSpan(from?: string | number, to?: string | number) {
  const [start, end] = [spokenTime(from), spokenTime(to)]
  if (!start || !end) return start || end
  if (dayText(from) !== dayText(to)) return `${start} - ${end}`
  const endClock = end.match(/\d\d:\d\d$/)?.[0]
  return !endClock || start.endsWith(endClock) ? start : `${start} - ${endClock}`
}

/**
 * What is said of something done that is dated in the future, as by a slip of the wheel; it can be sent all the same. By the
 * day: the clocks of phones and servers differ.
 */
export const notYet = (time?: string | number) => (dayText(time) > getNowDate() ? '晚于现在，请核对' : undefined)

/** What is said of a period that ends before it begins; it can be sent all the same. */
export function endsEarly(start?: string | number | null, end?: string | number | null) {
  const [from, to] = [readDate(start), readDate(end)]
  return from && to && to < from ? '早于开始时间，请核对' : undefined
}

/**
 * A server dates a record by its arrival: the text of one that was `made` on an earlier day says when that was. It may have
 * been written anew since, so it says no more.
 */
export const saysDay = (text: string, made = getNowDate()) =>
  made.startsWith(getNowDate()) ? text : [text, `首次提交于 ${made}`].filter(Boolean).join('；')
/** The text as it was entered. */
export const withoutDay = (text = '') => text.replace(/；?首次提交于 [\d :-]+$/, '')
