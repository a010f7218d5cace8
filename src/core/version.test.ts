import { beforeEach, expect, test, vi } from 'vitest'
import { answer, asked, client, question, settled, signIn, silence, tapQuestion, toasts } from '../../test/client'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { context, type User } from './context'
import { locals } from './locals'
import { downApkUrl, getOffLinePzlist } from './offered'
import { goto } from './screens'
import { login } from './session'
import {
  banbenGengxinAction,
  checkUpdate,
  getProcessId,
  isNewer,
  updateOffLineDate,
  updateUserAppVersion,
} from './version'

beforeEach(() => {
  vi.useFakeTimers()
  goto('index')
})
/** Looks for a new version until it is done or asks something. */
async function check() {
  await settled(checkUpdate())
  if (!question()) await vi.advanceTimersByTimeAsync(1000)
}
const hotUpdates = () => client.native.filter(([service]) => service === 'HotCodePush').map(([, action]) => action)

test.each([
  ['2.10.0', '2.9.0', true],
  ['2.9.0', '2.10.0', false],
  ['2.1.1', '2.1.0', true],
  ['3', '2.9.9', true],
  ['2.1', '2.1.0', false],
  ['soon', '2.1.0', false],
])('%s is newer than %s: %s', (announced, installed, newer) => {
  expect(isNewer(announced, installed)).toBe(newer)
})

/** The server announces a version; the installed one is 2.10.0. */
function announce(value: unknown, forced?: string) {
  signIn()
  answer('GET /getAppVersion', () => ({ t: { value, remarks: '新增功能' } }))
  answer('GET /getAppSetting', ({ code }) => ({
    t: { value: code === 'APP_QiangZhiGenXin' ? forced : `http://${code}` },
  }))
}

test.each(['2.10.0', '2.9.0', 2.1])(
  'the installed version is as new as %s: only the pages are renewed',
  async value => {
    announce(value, '1')
    await check()
    expect({ question: question(), updates: hotUpdates() }).toEqual({
      question: undefined,
      updates: ['fetchUpdate', 'installUpdate'],
    })
  },
)

test('an optional installer is offered once for each version', async () => {
  announce('2.11.0', '0')
  await check()
  // a second return to the app while the question stands
  await check()
  expect(question()).toMatchObject({ title: '版本升级', cancel: '免下载更新', ok: '重新下载安装更新' })
  expect(await tapQuestion('免下载更新')).toContain('新增功能')
  await vi.advanceTimersByTimeAsync(1000)
  expect({ question: question(), updates: hotUpdates().length }).toEqual({ question: undefined, updates: 2 })
  await check()
  expect({ question: question(), updates: hotUpdates().length }).toEqual({ question: undefined, updates: 4 })
  announce('2.12.0', '0')
  await check()
  await tapQuestion('重新下载安装更新')
  expect(phone.browse).toHaveBeenCalledWith('http://APP_VERSION_TYPE', true)
})

test('a version that was declined while it was optional is offered again once it is a must', async () => {
  announce('2.11.0', '0')
  await check()
  await tapQuestion('免下载更新')
  await vi.advanceTimersByTimeAsync(1000)
  announce('2.11.0', '1')
  client.script.getSdkVersion = 'V5'
  await check()
  expect(question()?.title).toBe('V5版本升级')
  await tapQuestion('升级')
})

test('a provincial deployment has no optional installer', async () => {
  announce('2.11.0', '0')
  context.provincial = '1'
  await check()
  expect({ question: question(), updates: hotUpdates() }).toEqual({ question: undefined, updates: [] })
})

test.each([
  ['V4', '升级', 'http://APP_VERSION_TYPE'],
  ['V5', '升级', 'http://APP_VERSION_V5'],
  ['V5', '退出', undefined],
])('a forced installer on a %s shell, answered with %s', async (shell, button, address) => {
  announce('2.11.0', '1')
  client.script.getSdkVersion = shell
  await check()
  expect(question()?.title).toBe(`${shell}版本升级`)
  await tapQuestion(button)
  if (address) expect(phone.browse).toHaveBeenCalledWith(address, true)
  else expect(phone.exitApp).toHaveBeenCalled()
})

