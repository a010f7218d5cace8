import { feedback } from '@/core/feedback'
import { treeChoice, type TreeOptions } from '@/kit/pick/pickTree'
import { settled } from './client'

/** Taps these rows of the open tree, from its branches down to what is chosen, and confirms a choice of many. */
export async function tapTree(...labels: string[]) {
  const { props, done } = feedback.popups.at(-1)!
  const options = props as TreeOptions<unknown>
  const { rows, tap, confirm } = treeChoice(options, done)
  for (const label of labels) {
    const row = rows.value.find(one => options.label(one.node) === label)
    if (!row) throw new Error(`no row ${label} among ${rows.value.map(one => options.label(one.node))}`)
    await tap(row)
  }
  if (options.many) confirm()
  await settled()
}
