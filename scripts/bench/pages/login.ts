// The least login that the client's own libraries can make: the same words and fields, and nothing behind them.
import { Capacitor } from '@capacitor/core'
import { createApp } from 'vue'
import BareLogin from './BareLogin.vue'

createApp(BareLogin).mount('#app')
document.documentElement.dataset.platform = Capacitor.getPlatform()
