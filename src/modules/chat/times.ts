import { formatDay, daysFrom, getNowFormatDate } from '@/core/dates'

/** When a message came, in as few letters as say it: "08:15", "昨天 08:15", "3月5日 08:15", "2024-03-05". */
export function spokenTime(milliseconds?: number) {
  if (!milliseconds) return ''
  const [day, clock] = getNowFormatDate(milliseconds).split(' ')
  const time = clock.slice(0, 5)
  const now = new Date()
  if (day === formatDay(now)) return time
  if (day === formatDay(daysFrom(now, -1))) return `昨天 ${time}`
  const [year, month, date] = day.split('-').map(Number)
  return year === now.getFullYear() ? `${month}月${date}日 ${time}` : day
}
