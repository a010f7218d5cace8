import { phone } from '@/plugins/phone'
import { getSdkVersion } from '@/plugins/shell'
import { context, isProvincial, type User, keptAtLogout } from './context'
import { getNowDate } from './dates'
import { confirm, feedback, notice, once, toast } from './feedback'
import { endingAfter, http, ok } from './http'
import { installation } from './installation'
import { locals, saveSetting, setting } from './locals'
import { openPage } from './downloads'
import { outbox } from './outbox'
import { getRoleList } from './roles'
import { stack } from './screens'
import { login } from './session'
import { getAppSetting } from './settings'

declare module './locals' {
  interface Stored {
    offLinePzlist: UnitGroup[]
  }
  interface Settings {
    /** The version whose installer the user has declined. `flag` is always true, and nothing reads it. */
    local_app_version: { flag: boolean; version: string }
  }
}

declare module './context' {
  interface Context {
    appVersion?: string
    isUpdateing?: boolean
    /** The risk-review process. No screen reads it yet: it stays for those that will. */
    dangerRecordProcessId?: string
    /** The user's first node in the risk-review process, or empty. */
    firstNode?: string
    /** The day on which the user's record and roles were last asked for in this run. */
    userRenewedOn?: string
  }
}
keptAtLogout('appVersion', 'isUpdateing')

/** Number by number: 2.10.0 is newer than 2.9.0. */
export function isNewer(announced: string, installed: string) {
  const [a, b] = [announced, installed].map(version => version.split('.').map(part => Number.parseInt(part) || 0))
  for (let at = 0; at < Math.max(a.length, b.length); at++) {
    const difference = (a[at] ?? 0) - (b[at] ?? 0)
    if (difference) return difference > 0
  }
  return false
}

/** The version that the server announces, with what is new in it. */
export async function getServerAppversion() {
  const { t } = await http<{ value: string; remarks?: string }>({ method: 'get', url: '/getAppVersion', timeout: 5000 })
  return t?.value ? { value: String(t.value), remarks: t.remarks ?? '' } : undefined
}
/** The current hot update; nothing when its description cannot be fetched. */
export async function getHotAppversion(): Promise<{ release: string; isUpdateData?: unknown } | undefined> {
  try {
    const { fileServerUrl } = await installation()
    const answer = await fetch(`${fileServerUrl}/config/www/chcp.json?timestamp=${Date.now()}`, {
      headers: { 'Content-Type': 'application/json' },
      signal: endingAfter(15_000),
    })
    return answer.ok ? await answer.json() : undefined
  } catch {
    return
  }
}

/**
 * Offers the installer of a newer version. If there is no newer version, or the user has declined it, looks for a hot
 * update. A newer version that has no installer for this phone or deployment ends the check.
 */
export const checkUpdate = once(async () => {
  const installed = await phone.appVersion()
  context.appVersion = installed
  const server = await getServerAppversion()
  if (!server) return
  if (isNewer(server.value, installed)) await showUpdateConfirm(server.remarks, server.value)
  else await reGengxinAction()
})

/** The server's setting says whether the new installer is optional ("0") or a must. */
async function showUpdateConfirm(notes: string, version: string) {
  const obligation = (await getAppSetting('APP_QiangZhiGenXin'))?.value ?? ''
  const hasDeclined = setting('local_app_version')?.version === version
  // one that has become a must is offered again, also to those who declined it
  if (hasDeclined && ['', '0'].includes(obligation)) return reGengxinAction()
  if (!obligation) return
  if (obligation === '0') {
    // provinces offer no optional installer
    if (isProvincial()) return
    const install = await confirm('版本升级', `${notes}\n备注:`, {
      emphasis: "若使用无人机巡视功能，则需要点击'重新下载安装更新'，否则点击'免下载更新'就可以了",
      cancel: '免下载更新',
      ok: '重新下载安装更新',
    })
    // here the default installer serves every shell
    if (install) return banbenGengxinAction()
    saveSetting('local_app_version', { flag: true, version })
    return reGengxinAction()
  }
  const shell = await getSdkVersion()
  // there are installers for these two generations of the shell alone
  if (shell !== 'V4' && shell !== 'V5') return
  const install = await confirm(`${shell}版本升级`, notes, { cancel: '退出', ok: '升级' })
  if (!install) return phone.exitApp()
  return banbenGengxinAction(shell === 'V5' ? 5 : 4)
}
/** Opens the address of an installer in the phone's browser: with 5 that for the V5 shells, else the default one. */
export async function banbenGengxinAction(type?: string | number) {
  const address = await getAppSetting(String(type) === '5' ? 'APP_VERSION_V5' : 'APP_VERSION_TYPE')
  if (address?.value) await openPage(address.value, true)
}

