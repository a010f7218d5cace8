// The least login that the client's own libraries can make: the same words and fields, and nothing behind them.
import { Capacitor } from '@capacitor/core'
import { createApp, h } from 'vue'

const field = (label: string, name: string, placeholder: string) =>
  h('label', [h('span', label), h('input', { name, placeholder })])
const form = () =>
  h('form', [
    h('h1', '输电运维'),
    h('button', '地市 选择地市 切换'),
    field('手机号码', 'username', '请输入手机号码'),
    field('密码', 'password', '请输入密码'),
    h('button', '登录'),
    h('button', '忘记密码？'),
  ])
createApp({ render: form }).mount('#app')
document.documentElement.dataset.platform = Capacitor.getPlatform()
