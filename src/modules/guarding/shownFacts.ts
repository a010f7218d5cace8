import { spokenTime } from '@/kit/dates/format'

export type Fact = readonly [label: string, value: string]

/**
 * What a record says, under the labels of its members. Some servers may name them otherwise: a record that has no labelled
 * member shows all that it has, under the server's names.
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
