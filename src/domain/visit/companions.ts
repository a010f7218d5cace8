import { account, context, type User } from '@/core/context'
import { loading, showToastTop } from '@/core/feedback'
import { httpBare, type silently } from '@/core/http'
import { refusalText, refusedInWords } from '@/core/refusals'
import { asList, saveSetting, setting } from '@/core/locals'
import { getAppSetting } from '@/core/settings'
import { pickMany } from '@/kit/pick/pickRows'

declare module '@/core/locals' {
  interface Settings {
    setting_peitongren: string | number
    users_banzu: Colleague[]
    /** Who came along the last time. */
    peitongrenyuanHis: { id: string }[]
    /** With whom they came, as an `account()`. */
    peitongrenyuanHis_of: string
  }
}

type Colleague = Pick<User, 'id' | 'empName'>

/** Asks who came along, where the server wants to know; nothing when the user has left the question. */
export async function askCompanions() {
  const refusal = await loading(() => findTeam())
  if (refusal) showToastTop(refusal)
  return chooseCompanions()
}
/**
 * Keeps the setting and the team for `chooseCompanions`. `begin` begins each request, as `silently` does. Returns why the
 * server does not list the team.
 */
export async function findTeam(begin: typeof silently = ask => ask()) {
  const asked = (await begin(() => getAppSetting('qiantui_show_ptr')))?.value ?? 0
  saveSetting('setting_peitongren', asked)
  if (String(asked) !== '1') return
  const params = { id: context.user.office?.id }
  const url = '/task/getUserListByDeptId'
  const answer = await begin(() => httpBare<{ userList?: Colleague[] }>({ method: 'get', url, params }))
  // the team known so far stays, and is offered: the visit has to end all the same
  if (refusedInWords(answer)) return refusalText(answer)
  const team = asList(answer.userList).filter(user => user.id !== context.user.id)
  saveSetting('users_banzu', team)
}

/** Who came along with this user the last time; nobody, where a colleague has answered on this phone since. */
function lastCompanions() {
  const isOwn = setting('peitongrenyuanHis_of') === account()
  return isOwn ? asList(setting('peitongrenyuanHis')) : []
}
/** What ends the visit, with those who came along the last time already ticked: who is alone today has to see them. */
function signOutText(came: readonly Colleague[]) {
  const [first, second] = came.map(({ empName }) => empName)
  if (!first) return '无人陪同，签退'
  const names = second ? `${first}、${second}` : first
  return `${names}${came.length > 2 ? `等${came.length}人` : ''}陪同，签退`
}
/** Asks who came along. It needs no signal: the setting and the team are those that the server sent last. */
export async function chooseCompanions() {
  if (String(setting('setting_peitongren')) !== '1') return { companionIds: '', companionNames: '' }
  const rows = asList(setting('users_banzu'))
  const last = new Set(lastCompanions().map(({ id }) => id))
  const chosen = rows.filter(user => last.has(user.id))
  const picked = await pickMany({
    title: '选择陪同人员',
    rows,
    label: user => user.empName,
    chosen,
    mayBeNone: true,
    confirmText: signOutText,
  })
  if (!picked) {
    // who is alone may close the list, and walk on. The end of his session closes it too: the login tells nobody of it
    if (context.user.id) showToastTop(chosen.length ? '尚未签退，没有陪同人员请先取消勾选' : '尚未签退')
    return
  }
  const came = rows.filter(user => picked.includes(user))
  saveSetting(
    'peitongrenyuanHis',
    came.map(({ id }) => ({ id })),
  )
  saveSetting('peitongrenyuanHis_of', account())
  return {
    companionIds: came.map(({ id }) => `${id},`).join(''),
    companionNames: came.map(({ empName }) => empName).join('、'),
  }
}
