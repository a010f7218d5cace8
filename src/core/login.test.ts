import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Reply } from '../../demo/answers'
import {
  answer,
  asked,
  client,
  openScreen,
  origin,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../test/client'
import { account, context, type User } from './context'
import { faceRegistered } from './faceCheck'
import { feedback } from './feedback'
import { currentHeaders } from './http'
import { setInstallation } from './installation'
import { locals, saveSetting, setting, storedList } from './locals'
import { loginCtrl } from './login'
import { isOffLine } from './offlineMode'
import { isLogin } from './session'
import { onSession } from './start'

const login = 'POST /login'
beforeEach(() => setInstallation({ fileServerUrl: origin, vpnUrlArray: ['a', 'b', 'c'], vpnPassword: 'vpn' }))

async function open(city = '泉城供电公司') {
  const { ctrl } = openScreen(loginCtrl)
  await settled(ctrl.choose())
  await tapSheet(city)
  Object.assign(ctrl.form, { empName: ' liwei ', password: '123456' })
  return ctrl
}

test('chooses a deployment, logs in and prepares the session', async () => {
  const { ctrl } = openScreen(loginCtrl)
  await settled(ctrl.choose())
  expect(sheet()).toEqual(['泉城供电公司', '岱东省电力公司', '泉城供电公司(VPN)', '泉城供电公司(运检版)'])
  await tapSheet('泉城供电公司')
  expect(context.city).toBe('泉城供电公司')
  Object.assign(ctrl.form, { empName: 'liwei', password: '123456' })
  await settled(ctrl.login())
  expect(asked(login)).toEqual({ loginName: 'liwei', password: '123456', vpnAddress: '' })
  expect(shownScreen()?.name).toBe('index')
  expect(context.user).toMatchObject({ id: 'u-liwei', vpnAddress: '' })
  expect(currentHeaders()).toEqual({ userId: 'u-liwei', Authorization: locals.get('LOCAL_TOKEN_KEY') })
  expect({
    XUNSHI_MODEL_ALL: setting('XUNSHI_MODEL_ALL'),
    kvd_cloud_overhaul_url: setting('kvd_cloud_overhaul_url'),
  }).toEqual({ XUNSHI_MODEL_ALL: '4', kvd_cloud_overhaul_url: 'http://demo.test' })
  expect(setting('user_roleList')).toEqual(client.world.people[0].roles)
  expect(JSON.stringify({ ...localStorage })).not.toContain('123456')
  expect(feedback.overlays).toEqual([])
  // the choice is there the next time
  context.city = ''
  openScreen(loginCtrl)
  expect(context.city).toBe('泉城供电公司')
})

test.each([
  ['no deployment', { empName: 'liwei', password: '1' }, '', '请先选择地市!'],
  ['the empty choice of the list', { empName: 'liwei', password: '1' }, '选择地市', '请先选择地市!'],
  ['no name', { empName: '  ', password: '1' }, '泉城供电公司', '手机号码或密码不能为空!'],
  ['no password', { empName: 'liwei', password: '' }, '泉城供电公司', '手机号码或密码不能为空!'],
])('with %s nothing is sent and the form stays', async (_case, form, city, text) => {
  const { ctrl } = openScreen(loginCtrl)
  context.city = city
  Object.assign(ctrl.form, form)
  await settled(ctrl.login())
  expect(question()?.text).toBe(text)
  expect({ form: ctrl.form, request: asked(login) }).toEqual({ form, request: undefined })
})

test.each([
  ['refused', () => ({ status: '9', flag: '手机号码或密码错误!' }), '手机号码或密码错误!'],
  ['refused by its HTTP status', () => new Reply(401), '手机号码或密码错误!'],
  ['answered with a record that lacks the user', () => ({ status: '1', t: {} }), '手机号码或密码错误!'],
  ['accepted for an account that is closed', () => accepted({ status: '1' }), '该账户被注销，请联系管理员!'],
  ['accepted with half a user', () => accepted({ empCode: '' }), '用户信息不完整，请联系管理员!'],
])('a login that is %s says so and can be repeated', async (_case, reply, text) => {
  const ctrl = await open()
  answer(login, reply)
  await settled(ctrl.login())
  expect(question()?.text).toBe(text)
  expect({ loggedIn: isLogin(), overlays: feedback.overlays.length, password: ctrl.form.password }).toEqual({
    loggedIn: false,
    overlays: 0,
    password: '123456',
  })
  await tapQuestion('确定')
  answer(login, () => accepted())
  await ctrl.login()
  expect({ loggedIn: isLogin(), screen: shownScreen()?.name }).toEqual({ loggedIn: true, screen: 'index' })
})
const accepted = (more: Partial<User> = {}) => {
  const person = client.world.people[0]
  client.world.sessions.set('token', person.id)
  return { status: '1', t: { user: { ...person, password: undefined, ...more }, token: 'token' } }
}

test('when the server falls silent after the login, the next try goes through', async () => {
  const ctrl = await open()
  answer('GET /getAppSetting', silence)
  await expect(ctrl.login()).rejects.toThrow()
  expect({ toasts: toasts(), overlays: feedback.overlays.length, screen: shownScreen() }).toEqual({
    toasts: ['网络超时，请稍后再试!'],
    overlays: 0,
    screen: undefined,
  })
  answer('GET /getAppSetting', () => ({ status: '0' }))
  await ctrl.login()
  expect({ screen: shownScreen()?.name, XUNSHI_MODEL_ALL: setting('XUNSHI_MODEL_ALL') }).toEqual({
    screen: 'index',
    XUNSHI_MODEL_ALL: '1',
  })
})

test('without a network only a hint is given', async () => {
  const ctrl = await open()
  client.network = 'none'
  await ctrl.login()
  expect({ toasts: toasts(), request: asked(login) }).toEqual({
    toasts: ['请检查一下网络是否连接!'],
    request: undefined,
  })
})

test('the VPN addresses are tried in order until one connects', async () => {
  const ctrl = await open('泉城供电公司(VPN)')
  client.native = []
  client.script['56'] = (_name: string, _password: string, _from: number, address: string) =>
    address === 'c' ? 'ok' : 'next'
  await ctrl.login()
  expect(client.native.filter(([, , args]) => args[0] === 56).map(([, , args]) => args)).toEqual([
    [56, 'liwei', 'vpn', 1, 'a', false],
    [56, 'liwei', 'vpn', 1, 'b', false],
    [56, 'liwei', 'vpn', 1, 'c', true],
  ])
  expect({ asked: asked(login)?.vpnAddress, user: context.user.vpnAddress, session: context.currentAddress }).toEqual({
    asked: 'c',
    user: 'c',
    session: 'c',
  })
})

test('a deployment behind a VPN gives its settings as soon as that connects', async () => {
  let isConnected = false
  const settings = { status: '1', t: { platform_image: 'http://img' } }
  answer('GET /sys/getInitSettings', () => (isConnected ? settings : silence()))
  context.serverStaticUrl = ''
  const ctrl = await open('泉城供电公司(VPN)')
  client.script['56'] = () => {
    isConnected = true
    return 'ok'
  }
  await settled(ctrl.login())
  expect({ serverStaticUrl: context.serverStaticUrl, toasts: toasts() }).toEqual({
    serverStaticUrl: 'http://img',
    toasts: [],
  })
})

test.each([
  ['has no address that connects', 'next', 3],
  ['fails', () => Promise.reject(new Error('refused')), 1],
])('a VPN that %s ends without a login', async (_case, reply, tries) => {
  const ctrl = await open('泉城供电公司(VPN)')
  client.native = []
  client.script['56'] = reply
  await ctrl.login()
  expect({ question: question()?.text, overlays: feedback.overlays.length, request: asked(login) }).toEqual({
    question: 'VPN连接失败，请稍后再试!',
    overlays: 0,
    request: undefined,
  })
  expect(client.native.filter(([, , args]) => args[0] === 56)).toHaveLength(tries)
})

test('a forgotten password leads on once a deployment is chosen', async () => {
  const { ctrl } = openScreen(loginCtrl)
  await ctrl.forgetPassword()
  expect({ question: question()?.text, screen: shownScreen() }).toEqual({
    question: '请先选择地市!',
    screen: undefined,
  })
  context.city = '泉城供电公司'
  await ctrl.forgetPassword()
  expect(shownScreen()?.name).toBe('modifyPassword')
})

test('the recent users are of one server, at most six, oldest first', async () => {
  const ctrl = await open()
  const known = (id: string, loginAppUrl = context.serverUrl) => ({ id, loginAppUrl })
  const ids = async (before: unknown) => {
    localStorage.setItem('userList', JSON.stringify(before))
    await ctrl.login()
    return storedList('userList').map(user => user.id)
  }
  const six = ['1', '2', '3', '4', '5', '6'].map(id => known(id))
  expect(await ids(six)).toEqual(['2', '3', '4', '5', '6', 'u-liwei'])
  expect(await ids([known('u-liwei'), known('2')])).toEqual(['u-liwei', '2'])
  expect(await ids([known('1'), known('2', 'http://other')])).toEqual(['u-liwei'])
  expect(await ids([null])).toEqual(['u-liwei'])
  expect(await ids('rubbish')).toEqual(['u-liwei'])
  // whoever takes up the phone finds no more of them than the next login needs
  const names = ['id', 'loginName', 'empName', 'vpnAddress', 'loginAppUrl']
  expect(Object.keys(storedList('userList')[0])).toEqual(names)
})

test('a list that could not be had is asked for again by the next tap', async () => {
  const { ctrl } = openScreen(loginCtrl)
  client.network = 'none'
  await ctrl.choose()
  expect(toasts()).toEqual(['地市列表获取失败，请检查网络后重试!'])
  client.network = 'wifi'
  await settled(ctrl.choose())
  expect(sheet()).toHaveLength(4)
})

test.each(['wangfang', 'liwei'])('a login after a session of %s that had no logout begins afresh', async before => {
  signIn(before)
  context.firstNode = 'theirs'
  locals.setObject('searchHistoryList', [{ id: '1', name: '', photo: '', url: '' }])
  saveSetting('app_index_page', 'indexForShengji')
  const begin = vi.fn()
  onTestFinished(onSession(begin))
  const ctrl = await open()
  saveSetting('app_index_user', account(`u-${before}`))
  begin.mockClear()
  await ctrl.login()
  expect({
    user: context.user.id,
    firstNode: context.firstNode,
    searchHistory: storedList('searchHistoryList'),
  }).toEqual({ user: 'u-liwei', firstNode: undefined, searchHistory: [] })
  expect(begin).toHaveBeenCalledOnce()
  // the next start asks for his own home, unless it was his
  expect(setting('app_index_page')).toBe(before === 'liwei' ? 'indexForShengji' : undefined)
})

test('who logs in again while offline mode is on is online again', async () => {
  signIn('liwei')
  locals.setObject('u-liwei_settings', { isOffLine: true })
  await (await open()).login()
  expect({ screen: shownScreen()?.name, offline: isOffLine() }).toEqual({ screen: 'index', offline: false })
})

test("without his roles the user gets in, is told, and has none of the last user's", async () => {
  signIn('wangfang')
  answer('GET /user/getRoleList', () => ({ status: '1' }))
  await (await open()).login()
  expect({ screen: shownScreen()?.name, user_roleList: setting('user_roleList') }).toEqual({
    screen: 'index',
    user_roleList: undefined,
  })
  expect(toasts()).toEqual(['未能获取您的角色，部分功能暂不可用'])
})

test.each([
  ['liwei', '1'],
  ['wangfang', '0'],
])('after %s has registered his face, the login of liwei is of type %s', async (who, type) => {
  signIn(who)
  faceRegistered()
  await (await open()).login()
  expect(locals.get('loginType')).toBe(type)
})
