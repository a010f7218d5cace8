import { offerHooks } from '@/plugins/push'
import { setTextScale } from '@/plugins/shell'
import { phone } from '@/plugins/phone'
import { watch } from 'vue'
import { account, context, keptAtLogout } from './context'
import { getNowDate, shownDay } from './dates'
import { loadProgram, settingsRenewed } from './deployments'
import { alert, feedback, showToastTop } from './feedback'
import { http, ok, useCredentials } from './http'
import { locals, saveSetting, setting } from './locals'
import { isOffLine, offerOffline, setOfflineSwitch, userSettings, worksOffline } from './offlineMode'
import { initTakePhotoSetting } from './photoSettings'
import type { SendOptions } from './outbox'
import { followUser, forgetOldFix, uploadDw } from './position'
import { goto, gotoNamed, reconnections, resumes, setGuard, stack } from './screens'
import { hasState, needLoginView, screensReady, stateOf } from './screenTable'
import { exitLogin, exitVpnLogin, initPush, isLogin, loadCloud, loadPatrolModel, loadRoles } from './session'
import { getAppSetting } from './settings'

declare module './locals' {
  interface Settings {
    /** State name of the user's home. */
    app_index_page: string
    /** Whose home that is. */
    app_index_user: string
    /** Text size in percent. */
    initialScale_local: number | string
  }
}

declare module './context' {
  interface Context {
    /** A question that a screen keeps open; closed when the network stays away. */
    confirmPopup?: { close(): void }
    /** True once the user has gone offline from the personal centre in this run. */
    alreadyClickOffline?: boolean
    /** Set by the feature that shows push messages: the first runs when one is tapped, the second when one arrives. */
    openNotification?: (data: unknown) => void
    receiveNotification?: (data: unknown) => void
  }
}
keptAtLogout('openNotification', 'receiveNotification')

/** What features run once a user is known, after a restart as after each login: the chat, the push messages. */
export const onSession = (work: () => unknown) =>
  watch(
    () => context.user.id,
    id => {
      // inside a promise, so that a failure is told by `unexpected` as any other
      if (id) void Promise.resolve().then(work)
    },
    // at once: the same user may log in again within one turn
    { immediate: true, flush: 'sync' },
  )

const comeBacks: (() => unknown)[] = []
/** What features run a second after a logged-in user has come back to the app, whichever screen is in front. */
export const onComeBack = (work: () => unknown) => void comeBacks.push(work)

/** Code that only a logged-in user needs: the login does not wait for it. Nothing where it cannot be fetched. */
const afterLogin = () => import('./afterLogin').catch(() => undefined)

const noSignalAfter = 15_000

/**
 * Starts the client: everything that listens is in place before the first screen opens, unless that is the login.
 * `restored` brings back what the browser had not written down when the client was ended.
 */
export async function start(restored?: () => Promise<unknown>) {
  let tellOpened = () => {}
  const firstOpened = new Promise<void>(resolve => (tellOpened = resolve))
  receiveNotifications(firstOpened)
  // the browser may have lost the last write, and that may have been a logout: a stored user counts only after
  // `restored`. Where no user is stored, main.ts has opened the login
  if (locals.getObject('user').id) await restored?.()
  const isKnown = isLogin()
  if (!isKnown) {
    if (!stack.length) goto('login')
    tellOpened()
  }
  // the position may be uploaded: after a failed upload the next one waits until the user comes back to the app
  context.canUploadDwjl = true
  setTimeout(() => void offerWhenSilent(), noSignalAfter)
  phone.onResume(resumed)
  // the phone tells of changes only, and not of a network that was gone before the start
  context.internetStatus = !phone.isCutOff()
  phone.onNetwork(online => (online ? networkBack() : networkGone()))
  addEventListener('storage', leaveWithOthers)
  setGuard(guardScreens)
  setOfflineSwitch(offlineSwitched)

  const token = locals.get('LOCAL_TOKEN_KEY')
  if (token) useCredentials(token)
  void loadProgram('production')
  onSession(() => {
    followUser()
    if (!phone.isCutOff()) void loadReviewProcess()
    void sendLeftovers()
  })
  if (!isKnown) return
  void initTakePhotoSetting().catch(() => {})
  void initPush().catch(() => {})
  if (!phone.isCutOff()) completeLogin()
  const scale = setting('initialScale_local')
  if (scale) void setTextScale(scale).catch(() => {})
  await openFirstScreen().finally(tellOpened)
  // the requests of the first screen go ahead of this one
  setTimeout(() => void renewUser(), 5000)
}
/**
 * Another open page of the client has changed the login. This one would go on with the screens and the token of the former
 * user, in the name of the next.
 */
