import type { Field } from '@/kit/form/fields'
import { labelOf } from './assumed'
import type { KpiItem } from './requests'

/** The values of a KPI's items, by the items' ids. */
export type Values = Record<string, string>

/** An item of the first level: one field, or a group of them. */
export interface ItemPart {
  id: string
  /** Only a group has one. */
  title?: string
  fields: Field<Values>[]
}

/** The items that take a value below one of the second level; what lies below the third is never looked at. */
const leavesOf = (second: KpiItem) =>
  second.yXjKpiItems?.map(item => ({ item, label: `${labelOf(second)} ${labelOf(item)}` })) ?? [
    { item: second, label: labelOf(second) },
  ]

/** The form that an item tree describes; `filled` says how the screen has the value of an item given. */
export const kpiFields = (items: readonly KpiItem[], filled: (item: KpiItem) => Partial<Field<Values>>) =>
  items.map((first): ItemPart => {
    const leaves = first.yXjKpiItems?.flatMap(leavesOf) ?? [{ item: first, label: labelOf(first) }]
    return {
      id: first.id,
      title: first.yXjKpiItems ? labelOf(first) : undefined,
      fields: leaves.map(({ item, label }) => ({ key: String(item.id), label, ...filled(item) })),
    }
  })

/** The values that are there, as JSON. It is put together by hand: an object would sort ids that are numbers. */
export function jsonData(parts: readonly ItemPart[], values: Values) {
  const keys = parts.flatMap(part => part.fields.map(({ key }) => key))
  const filled = keys.filter(key => (values[key] ?? '') !== '')
  return `{${filled.map(key => `${JSON.stringify(key)}:${JSON.stringify(String(values[key]))}`).join(',')}}`
}