test.each([
  ['the version is not known', () => answer('GET /getAppVersion', () => ({ status: '0' }))],
  ['the server is silent', () => answer('GET /getAppVersion', silence)],
  ['nobody says whether the installer is a must', () => announce('2.11.0')],
  ['the shell is of another kind', () => announce('2.11.0', '1')],
])('when %s, nothing happens', async (_case, prepare) => {
  signIn()
  prepare()
  await check()
  expect({ question: question(), updates: hotUpdates() }).toEqual({ question: undefined, updates: [] })
})

test.each(['modify', 'qianDao'])('a hot update waits until the user is back from %s', async state => {
  announce('2.10.0')
  goto(state as 'modify')
  await check()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(hotUpdates()).toEqual(['fetchUpdate'])
  goto('index')
  await vi.advanceTimersByTimeAsync(1000)
  expect(hotUpdates()).toEqual(['fetchUpdate', 'installUpdate'])
  await vi.advanceTimersByTimeAsync(1000)
})

test('a hot update that cannot be installed says so and may be tried again', async () => {
  announce('2.10.0')
  client.script['HotCodePush installUpdate'] = () => Promise.reject(new Error('disk'))
  await check()
  expect({ toasts: toasts(), isUpdateing: context.isUpdateing }).toEqual({
    toasts: ['更新失败..."disk"'],
    isUpdateing: false,
  })
})

test('an installer is always the latest, and handed to the phone', async () => {
  const content = ['old', 'new']
  vi.stubGlobal('fetch', async () => new Response(content.shift()))
  await downApkUrl('http://files/qav.apk')
  await downApkUrl('http://files/qav.apk')
  const [address, mime] = vi.mocked(files.open).mock.calls[1]
  expect({ content: await client.files.get(address)!.text(), mime }).toEqual({
    content: 'new',
    mime: 'application/vnd.android.package-archive',
  })
})

test("the user's place in the risk review is known, or empty", async () => {
  signIn()
  answer('GET /user/getActivityImpls', () => ({ status: 1, t: 'zrsh' }))
  await getProcessId()
  expect(context).toMatchObject({ dangerRecordProcessId: 'p-danger', firstNode: 'zrsh' })
  answer('GET /user/getActivityImpls', () => ({ status: '0' }))
  await getProcessId()
  expect(context.firstNode).toBe('')
})

test('after the towers have changed, the record and the photo units are renewed', async () => {
  login(signIn() as User, '1')
  const { loginTime } = context.user
  answer('GET /sys/updateUser', () => ({ status: '0', t: { ...context.user, mobileNumber: '139', loginTime: 1 } }))
  const units = [{ id: 'a', childern: [{ id: 'a1' }] }]
  answer('GET /sys/getOffLinePzlist', () => ({ status: 0, t: units }))
  await updateOffLineDate()
  expect(asked('GET /sys/updateUser')).toEqual({ id: 'u-liwei', appVersion: '2.10.0', hotRelease: '2026.12.26-1' })
  expect(context.user).toMatchObject({ mobileNumber: '139', loginTime })
  expect([getOffLinePzlist(), getOffLinePzlist('a'), getOffLinePzlist('b')]).toEqual([units, [{ id: 'a1' }], []])
  // a record that leaves out his name does not log him out
  answer('GET /sys/updateUser', () => ({ status: '0', t: { id: context.user.id, mobileNumber: '139' } }))
  await updateUserAppVersion()
  expect(locals.getObject('user')).toMatchObject({ empName: '李伟', mobileNumber: '139' })
  // an answer without a record leaves the user as he is
  answer('GET /sys/updateUser', () => ({ status: '0' }))
  await updateUserAppVersion()
  expect(locals.getObject('user').mobileNumber).toBe('139')
})

test.each(['javascript:alert(1)', ' JavaScript://%0aalert(1)', 'file:///data/qav.db', 'intent://x', 'qav.apk'])(
  'an installer at %s is neither opened nor fetched',
  async value => {
    signIn()
    answer('GET /getAppSetting', () => ({ t: { value } }))
    await banbenGengxinAction()
    expect(phone.browse).not.toHaveBeenCalled()
    expect(toasts()).toEqual(['地址无效，请联系管理员!'])
    const fetching = vi.spyOn(globalThis, 'fetch')
    await settled(downApkUrl(value))
    expect(fetching).not.toHaveBeenCalled()
  },
)