function leaveWithOthers({ key }: StorageEvent) {
  const { id } = context.user
  // a login empties the record before it writes its own: the same user may have logged in there once more
  if (key === 'user' && id) setTimeout(() => locals.getObject('user').id !== id && location.reload(), 100)
}
/** A tapped notification may have started the client: what it opens lies above the first screen, not below. */
function receiveNotifications(firstOpened: Promise<void>) {
  async function ready() {
    await firstOpened
    await screensReady()
  }
  offerHooks({
    async openNotificationInAndroidCallback(data) {
      await ready()
      await context.openNotification?.(data)
    },
    async receiveNotificationInAndroidCallback(data) {
      await ready()
      await context.receiveNotification?.(data)
    },
  })
}
async function openFirstScreen(): Promise<void> {
  try {
    await screensReady()
  } catch {
    // nothing is on the screen yet that could be tapped again
    await alert('系统提示', '页面加载失败，请检查网络后重试', '重试')
    return openFirstScreen()
  }
  if (isOffLine() && hasState('offlineIndex')) return goto('offlineIndex')
  await gotoIndex()
}
/**
 * Sends the files that could not go up before. In offline mode they wait, unless the user has gone back to the online
 * screens: if he does so without signal, the mode stays on.
 */
async function sendLeftovers(how?: SendOptions) {
  const isAmongOnlineScreens = stack.length > 0 && !stack.at(-1)!.state.offline
  if (isOffLine() && !isAmongOnlineScreens) return
  const code = await afterLogin()
  await code?.sendWaiting(undefined, how)
}
async function loadReviewProcess() {
  const code = await afterLogin()
  await code?.getProcessId()
}
async function renewUser() {
  if (phone.isCutOff()) return
  const code = await afterLogin()
  await code?.renewUser()
}
function offlineSwitched(on: boolean) {
  if (on) {
    // offline mode has a copy of the server's photo settings; a start without a network had to use the built-in ones
    void initTakePhotoSetting()
    return
  }
  catchUp()
  void sendLeftovers()
}
/** Opens the user's home: the one of the last time, the province's, or the one the server names. */
export async function gotoIndex() {
  await screensReady()
  const stored = setting('app_index_page')
  if (stored && hasState(stored)) return gotoNamed(stored)
  const leadsProvince = [true, 1].includes(setting('pleader_person') ?? false)
  let home = 'indexForShengji'
  if (!leadsProvince) {
    const answer = await getAppSetting('app_index_page').catch(() => 'none' as const)
    // the server could not be asked: the usual home serves, and the next start asks again
    if (answer === 'none') return goto('index')
    home = answer?.value || 'index'
  }
  saveSetting('app_index_page', home)
  saveSetting('app_index_user', account())
  gotoNamed(hasState(home) ? home : 'index')
}

/** Offers offline mode where no server has answered since the start. */
async function offerWhenSilent() {
  const isSilent = context.serverFlag // also false when the user has come back to the app
  if (!context.user.id || !isSilent) return
  const hasLeftOfflineMode = userSettings().isOffLine === false
  // whoever has never used it is not asked
  if (!hasLeftOfflineMode) return
  // this question would cover the open one, with "退出" where the user is about to tap "no": he would be logged out
  if (feedback.questions.length) return
  const text = `貌似没有信号了，是否进入离线模式(注意当前登录人是${context.user.empName})？`
  const goesOffline = await offerOffline('系统提示', text, '退出')
  if (goesOffline === false) exitVpnLogin()
}

