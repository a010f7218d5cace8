import { context, isProvincial } from '@/core/context'
import { alert, busy, once } from '@/core/feedback'
import { http, ok, RequestFailed } from '@/core/http'
import { exitVpnLogin } from '@/core/session'
import { guardUnsaved } from '@/kit/form'
import { reactive } from 'vue'

const title = '修改密码'
/** A new password needs characters of three of these four. */
const characterClasses = [/[a-z]/, /[0-9]/, /[A-Z]/, /[^a-zA-Z0-9]/]

/** Why a new password will not do; nothing when it will. */
export function faultOf(newpassword: string, newpassword2: string): string | undefined {
  if (newpassword !== newpassword2) return '两次密码不一致'
  if (newpassword.length < 8) return '密码至少大于等于8位'
  const used = characterClasses.filter(characters => characters.test(newpassword))
  if (used.length < 3) return '密码由大写字母、小写字母和数字组成，长度不低于8位'
}

export function modifyCtrl() {
  const form = reactive({ password: '', newpassword: '', newpassword2: '' })
  guardUnsaved(() => form)

  /** An earlier try got no answer: the server may have changed the password already. */
  let inDoubt = false
  const save = once(async () => {
    const { password, newpassword, newpassword2 } = form
    if (!password) return alert(title, '请输入密码')
    if (!newpassword) return alert(title, '请输入新密码')
    const fault = faultOf(newpassword, newpassword2)
    if (fault) {
      form.newpassword = form.newpassword2 = ''
      return alert(title, fault)
    }
    const answer = await busy('加载中...', () =>
      http({
        method: 'post',
        url: '/modifyPassword',
        ...(isProvincial()
          ? { params: { oldPassword: password, newPassword: newpassword }, timeout: 5000 }
          : { params: { id: context.user.id, password, newpassword } }),
      }).catch(failure => {
        inDoubt ||= !(failure instanceof RequestFailed && failure.unsent)
        throw failure
      }),
    )
    const changed = ok(answer, '0')
    if (!changed) Object.assign(form, { password: '', newpassword: '', newpassword2: '' })
    const text = answer.flag || (changed ? '密码修改成功' : '密码修改失败')
    const mayBeChanged = !changed && inDoubt
    await alert(title, mayBeChanged ? `${text}。上次修改没有收到答复，新密码可能已经生效。` : text)
    if (!changed) return
    // ends the session too: the login can lead to another deployment, which must not get this session's token
    exitVpnLogin()
  })
  return { form, save }
}
