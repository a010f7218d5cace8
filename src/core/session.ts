import { files } from '@/plugins/files'
import { face } from '@/plugins/face'
import { push } from '@/plugins/push'
import { saveUserInfo } from '@/plugins/shell'
import { disconnectVpn } from '@/plugins/vpn'
import { phone } from '@/plugins/phone'
import { context, forgetUser, isProvincial, type User } from './context'
import { removeNetWorkType } from './deployments'
import { alert, showToastTop } from './feedback'
import { deleteFileByPath, isAndroid, type Role } from './helpers'
import {
  type Answer,
  destroyUserCredentials,
  http,
  ok,
  request,
  type RequestFailed,
  setUserHeader,
  useCredentials,
} from './http'
import { locals, saveSetting, setting, type Settings, type StoredKey, storedList } from './locals'
import { checkOfflineDbTable } from './offlineData'
import { initTakePhotoSetting } from './photoSettings'
import { goto } from './screens'
import { getAppSetting } from './settings'

declare module './locals' {
  interface Stored {
    user: User
    /** The recent users of the deployment, oldest first. */
    userList: User[]
  }
  interface Settings {
    user_roleList: Role[]
    // what the server decides for the user; it sends codes as numbers or as text
    /** "1" in the O&M edition. */
    setting_YJDangerFlag: string | number
    /** How many risks a patrol screen shows per tower. */
    setting_dangershownum: string | number
    leader_group: boolean | number
    /** Set for a leader of the province. */
    pleader_person: boolean | number
    danger_type_show: string | number
    danger_tier: string | number
    danger_grade: string | number
    danger_ZJ: string | number
    /** The patrol model of the deployment. */
    XUNSHI_MODEL_ALL: string
  }
  interface StoredTexts {
    /** "1" after a login with the face. */
    loginType: string
  }
}

declare module './context' {
  interface Context {
    /** "1" while a renewed face check has been started in this run. */
    faceCheckStatus?: string
    /** The drone's flight parameters. */
    machine?: unknown
    /** True once the chat connection has been started for this login. */
    IMConnectionFlag?: boolean
  }
}

let restored = ''
/** Restores the remembered user; true when somebody is logged in. A few reads of local storage, no request. */
export function isLogin(): boolean {
  const user = locals.getObject('user')
  setUserHeader(user.id ?? '')
  const shown = setting('setting_dangershownum') ?? ''
  context.setting_dangernum = shown === '' ? 2 : Number(shown)
  if (!user.empName || !user.empCode || !user.id) return false
  // asked before every change of screen: only a record that has changed is handed to the screens anew
  const text = JSON.stringify(user)
  if (text !== restored || context.user.id !== user.id) context.user = user as User
  restored = text
  context.currentAddress = user.vpnAddress ?? ''
  context.pushId = user.loginName ?? ''
  return true
}

/** What the server sends when it has accepted a name and a password, or a face. */
export interface LoginAnswer {
  user: User
  token: string
  roleList?: Role[]
  /** Settings of the user that the server decides, each kept as {value} under its own key. */
  settings?: Partial<Pick<Settings, (typeof loginSettings)[number]>>
}
const loginSettings = [
  'setting_YJDangerFlag',
  'setting_dangershownum',
  'leader_group',
  'pleader_person',
  'danger_type_show',
  'danger_tier',
  'danger_grade',
  'danger_ZJ',
] as const

/**
 * The login request. The credentials go to the server's HTTPS address where the deployment has one.
 * The answer's status is "1"; otherwise its `flag` says why not.
 */
export function askLogin(name: string, password: string) {
  const base = context.serverUrlAuth || context.serverUrl
  const params = { loginName: name, password, vpnAddress: context.currentAddress }
  return request<Answer<LoginAnswer>>(`${base}/login`, { method: 'post', params, timeout: 15000 })
}

/** Takes over an accepted login: token, roles and settings, then the user, then the session's own preparations. */
export async function acceptLogin(accepted: LoginAnswer, loginType: string, tail: 'password' | 'face') {
  useCredentials(accepted.token)
  locals.set('LOCAL_TOKEN_KEY', accepted.token)
  saveSetting('user_roleList', accepted.roleList ?? [])
  for (const key of loginSettings) saveSetting(key, accepted.settings?.[key])
  if (!login(accepted.user, loginType)) return
  // the record of the server may lack what a session needs
  if (!isLogin()) return void alert('用户登录', '用户信息不完整，请联系管理员!')
  void saveUserInfo('userinfo', JSON.stringify(accepted.user)).catch(() => {})
  await loginTail(tail)
}

/** Stores the session's user. Without a login type it only refreshes the record and keeps the time of the login. */
export function login(user: User, loginType?: string): boolean {
  if (String(user.status ?? 0) !== '0') {
    void alert('用户登录', '该账户被注销，请联系管理员!')
    void exitLogin()
    return false
  }
  if (loginType !== undefined) locals.set('loginType', loginType)
  const loginTime = loginType !== undefined ? Date.now() : getUserLoginTime()
  const stored = { ...user, loginTime, vpnAddress: context.currentAddress }
  locals.setObject('user', stored)
  setUserHeader(user.id)
  context.user = stored
  void initPush().catch(() => {})
  rememberUser(stored)
  return true
}
/** The time of the last typed login. */
export const getUserLoginTime = () => locals.getObject('user').loginTime ?? context.user.loginTime

