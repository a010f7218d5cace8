import { reactive, ref } from 'vue'
import { context } from './context'
import { showToastTop } from './feedback'
import { locals } from './locals'
import { later } from './screens'

type Actions = ReturnType<typeof import('./signingIn').signingIn>

export function loginCtrl() {
  const form = reactive({ empName: '', password: '' })
  const visible = ref(false)
  const chosen = locals.getObject('programInfo')
  context.city = Array.isArray(chosen.address) ? (chosen._title ?? '') : '' // useless without its servers

  /** They load while the user types his name. */
  let actions: Promise<Actions> | undefined
  const act = (name: keyof Actions) => async () => {
    actions ??= import('./signingIn').then(({ signingIn }) => signingIn(form))
    const loaded = await actions.catch(() => (actions = undefined))
    return loaded ? loaded[name]() : showToastTop('页面加载失败，请检查网络后重试')
  }
  // the login is drawn first
  later(100, act('fetchPrograms'))
  return { form, visible, choose: act('choose'), login: act('login'), forgetPassword: act('forgetPassword') }
}