/** Only the home is open, and nothing is being asked or sent: nothing is lost by a restart. */
export function atRest() {
  const { questions, sheets, overlays, popups } = feedback
  return (
    stack.length === 1 &&
    stack[0].name !== 'login' &&
    [questions, sheets, overlays, popups].every(list => !list.length) &&
    !outbox.entries.some(entry => entry.state === 'sending')
  )
}

/** Lets the platform fetch and install new pages and scripts, one update at a time. */
async function reGengxinAction() {
  if (context.isUpdateing || !(await getHotAppversion())) return
  // another update may have begun while the server was asked
  if (context.isUpdateing) return
  context.isUpdateing = true
  try {
    // the platform reports a failure also when there is nothing new
    const fetched = await phone.exec('HotCodePush', 'fetchUpdate', []).then(
      () => true,
      () => false,
    )
    if (!fetched) return
    // the restart would take with it what the user is typing, photographing or recording
    while (!atRest()) await new Promise(resolve => setTimeout(resolve, 1000))
    await phone.exec('HotCodePush', 'installUpdate', [])
    await notice('更新完成,重启中...', 1000)
  } catch (failure) {
    toast(`更新失败...${JSON.stringify(failure instanceof Error ? failure.message : failure)}`, 'top', 5000)
  } finally {
    context.isUpdateing = false
  }
}

/** Asks for the risk-review process, and for the user's first node in it: the review lists send that node along. */
export async function getProcessId() {
  const process = await http<string>({ method: 'get', url: '/user/getProcessId', timeout: 5000 })
  if (!ok(process, '1')) return
  context.dangerRecordProcessId = process.t
  const params = { id: context.user.id }
  const node = await http<string>({ method: 'get', url: '/user/getActivityImpls', params, timeout: 8000 })
  context.firstNode = (ok(node, '1') && node.t) || ''
}

// ---- the user's record, and the photo units of offline patrols --------------------------------------------------

/** Tells the server which versions are installed, and returns the user's record, with which it answers. */
export async function askUserRecord(hotRelease?: string, quiet = false) {
  const params = { id: context.user.id, appVersion: await phone.appVersion(), hotRelease }
  const answer = await http<User>({ method: 'get', url: '/sys/updateUser', params, quiet })
  return ok(answer, '0') && answer.t?.id ? answer.t : undefined
}
/** What the server's answer leaves out stays as it was: without his name the user would be logged out. */
export const takeOver = (record: User, loginType?: string) => login({ ...context.user, ...record }, loginType)
/** Takes over the user's record as the server has it now. Asks for it only when the hot update's release is known. */
export async function updateUserAppVersion() {
  const hot = await getHotAppversion()
  const user = hot && (await askUserRecord(hot.release))
  if (user) takeOver(user)
}
/**
 * Asks once a day for the user's record and roles: he may have come to another team since his login, and what he records
 * goes out under it.
 */
export const renewUser = once(async () => {
  const today = getNowDate()
  if (context.userRenewedOn === today) return
  const hot = await getHotAppversion()
  // he may have logged out by now
  if (!context.user.id) return
  const quiet = true
  const user = await askUserRecord(hot?.release, quiet)
  if (user) {
    const isLoggedOut = !takeOver(user)
    if (isLoggedOut) return
    const roles = await getRoleList(context.user.id, quiet)
    if (roles) saveSetting('user_roleList', roles)
  }
  // a refusal too holds for the day: this is called at each return to the app
  context.userRenewedOn = today
})
/** To be called when the user's towers have changed: renews his record and the photo units. */
export async function updateOffLineDate() {
  const user = updateUserAppVersion()
  const units = await http<UnitGroup[]>({ method: 'get', url: '/sys/getOffLinePzlist', timeout: 5000, quiet: true })
  if (ok(units, '0')) locals.setObject('offLinePzlist', units.t)
  await user
}
export interface UnitGroup {
  id: string
  childern: object[]
}
