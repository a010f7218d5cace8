import { asList } from '@/core/locals'
import { dictItems } from '@/kit/form'
import { chooser } from '@/kit/report/chooser'
import type { Unit } from '@/kit/report/drillBoard'

/** What the units of a screen are: the departments of a city's company, or the companies of the province. */
export type Level = 'city' | 'province'

/** Makes units of a list of names and a list of ids in the same order. */
export const unitsOf = (names: string[] | undefined, ids: (string | undefined)[] | undefined): Unit[] =>
  asList(names).map((name, at) => ({ name, id: ids?.[at] }))
/** One member of each record of a list. */
export const each = <Row, Key extends keyof Row>(rows: Row[] | undefined, key: Key) =>
  asList(rows).map(row => row?.[key])

/** The choice of a voltage grade, which only the screens of a city have. */
export function gradeFilter(level: Level) {
  const all = { label: '全部', value: '' }
  const grade = chooser({
    label: '电压等级',
    chosen: all,
    offers: () => dictItems('VOLTAGE_GRADE').then(items => items && [all, ...asList(items)]),
  })
  return {
    choosers: level === 'city' ? [grade] : [],
    params: () => ({ voltageGrade: grade.chosen?.value || undefined }),
  }
}
