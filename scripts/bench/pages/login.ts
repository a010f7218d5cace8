// The least page that the client's own libraries can make: a form, and nothing behind it.
import { Capacitor } from '@capacitor/core'
import { createApp, h } from 'vue'

const form = () => h('form', [h('input', { name: 'username' }), h('input', { name: 'password' }), h('button', '登录')])
createApp({ render: form }).mount('#app')
document.documentElement.dataset.platform = Capacitor.getPlatform()
