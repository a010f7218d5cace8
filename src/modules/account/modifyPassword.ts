import { busy, once, showToastTop } from '@/core/feedback'
import { http, httpBare } from '@/core/http'
import { refusalOr, reportsFailure } from '@/core/refusals'
import { goto } from '@/core/screens'
import { guardUnsaved } from '@/kit/form'
import { onScopeDispose, reactive, ref } from 'vue'

/** For so many seconds a mailed code can be used. */
const codeHoldsFor = 30

/** Sets a forgotten password back: a code goes to the account's e-mail, and whoever can type it may reset. */
export function modifyPasswordCtrl() {
  const form = reactive({ manager_email: '', validateCode: '' })
  guardUnsaved(() => form)
  /** The code that was mailed, and the address it went to: the code counts for no other address. */
  let mailed: { email: string; code: string } | undefined
  /** Seconds until a new code can be asked for; nothing when the user need not wait. */
  const countdown = ref<string>()
  let clock: ReturnType<typeof setInterval> | undefined
  onScopeDispose(() => clearInterval(clock))

  /** The address that was asked for last, and how many accounts have it. */
  let checked: { email: string; accounts: Promise<number> } | undefined
  /** How many accounts have the typed address. */
  async function validatorMail() {
    const email = form.manager_email.trim()
    if (!email) return 0
    if (checked?.email !== email) {
      const ask = httpBare<number>({ method: 'post', url: '/sys/validatorMail', params: { email } }).then(Number)
      checked = { email, accounts: ask }
      ask.then(
        accounts => {
          if (!(accounts > 0)) showToastTop('邮箱不存在！')
        },
        () => {
          checked = undefined
        },
      )
    }
    return checked.accounts
  }

  const sendCode = once(async () => {
    const email = form.manager_email.trim()
    if (!email) return showToastTop('邮箱不可为空')
    if (countdown.value || !((await validatorMail()) > 0)) return
    const answer = (await http({ method: 'post', url: '/sys/sendValidateCode', params: { email } })) as {
      num?: number
      code?: string | number
    }
    if (!(Number(answer.num) > 0)) return showToastTop('邮箱不存在')
    mailed = { email, code: String(answer.code ?? '') }
    let left = codeHoldsFor
    countdown.value = `${left}s`
    clock = setInterval(() => {
      if (left > 0) {
        left--
        countdown.value = `${left}s`
        return
      }
      clearInterval(clock)
      countdown.value = undefined
      mailed = undefined
    }, 1000)
  })

  const reset = once(async () => {
    const [email, code] = [form.manager_email.trim(), form.validateCode.trim()]
    if (!code) return showToastTop('验证码为空')
    if (code !== mailed?.code) return showToastTop('验证码不正确')
    if (!email) return showToastTop('邮箱不可为空')
    if (email !== mailed.email) return showToastTop('验证码不正确')
    const params = { managerEmail: email }
    const answer = await busy('加载中...', () => http({ method: 'post', url: '/sys/midifyPassword', params }))
    // the code is still good for another try
    if (reportsFailure(answer)) return showToastTop(refusalOr(answer))
    // it may tell him his new password
    if (answer.flag) showToastTop(answer.flag)
    goto('login')
  })
  return { form, countdown, validatorMail, sendCode, reset }
}
