import type { ListButton } from '@/kit/list/listScreen'
import { settled } from './client'

export const labels = (buttons: readonly ListButton[]) => buttons.map(button => button.label)

/** Taps a button of a list, and returns when it is done or waits for the user: `tapButton(ctrl.actions(row), '删除')`. */
export async function tapButton(buttons: readonly (ListButton | undefined)[], label: string) {
  const button = buttons.find(one => one?.label === label)
  if (!button) throw new Error(`no button ${label} among ${buttons.map(one => one?.label)}`)
  void button.tap()
  await settled()
}
