import type { Field } from '@/kit/form'
import { labelOf } from './assumed'
import type { KpiItem } from './requests'

/** The values of a KPI's items, by the items' ids. */
export type Values = Record<string, string>

/** What the form draws of an item of the first level: one field, or a group of them. */
export interface ItemPart {
  id: string
  /** Only a group has one. */
  title?: string
  fields: Field<Values>[]
}

const alone = (item: KpiItem) => ({ item, label: labelOf(item) })
/** An item of the second level, or those of the third level below it. What lies below the third is ignored. */
const leavesOf = (second: KpiItem) =>
  second.yXjKpiItems?.map(item => ({ item, label: `${labelOf(second)} ${labelOf(item)}` })) ?? [alone(second)]

/** The fields for a tree of items. `inputOf` tells how the value of an item is shown or given. */
export const kpiFields = (items: readonly KpiItem[], inputOf: (item: KpiItem) => Partial<Field<Values>>) =>
  items.map((first): ItemPart => {
    const leaves = first.yXjKpiItems?.flatMap(leavesOf) ?? [alone(first)]
    return {
      id: first.id,
      title: first.yXjKpiItems ? labelOf(first) : undefined,
      fields: leaves.map(({ item, label }) => ({ key: String(item.id), label, ...inputOf(item) })),
    }
  })

/**
 * The values as JSON, in the order of the form and without the empty ones. `JSON.stringify` of an object would put ids
 * that are numbers first.
 */
export function jsonData(parts: readonly ItemPart[], values: Values) {
  const ids = parts.flatMap(part => part.fields.map(({ key }) => key))
  const filled = ids.filter(id => (values[id] ?? '') !== '')
  const pairs = filled.map(id => `${JSON.stringify(id)}:${JSON.stringify(String(values[id]))}`)
  return `{${pairs.join(',')}}`
}
