import { context } from './context'
import { confirm } from './feedback'
import { locals } from './locals'
import { clearCache, currentScreen, goto, hasState, staysInForm } from './screens'
import { getMenuData } from './settings'

declare module './locals' {
  interface Stored {
    /** Under the user's id. */
    [key: `${string}_settings`]: UserSettings
  }
}

interface UserSettings {
  isOffLine?: boolean
}
const key = () => `${context.user.id}_settings` as const
export const userSettings = () => locals.getObject(key())
const save = (isOffLine: boolean) => locals.setObject(key(), { ...userSettings(), isOffLine })

/** True while the user works without signal, also after a restart. */
export const isOffLine = () => !!context.user.id && userSettings().isOffLine === true

let switched = (_on: boolean) => {}
export const setOfflineSwitch = (tell: typeof switched) => (switched = tell)
const returns: (() => unknown)[] = []
/** What features run when the user leaves offline mode: what needs the network and was left out at his login. */
export const onOfflineEnd = (work: () => unknown) => void returns.push(work)

export function centerOffLine() {
  save(true)
  switched(true)
  // the offer may have been made on the way to this very screen
  if (currentScreen() !== 'offlineIndex') goto('offlineIndex')
}
function goOnline() {
  save(false)
  switched(false)
  for (const work of returns) void work()
}
/** Who has just logged in has a network: with the mode still on, nothing of his would go up, and no address be known. */
export const endOffLine = () => void (isOffLine() && goOnline())
export async function quitOffLine() {
  goOnline()
  // the signal may have gone in the middle of a form, which still lies below
  if (await staysInForm()) return
  clearCache()
  // the home asks for its menus again when they cannot be had now
  await getMenuData().catch(() => {})
  goto('index')
}

/** Asks whether to go on without signal, and does so; answers nothing where there are no offline screens to go to. */
export async function offerOffline(title: string, text: string, cancel = '取消') {
  if (!hasState('offlineIndex')) return
  const yes = await confirm(title, text, { ok: '进入', cancel })
  if (yes) centerOffLine()
  return yes
}
