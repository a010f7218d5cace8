import { feedback } from '@/core/feedback'
import { settled, sheet, tapSheet } from './client'

/** The rows of the picker that is open: a short list comes as an action sheet, a long one with a search. */
function picker() {
  const { props, done } = feedback.popups.at(-1)!
  const rows = props.rows as unknown[]
  return { rows, labels: rows.map(row => (props.label as (row: unknown) => string)(row)), done }
}
export const choices = () => sheet() ?? (feedback.popups.length ? picker().labels : undefined)
export async function tapChoice(text: string) {
  if (sheet()) return tapSheet(text)
  const { rows, labels, done } = picker()
  if (!labels.includes(text)) throw new Error(`no row ${text} among ${labels}`)
  done([rows[labels.indexOf(text)]])
  await settled()
}
export async function closeChoices() {
  if (sheet()) feedback.sheets.at(-1)!.choose(undefined)
  else picker().done()
  await settled()
}
