import { type Member, textOf } from './fields'

/**
 * For the field in which a planned period begins: a start that is moved behind the end takes the end along, which may
 * then be moved on.
 *
 *     { key: 'startDate', label: '开始日期', date: {}, changed: takesAlong('startDate', 'endDate') }
 */
export const takesAlong =
  <R extends object>(start: Member<R>, end: Member<R>) =>
  (record: R) => {
    const [from, to] = [textOf(record[start]), textOf(record[end])]
    // a stored end may have a time behind its day
    if (to && to.slice(0, from.length) < from) record[end] = record[start] as R[typeof end]
  }
