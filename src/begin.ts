import { keepFiles } from './plugins/keptFiles'
import { notLoaded, phone } from './plugins/phone'
import { connectHistory, pressBack } from './core/backKey'
import { stayAboveKeyboard } from './core/keyboard'
import { gotoNamed } from './core/screens'
import { setTableLoader } from './core/screenTable'
import { start } from './core/start'
import { dropStrayTaps } from './core/strayTaps'

export { unexpected } from './core/unexpected'

const restore = () =>
  import('./core/lateWrites').then(({ restoreWrites }) => restoreWrites()).catch(failure => console.warn(failure))
/** Ends the wait for `restore`: a browser whose database does not open must not keep the client shut. */
const givingUp = () => new Promise(resolve => setTimeout(resolve, 3000))
let restoring: Promise<unknown> | undefined
function restored() {
  restoring ??= Promise.race([restore(), givingUp()])
  return restoring
}

/**
 * Whatever text gets into a page, no script runs but the client's own; the globe's library makes some of its own. It stands
 * here, as in `index.html` it would hold up the login, which shows nothing that others have written.
 */
function letNoOtherScriptRun() {
  const content = "script-src 'self' 'unsafe-eval' blob:; base-uri 'none'"
  document.head.append(Object.assign(document.createElement('meta'), { httpEquiv: 'Content-Security-Policy', content }))
}

/** Begins all that runs beside the screens. Whoever is logged out sees the login already. */
export function begin() {
  letNoOtherScriptRun()
  setTableLoader(() => Promise.all([import('./modules'), restored()]))
  // the native side and the browser tests open screens by name
  Object.assign(window, { goto: gotoNamed })
  phone.standIn = async (...call) => (await import('./standins').catch(notLoaded)).standIn(...call)
  void start(restored).finally(keepFiles)
  void restored()
  connectHistory()
  stayAboveKeyboard()
  dropStrayTaps()
  void phone.onBackButton(() => pressBack() || phone.exitApp())
}
