import { watch } from 'vue'
import { context } from './context'
import { confirm } from './feedback'
import { locals } from './locals'
import { clearCache, currentScreen, goto, stack, staysInForm } from './screens'
import { hasState } from './screenTable'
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
/** The same, or an offline screen is in front: these can also be open while the mode is off. */
export const worksOffline = () => isOffLine() || !!stack.at(-1)?.state.offline

let tellSwitched = (_on: boolean) => {}
/** `tell` runs each time the mode is switched on or off. */
export function setOfflineSwitch(tell: typeof tellSwitched) {
  tellSwitched = tell
}
const endings: (() => unknown)[] = []
/** Runs `work` each time offline mode ends: for what a start in offline mode skips, such as connecting the chat. */
export const onOfflineEnd = (work: () => unknown) => void endings.push(work)

/** Switches offline mode on and opens its home. */
export function centerOffLine() {
  save(true)
  tellSwitched(true)
  // the offer may have been made on the way to this very screen
  if (currentScreen() !== 'offlineIndex') goto('offlineIndex')
}
function goOnline() {
  save(false)
  tellSwitched(false)
  for (const work of endings) void work()
}
/** If the mode stayed on after a login, positions would have no street address, and the chat would not start. */
export function goOnlineAtLogin() {
  if (isOffLine()) goOnline()
}
/** Switches offline mode off and opens the online home, unless the user wants to finish a form that lies below. */
export async function quitOffLine() {
  goOnline()
  // the signal may have gone in the middle of a form, which still lies below
  if (await staysInForm()) return
  clearCache()
  // the home asks for its menus again when they cannot be had now
  await getMenuData().catch(() => {})
  goto('index')
}

/**
 * Offers offline mode, and says whether the user has chosen it; nothing where there are no offline screens to go to. If
 * the signal comes back before the user has answered, the question closes: a late "进入" would lead away from a client
 * that works.
 */
export async function offerOffline(title: string, text: string, cancel = '取消') {
  if (!hasState('offlineIndex')) return undefined
  const signalBack = new AbortController()
  const stop = watch(
    () => context.internetStatus,
    online => online && signalBack.abort(),
  )
  const yes = await confirm(title, text, { ok: '进入', cancel, signal: signalBack.signal }).finally(stop)
  if (signalBack.signal.aborted) return undefined
  if (yes) centerOffLine()
  return yes
}
