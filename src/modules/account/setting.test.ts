import { account, context } from '@/core/context'
import { qavdb, setEngine, uavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { getNowDate } from '@/core/dates'
import { locals } from '@/core/locals'
import { keepFile } from '@/core/outbox'
import { goto, stack } from '@/core/screens'
import { dangerRecords } from '@/domain/local/dangers'
import { flights } from '@/domain/local/flights'
import { addTrack } from '@/domain/local/tracks'
import { visits } from '@/domain/local/visits'
import { expect, test, vi } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../test/client'
import { newInfoCtrl } from './newInfo'
import { settingCtrl } from './setting'

test.each([
  { states: [2], leaves: false },
  { states: [1, 2], leaves: true },
  { states: [3], leaves: true },
  { states: [], leaves: true },
])('logging out with tracks in state $states', async ({ states, leaves }) => {
  signIn()
  for (const status of states) await addTrack({ id: `g${status}`, user_id: 'u-liwei', status: String(status) })
  void openScreen(settingCtrl).ctrl.logout()
  await vi.waitFor(() => expect(question() ?? shownScreen()).toBeDefined())
  expect(question()?.text).toBe(leaves ? undefined : '有轨迹正在采集，请先停止?')
  expect(askedAll('POST /logout').length).toBe(leaves ? 1 : 0)
})

test('who logs out with records on the phone alone is asked; who switches the account reads it above the accounts', async () => {
  signIn()
  const mine = { account: account() }
  await qavdb.transaction([
    visits.insert({ ...mine, opstatus: '2' }),
    dangerRecords.insert([mine, { ...mine, danger_sources: '1' }, { account: account('u-wangfang') }]),
  ])
  await addTrack({ id: 'finished', user_id: 'u-liwei', status: '0' })
  await addTrack({ id: 'sent', user_id: 'u-liwei', status: '0', upload_flag: 1 })
  const flight = { opuserid: 'u-liwei', opstatus: '2' }
  await uavdb.transaction([
    flights.insert([flight, { ...flight, spare_tab1: '1' }, { ...flight, spare_tab1: '1', opstatus: '1' }]),
  ])
  // two photos of one record
  for (const file of ['a.jpg', 'b.jpg']) keepFile({ file, url: '/image/upload', owner: 'r-1', fields: {} })
  const { logout, switchAccount } = openScreen(settingCtrl).ctrl
  const unsent = '还有8条记录未上传，只保存在这部手机上。'
  const switching = switchAccount()
  await vi.waitFor(() => expect(feedback.sheets[0]?.title).toBe(unsent))
  feedback.sheets[0].choose(undefined)
  await switching
  const leaving = logout()
  await vi.waitFor(() => expect(question()?.text).toBe(`${unsent}仍要退出登录吗？`))
  await tapQuestion('取消')
  await leaving
  expect(context.user.id).toBe('u-liwei')
  void logout()
  await vi.waitFor(() => expect(question()).toBeDefined())
  await tapQuestion('退出登录')
  await vi.waitFor(() => expect(shownScreen()?.name).toBe('login'))
  expect(question()).toBeUndefined()
})

test('what is only begun counts too: a visit without its check-out, a report with its photo, a form of this month', async () => {
  signIn()
  await qavdb.transaction([visits.insert({ account: account(), opstatus: '1' })])
  locals.setObject(`draft_${account()}_report`, { id: 'r-1', day: getNowDate() })
  locals.setObject(`draft_${account('u-wangfang')}_report`, { id: 'r-2', day: getNowDate() })
  keepFile({ file: 'a.jpg', url: '/image/upload', owner: 'r-1', fields: {} })
  // of two forms one was left alone for months
  locals.setObject(`draft_${account()}_paper renwuxiada`, { id: 'f-1', day: getNowDate(), changes: [] })
  locals.setObject(`draft_${account()}_paper xdDetectionTask`, { id: 'f-2', day: '2020-01-05', changes: [] })
  void openScreen(settingCtrl).ctrl.logout()
  await vi.waitFor(() => expect(question()?.text).toContain('还有3条记录未上传'))
})

test('a photo that has not gone out to a colleague counts too: it would wait until its sender is back on this phone', async () => {
  signIn()
  const photo = { username: '李伟', avatar: '', content: '', mine: true }
  const messages = [photo, { ...photo, state: 'failed' as const }, { ...photo, state: 'unsure' as const }]
  locals.setObject(`${account()}_chat`, [{ type: 'friend', id: 'u-wangfang', messages, unread: 0 }])
  void openScreen(settingCtrl).ctrl.logout()
  await vi.waitFor(() => expect(question()?.text).toContain('还有1条聊天消息未发送，只保存在这部手机上。'))
})

test('a logout that the server refuses is said', async () => {
  signIn()
  setEngine(() => Promise.reject(new Error('none')))
  answer('POST /logout', () => ({ status: '0' }))
  await openScreen(settingCtrl).ctrl.logout()
  expect(context.user.id).toBe('u-liwei')
  expect(toasts()).toEqual(['退出未成功，请稍后再试!'])
})

test('a database that does not answer holds nobody up for more than a second', async () => {
  vi.useFakeTimers()
  signIn()
  setEngine(() => new Promise(() => {}))
  void openScreen(settingCtrl).ctrl.logout()
  await vi.advanceTimersByTimeAsync(999)
  expect(askedAll('POST /logout').length).toBe(0)
  await vi.advanceTimersByTimeAsync(5000)
  expect(askedAll('POST /logout').length).toBe(1)
})

const accounts = [
  { id: 'u-wangfang', empName: '王芳', loginName: 'wangfang' },
  { id: 'u-zhaolei', empName: '赵磊', loginName: 'zhaolei', vpnAddress: 'vpn2' },
]
async function switchTo(name: string, password: string) {
  const { id } = signIn()
  Object.assign(context.user, { vpnAddress: 'vpn1' })
  context.currentAddress = 'vpn1'
  context.wjNum = 7
  locals.setObject(
    'userList',
    [{ id, empName: '李伟', loginName: 'liwei' }, ...accounts].map(one => ({ ...one, empCode: one.id })),
  )
  goto('setting')
  void openScreen(settingCtrl).ctrl.switchAccount()
  await vi.waitFor(() =>
    expect(sheet()).toEqual(['王芳（wangfang）', '赵磊（zhaolei）', '其他账号', '清除登录记录并退出']),
  )
  await tapSheet(name)
  question()!.input = password
  await settled(question()!.answer(true))
  await settled()
}
/** What the phone was told to do with its VPN, and for whom. */
const vpn = () =>
  client.native.flatMap(([, , [type, name]]) =>
    Number(type) === 56 ? { connect: name } : Number(type) === 57 ? 'disconnect' : [],
  )

test('another account goes on where it was known, without touching a VPN it does not need', async () => {
  await switchTo('王芳（wangfang）', '123456')
  expect(context.user.id).toBe('u-wangfang')
  expect(context.currentAddress).toBe('')
  expect(vpn()).toEqual([])
  expect(context.wjNum).toBeUndefined()
})
test('who has typed no password yet is still being asked for it, and does not work on in the wrong name', async () => {
  await switchTo('王芳（wangfang）', '')
  expect(question()?.title).toBe('切换账号')
})
test('no screen of the last user stays open for the next, whose home cannot be opened', async () => {
  answer('GET /getAppSetting', silence)
  await switchTo('王芳（wangfang）', '123456')
  expect(context.user.id).toBe('u-wangfang')
  expect(stack.map(open => open.name)).toEqual(['login'])
})
test('an account that has been closed does not end the present session', async () => {
  client.world.person('u-wangfang')!.status = '1'
  await switchTo('王芳（wangfang）', '123456')
  expect(context.user.id).toBe('u-liwei')
  expect(context.wjNum).toBe(7)
  expect(question()?.text).toBe('该账户被注销，请联系管理员!')
})
test.each([
  { why: 'the password is wrong', reached: true, password: 'wrong' },
  { why: 'its VPN cannot be reached', reached: false, password: '123456' },
])('the present user stays, with his VPN, when $why', async ({ reached, password }) => {
  client.script['56'] = async (name: string) => {
    if (name === 'zhaolei' && !reached) throw new Error('no VPN')
  }
  await switchTo('赵磊（zhaolei）', password)
  expect(context.user.id).toBe('u-liwei')
  expect(context.currentAddress).toBe('vpn1')
  expect(vpn()).toEqual(['disconnect', { connect: 'zhaolei' }, { connect: 'liwei' }])
})

test('a switch whose change was not saved goes back', async () => {
  signIn()
  const { receiveMessages } = openScreen(settingCtrl).ctrl
  answer('POST /sys/updateMessageFlag', silence)
  await expect(receiveMessages(false)).rejects.toThrow()
  expect(context.user.messageFlag).toBe('1')

  const { groups, set } = await opened(newInfoCtrl)
  const [preference] = groups.rows[0]
  await set(preference, false)
  expect(asked('POST /sys/saveSysUserSetting')).toEqual({
    userId: 'u-liwei',
    groupId: '1',
    name: '震动提醒',
    code: 'ZDTX',
    value: '0',
  })
  answer('POST /sys/saveSysUserSetting', silence)
  await expect(set(preference, true)).rejects.toThrow()
  expect(preference.value).toBe(0)
  answer('POST /sys/saveSysUserSetting', () => ({ flag: '保存失败' }))
  await set(preference, true)
  expect(preference.value).toBe(0)
})
