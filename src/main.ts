import { createApp } from 'vue'
import App from './App.vue'
import './style.css'
import { alert } from './core/feedback'
import { locals } from './core/locals'
import LoginPage from './core/login.vue'
import { goto, screen } from './core/screens'
import { addScreens } from './core/screenTable'

// the login comes with the client's first file, which has nothing that is not drawn there; all other screens load when
// they are opened
const screens = { login: screen(() => ({ default: LoginPage }), {}, { root: true, open: true }) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
addScreens(screens)

type Rest = typeof import('./begin')
async function rest(): Promise<Rest> {
  try {
    return await import('./begin')
  } catch {
    await alert('系统提示', '页面加载失败，请检查网络后重试', '重试')
    return rest()
  }
}
let loading: Promise<Rest> | undefined
const loaded = () => (loading ??= rest())
const tell = (failure: unknown) => void loaded().then(({ unexpected }) => unexpected(failure))

const app = createApp(App)
app.config.errorHandler = tell
addEventListener('unhandledrejection', event => {
  event.preventDefault()
  tell(event.reason)
})
/** Resolves when the browser has drawn the screen as it is now. */
const drawn = () => new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)))
const isKnown = !!locals.getObject('user').id
if (!isKnown) goto('login')
app.mount('#app')
void (isKnown ? loaded() : drawn().then(loaded)).then(({ begin }) => begin())
