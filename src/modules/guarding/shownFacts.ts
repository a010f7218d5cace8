import { spokenTime } from '@/kit/dates/format'

export type Fact = readonly [label: string, value: string]

/**
 * What a record says, under the labels of its members. Nobody knows how some servers name them: a record that has none
 * of the labelled ones shows all that it has, under its own names.
 */
export function shownFacts(record: object, labels: Record<string, string>): Fact[] {
  const known = Object.entries(labels).map(([member, label]): Fact => [label, textOf(Reflect.get(record, member))])
  const facts = known.some(([, value]) => value)
    ? known
    : Object.entries(record).map(([name, value]): Fact => [name, textOf(value)])
  return facts.filter(([, value]) => value)
}
const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')

/** The facts as a row of a list: the first is its title. */
export function factsRow(record: object, labels: Record<string, string>) {
  const [title, ...others] = shownFacts(record, labels).map(([label, value]): Fact => [label, spokenTime(value)])
  return { title: title?.[1], lines: others.slice(0, 4).map(([label, value]) => `${label}：${value}`) }
}
