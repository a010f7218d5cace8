import { daysFrom, formatDay, readDate } from '@/core/dates'

export const newYear = (day: string) => `${day.slice(0, 4)}-01-01`
/** The day on which a list of this year's work begins: in January, what began in December is still going on. */
export const beginsOn = (today: string) => newYear(formatDay(daysFrom(readDate(today)!, -90)))
