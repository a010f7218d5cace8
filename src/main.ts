import { createApp } from 'vue'
import App from './App.vue'
import './style.css'
import { phone } from './plugins/phone'
import { addScreens, connectHistory, goto, pressBack, screen, setTableLoader } from './core/screens'
import { start, unexpected } from './core/start'

addScreens({ login: screen(() => import('./core/login.vue'), {}, { root: true, open: true }) })
setTableLoader(() => import('./modules'))

const app = createApp(App)
app.config.errorHandler = unexpected
addEventListener('unhandledrejection', event => {
  event.preventDefault()
  unexpected(event.reason)
})
app.mount('#app')
connectHistory()
void phone.onBackButton(() => pressBack() || phone.exitApp())
void start()

// the native side and the browser tests open screens by name
Object.assign(window, { goto })
