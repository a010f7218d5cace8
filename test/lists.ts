import type { ListButton } from '@/kit/list/listScreen'
import { settled, tapQuestion } from './client'

export const labels = (buttons: readonly ListButton[]) => buttons.map(button => button.label)

/**
 * Taps a button of a list, then those of the questions that follow: `tapButton(ctrl.actions(row), '删除', '确定')`. Returns
 * when that is done, or waits for the user.
 */
export async function tapButton(buttons: readonly (ListButton | undefined)[], label: string, ...answers: string[]) {
  const button = buttons.find(one => one?.label === label)
  if (!button) throw new Error(`no button ${label} among ${buttons.map(one => one?.label)}`)
  await settled(button.tap())
  for (const answer of answers) await tapQuestion(answer)
}
