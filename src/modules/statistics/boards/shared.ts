import { getDict } from '@/core/helpers'
import { asList } from '@/core/locals'
import { chooser } from '@/kit/report/chooser'
import type { Unit } from '@/kit/report/drillBoard'

/** A city's screen counts the departments of the user's company, the province's its companies. */
export type Level = 'city' | 'province'

/** Names and ids come in lists of their own, in one order. */
export const unitsOf = (names: string[] | undefined, ids: (string | undefined)[] | undefined): Unit[] =>
  asList(names).map((name, at) => ({ name, id: ids?.[at] }))
/** One member of each record of a list. */
export const each = <Row, Key extends keyof Row>(rows: Row[] | undefined, key: Key) =>
  asList(rows).map(row => row?.[key])

/** Only the cities' screens have the choice of a voltage grade; "全部" is not sent. */
export function gradeFilter(level: Level) {
  const all = { label: '全部', value: '' }
  const grade = chooser({
    label: '电压等级',
    chosen: all,
    offers: () => getDict('VOLTAGE_GRADE').then(items => items && [all, ...asList(items)]),
  })
  return {
    choosers: level === 'city' ? [grade] : [],
    params: () => ({ voltageGrade: grade.chosen?.value || undefined }),
  }
}
