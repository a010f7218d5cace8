import { spokenTime } from '@/kit/dates/format'

export type Fact = readonly [label: string, value: string]

/**
 * The members of a record that have a label, with their values. Some servers name the members otherwise: if a record
 * has none with a label, all its members are shown, under the server's names.
 */
export function shownFacts(record: object, labels: Record<string, string>): Fact[] {
  const labelled = Object.entries(labels).map(([member, label]): Fact => [label, textOf(Reflect.get(record, member))])
  const facts = labelled.some(([, value]) => value)
    ? labelled
    : Object.entries(record).map(([name, value]): Fact => [name, textOf(value)])
  return facts.filter(([, value]) => value)
}
const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')

/** The facts as a row of a list: the first is its title. */
export function factsRow(record: object, labels: Record<string, string>) {
  const [title, ...others] = shownFacts(record, labels).map(([label, value]): Fact => [label, spokenTime(value)])
  return { title: title?.[1], lines: others.slice(0, 4).map(([label, value]) => `${label}：${value}`) }
}
