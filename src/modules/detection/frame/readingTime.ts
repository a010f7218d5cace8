import { watch } from 'vue'
import { formatDay, getNowFormatDate } from '@/core/dates'
import { enterInto, noteOf } from '@/kit/form/entries'
import { type Field, type Member, rowsOf, textOf } from '@/kit/form/fields'
import { isBlank } from '@/kit/form/compare'
import { timesGoOn } from '@/kit/form/timesGoOn'
import type { Detection } from './formTable'

interface Reading<R> {
  fields: readonly Field<R>[]
  record: () => R
  /** The record as it was loaded. */
  loaded: () => R
  /** Whether there is a verdict or a photo. */
  hasResult: () => boolean
  /** Whether the time is that of this measurement, not of a stored one that is corrected. */
  isOwnTime: () => boolean
  /** What is measured, such as the tower and the phase. */
  subject: readonly string[]
  /** The record may be on the server already: a reading that is changed may be its correction, and keeps its time. */
  isInDoubt: () => boolean
}
/** What is looked up for a tower, such as its design value: a number there is no reading. */
const membersOfTower = <R>(fields: readonly Field<R>[]): readonly string[] =>
  fields.flatMap(({ key, empties = [] }) => (/towerId$/i.test(key) ? empties : []))
/** The fields in which a number is read off. */
export const numbersIn = <R>(fields: readonly Field<R>[]) =>
  fields.filter(
    ({ key, type, readonly }) => type === 'number' && readonly !== true && !membersOfTower(fields).includes(key),
  )
/** When the work began, which may be long before something is measured. */
const beginning = 'createDate'
/**
 * As soon as something has been measured, the time in the form is that of now, unless the user has chosen one, and
 * counts as entered by him: the draft keeps it, and a detection of Monday that is sent on Thursday is still one of
 * Monday. Until then the time goes on with the days.
 *
 * Who opens that draft on Thursday and measures there, or at the next tower, has measured on Thursday. Returns a function
 * that sees to this right before a save. With the record that was `sent`, the form holds the next one: that has none of
 * the times that the form had given to the first.
 */
export function keepReadingTime<R extends Detection>(reading: Reading<R>) {
  const { fields, record, loaded, hasResult, isOwnTime, isInDoubt } = reading
  /** Numbers, and whether an item of a check is in order. */
  const readings = [...numbersIn(fields), ...fields.filter(({ key }) => key.endsWith('Isnomal'))]
  const isChanged = ({ key }: Field<R>) => textOf(record()[key]) !== textOf(loaded()[key])
  /** An added row is empty at first: its readings may follow the next morning. */
  const hasRow = (field: Field<R>) => rowsOf(field, record()).some(row => !Object.values(row).every(isBlank))
  const isMeasured = () => hasResult() || fields.some(field => field.rows && hasRow(field)) || readings.some(isChanged)
  /** A month, such as that since which dirt has gathered, is none of the detection's own times. */
  const isTime = ({ date }: Field<R>) => date && !('kind' in date && date.kind === 'month')
  const times = fields.filter(one => isTime(one) && !membersOfTower(fields).includes(one.key)).map(({ key }) => key)
  const subject = reading.subject.filter(key => !times.some(time => time === key))

  /** When the user has last entered one of these. */
  const lastOf = (keys: readonly string[]) => Math.max(0, ...keys.map(key => noteOf(record(), key)?.at ?? 0))
  const lastRead = () => lastOf(readings.map(({ key }) => key))
  const others = fields.map(({ key }) => key).filter(key => !times.includes(key))
  const isLaterDay = (at: number, than: number) => at > than && formatDay(new Date(at)) !== formatDay(new Date(than))
  function timeOf(key: Member<R>, sent?: R) {
    const time = textOf(record()[key])
    const timeAt = (at = Date.now()) => getNowFormatDate(Math.min(at, Date.now())).slice(0, time.length)
    const noted = noteOf(record(), key)
    if (!noted) return key === beginning ? time : timeAt()
    // the user has chosen it
    if (noted.field === key) return time
    if (sent) return time === textOf(sent[key]) ? timeAt(lastOf(others) || undefined) : time
    const isOfAnother = lastOf(subject) > noted.at || isLaterDay(lastRead(), noted.at)
    return isOfAnother ? timeAt(Math.max(lastOf(subject), lastRead())) : time
  }
  function renew(sent?: R) {
    if (!isMeasured() || !isOwnTime()) return
    const renewed = times.map(key => [key, timeOf(key, sent)] as const)
    // one that stays is not entered again: it would not count as chosen by the user
    const changed = renewed.filter(([key, time]) => !noteOf(record(), key) || time !== textOf(record()[key]))
    if (changed.length) enterInto(record(), Object.fromEntries(changed) as Partial<R>)
  }
  // `record` too: the next one may begin in the same form with readings in it
  watch([record, isMeasured, lastRead], () => isInDoubt() || renew())
  // `loaded` too: who throws his draft away gets the record as it was loaded
  for (const form of [record, loaded]) timesGoOn(() => isOwnTime() && form(), times)
  return renew
}