function resumed(away?: number) {
  forgetOldFix()
  context.canUploadDwjl = true
  shownDay.value = getNowDate()
  resumes.tell(away)
  if (!isLogin()) return
  setTimeout(() => {
    void uploadDw('主动定位')
    context.serverFlag = false
    for (const work of comeBacks) void work()
    void checkDevice()
  }, 1000)
  // no native screen (navigation, video) lies in front any more
  context.isDaohang = false
  if (phone.isCutOff()) return
  catchUp()
  // on a weak signal the phone never tells that the network is back. A file that was refused would be sent in vain each
  // time
  void sendLeftovers({ only: entry => !entry.refused })
  void afterLogin().then(code => {
    void code?.checkUpdate()
    // the phone's camera puts the client away too: the check of the face would open over the form of each photo
    const isAtHome = stack.at(-1)?.state.root
    const isBeingChecked = context.faceCheckStatus === '1'
    if (isAtHome && !isBeingChecked) code?.faceCheck()
  })
}

/** Logs out a user whose phone has been bound to somebody else in the meantime. */
async function checkDevice() {
  const params = { id: context.user.id, imei: await phone.deviceId() }
  // this runs after each photo too: without signal each would bring a message
  const answer = await http({ method: 'get', url: '/sys/checkImei', params, quiet: worksOffline() })
  const isBoundToOther = ok(answer, '1')
  if (!isBoundToOther) return
  void exitLogin()
  await alert('用户绑定', answer.flag || '该手机已绑定其他用户，请联系管理员!')
}

function networkBack() {
  showToastTop('网络连接已经恢复!')
  context.internetStatus = true
  if (!isLogin()) return
  catchUp()
  void sendLeftovers()
  reconnections.tell()
}
/** Asks for what a start or a login without signal, or on a weak one, has gone without. */
function catchUp() {
  if (!settingsRenewed()) void loadProgram('production')
  completeLogin()
  // the review lists ask for what waits at the user's node
  if (context.firstNode === undefined) void loadReviewProcess()
  if (!context.isPushBound) void initPush().catch(() => {})
  void renewUser()
}
/** What the login asks for, and keeps on the phone. */
function completeLogin() {
  if (!setting('user_roleList')) void loadRoles()
  if (!setting('kvd_cloud_overhaul_url')) void loadCloud()
  if (!setting('XUNSHI_MODEL_ALL')) void loadPatrolModel().catch(() => {})
}
function networkGone() {
  if (isLogin() && !isOffLine()) {
    setTimeout(() => {
      if (phone.isCutOff()) context.confirmPopup?.close()
    }, 10_000)
  }
  showToastTop('网络连接已经断开!')
  context.internetStatus = false
}

/** Before every change of screen: keeps strangers out, and offers offline mode where the network is gone or poor. */
function guardScreens(target: string) {
  if (needLoginView().includes(target) && !isLogin()) {
    goto('login')
    return false
  }
  const network = phone.networkType()
  if (isOffLine()) return true
  if (network === '2g' && isLogin()) void offerOffline('离线模式', '网络状态差，请进入离线模式')
  // neither who works offline nor who goes there needs the question
  const isForOffline = stack.at(-1)?.state.offline || stateOf(target)?.offline
  if (network === 'none' && !isForOffline && !context.alreadyClickOffline) {
    showToastTop('请检查一下网络连接!')
    if (isLogin()) void offerOffline('离线模式', '网络已经断开，是否进入离线模式')
  }
  return true
}

/** Sets the phone's text size in percent. */
export async function setInitialScale(percent: number | string) {
  if ((await setTextScale(percent)) === 'ok') showToastTop('设置成功!')
}
