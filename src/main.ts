import { createApp } from 'vue'
import App from './App.vue'
import { connectHistory, pressBack } from './core/backKey'
import './style.css'
import { keepFiles } from './plugins/keptFiles'
import { notLoaded, phone } from './plugins/phone'
import { stayAboveKeyboard } from './core/keyboard'
import { gotoNamed, screen } from './core/screens'
import { addScreens, setTableLoader } from './core/screenTable'
import { drawn, start } from './core/start'
import { dropStrayTaps } from './core/strayTaps'
import { unexpected } from './core/unexpected'
import LoginPage from './core/login.vue'

// the login comes with the client's first file; all other screens load when they are opened
const screens = { login: screen(() => ({ default: LoginPage }), {}, { root: true, open: true }) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
addScreens(screens)
const restore = () =>
  import('./core/lateWrites').then(({ restoreWrites }) => restoreWrites()).catch(failure => console.warn(failure))
/** Ends the wait for `restore`: a browser whose database does not open must not keep the client shut. */
const givingUp = () => new Promise(resolve => setTimeout(resolve, 3000))
let restoring: Promise<unknown> | undefined
function restored() {
  restoring ??= Promise.race([restore(), givingUp()])
  return restoring
}
setTableLoader(() => Promise.all([import('./modules'), restored()]))
phone.standIn = async (...call) => (await import('./standins').catch(notLoaded)).standIn(...call)

const app = createApp(App)
app.config.errorHandler = unexpected
addEventListener('unhandledrejection', event => {
  event.preventDefault()
  unexpected(event.reason)
})
// started before the page is drawn: where nobody is logged in, the login is the first thing to be seen
void start(restored).finally(keepFiles)
app.mount('#app')
void drawn().then(() => {
  void restored()
  connectHistory()
  stayAboveKeyboard()
  dropStrayTaps()
  void phone.onBackButton(() => pressBack() || phone.exitApp())
})

// the native side and the browser tests open screens by name
Object.assign(window, { goto: gotoNamed })