/** Keeps at most six users of the same server for the next login, oldest first. */
function rememberUser(user: User) {
  const entry = { ...user, loginAppUrl: context.serverUrl }
  const list = storedList('userList')
  if (!list.length || list.some(other => other?.loginAppUrl !== context.serverUrl)) {
    return locals.setObject('userList', [entry])
  }
  if (list.some(other => other.id === user.id)) return
  locals.setObject('userList', [...list.slice(-5), entry])
}

/** Prepares the session after a login and opens the home; only the patrol model is waited for. */
async function loginTail(road: 'password' | 'face') {
  void initTakePhotoSetting().catch(() => {})
  void checkOfflineDbTable().catch(() => {})
  const model = await getAppSetting('XUNSHI_MODEL_ALL')
  saveSetting('XUNSHI_MODEL_ALL', model?.value || '1')
  if (road === 'password' && !isProvincial()) {
    getAppSetting('kvd_cloud_overhaul_url').then(
      cloud => cloud?.value && saveSetting('kvd_cloud_overhaul_url', cloud.value),
      () => {},
    )
  }
  goto('index')
}

/** Binds the push channel to the user; only the Android shell has one. */
export async function initPush() {
  if (!isAndroid() || !isLogin() || phone.networkType() === 'none') return
  const server = await getAppSetting('mpush_server_bind')
  if (!server?.value) return
  context.noticeServerUrl = server.value
  await push.bind(context.pushId, server.value)
}

// ---- the face check -------------------------------------------------------------------------------------------

const day = 24 * 60 * 60 * 1000
/** A login with a face holds for a day; then the face is asked for again. */
export function faceCheck() {
  const since = getUserLoginTime()
  if (locals.get('loginType') !== '1' || !context.user.loginTime || !since || Date.now() - since < day) return
  context.city = context.user.companyName ?? ''
  showToastTop('人脸识别信息已过期,需要重新校验!')
  context.faceCheckStatus = '1'
  setTimeout(() => void faceRecognition('check'), 2000)
}

/**
 * Checks the user's face: the server names the person's group, the phone compares the face in front of it with that
 * group, and the server answers like a login. A check that fails can be repeated at the next return to the app.
 */
export async function faceRecognition(type: string) {
  try {
    const params = { userId: context.user.id, type }
    const known = await http<{ groupId: string }>({ method: 'get', url: '/user/getFaceGroup', params })
    if (!ok(known, '1')) return await alert('人脸识别', known.flag || '未登记人脸，请先登记!')
    const seen = await face.recognise(`QAV_${context.user.loginName}`, known.t.groupId)
    if (seen.status !== 'ok') return await alert('人脸识别', '人脸识别未通过，请重试!')
    const answer = await http<LoginAnswer>({ method: 'post', url: '/user/faceLogin', params })
    if (!ok(answer, '1')) return await alert('人脸识别', answer.flag || '人脸识别未通过，请重试!')
    await acceptLogin(answer.t, '1', 'face')
  } finally {
    context.faceCheckStatus = ''
  }
}

// ---- the end of a session -------------------------------------------------------------------------------------

/** Listed here, as the code of the features that they belong to may not be loaded when the session ends. */
const emptiedKeys = [
  'richang_major',
  'user_roleList',
  'menuList',
  'menuListForCommon',
  'xunshi_index_type',
  'setting_peitongren',
  'app_index_topmenu_url',
  'setting_YJDangerFlag',
  'setting_dangershownum',
  'searchHistoryList',
  'queryAllTower',
  'jxpzFlag_setting',
  'qiandao_qiantui_setting',
]
/** Clears the session's keys, headers and members; deployment, recent users and everything recorded stay. */
export function forgetSession() {
  locals.empty('user')
  locals.set('loginType', '')
  setUserHeader('')
  for (const key of emptiedKeys) locals.empty(key as StoredKey)
  removeNetWorkType()
  forgetUser()
  destroyUserCredentials()
}

/** Ends the session on the phone and returns to the login. */
export function exitVpnLogin() {
  forgetSession()
  for (const file of ['userinfo', 'serverinfo'] as const) {
    void files.find(file).then(address => (address ? deleteFileByPath(address) : undefined))
  }
  goto('login')
}
/** Logs out: first on the server; when it does not confirm, the session stays as it was. */
export async function exitLogin() {
  const params = { loginName: context.user.loginName }
  const answer = await http({ method: 'post', url: '/logout', params }).catch((failure: RequestFailed) => {
    // a server that no longer knows the session has nothing to end
    if (failure.status === 401 || failure.status === 403) return { status: '1' }
    throw failure
  })
  if (!ok(answer, '1')) return
  exitVpnLogin()
  DisConnectVPN()
}
export const DisConnectVPN = () => void disconnectVpn().catch(() => {})
