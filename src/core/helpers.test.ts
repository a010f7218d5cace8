import { expect, test, vi } from 'vitest'
import { answer, asked, client, settled, sheet, signIn, silence, tapSheet } from '../../test/client'
import { phone } from '@/plugins/phone'
import { context } from './context'
import {
  checkIsBanZuManager,
  checkPosition,
  deleteFileByPath,
  getDictByValue,
  getQuanXian,
  getRoleList,
  getUnitId,
  parameterForURL,
  pickDict,
  playVoice,
  updateBackLog,
  vibrate,
} from './helpers'
import { saveSetting } from './locals'

test.each([
  [[' 5 ', '7'], 2],
  [['7', '3'], 3],
  [['8', undefined, 'x'], 1],
  [[], 1],
])('roles of the data scopes %j see level %i', (scopes, level) => {
  saveSetting(
    'user_roleList',
    scopes.map(dataScope => ({ enname: 'xsy', dataScope })),
  )
  expect(getQuanXian()).toBe(level)
})
test('without stored roles, or with rubbish in their place, nobody is a manager', () => {
  for (const text of ['{}', '{"value":"x"}', 'x']) {
    localStorage.setItem('user_roleList', text)
    expect({ level: getQuanXian(), manager: checkIsBanZuManager() }).toEqual({ level: 1, manager: false })
  }
  saveSetting('user_roleList', [{ enname: 'xsy' }, { enname: 'yjzzr' }])
  expect(checkIsBanZuManager()).toBe(true)
})

test.each([
  ['/form?a=1&roleType=2#top', '2'],
  ['/form?roleType=2', '2'],
  ['/form?roleType=%E4%B8%80&a=1', '%E4%B8%80'],
  ['/form?myroleType=2', undefined],
  [undefined, undefined],
])('the role type in %s is %s', (url, value) => {
  expect(parameterForURL(url, 'roleType')).toBe(value)
})

test.each([
  ['117.05', true],
  ['', false],
  ['4.9E-324', false],
  [undefined, false],
  ['200', false],
])('longitude %j is usable: %s', (longitude, usable) => {
  expect(checkPosition(longitude)).toBe(usable)
})

test('a dictionary is offered by its labels and answers the item', async () => {
  signIn()
  const picked = pickDict('yes_no', '是否')
  await settled()
  expect(sheet()).toEqual(['是', '否'])
  await tapSheet('否')
  expect(await picked).toEqual({ label: '否', value: '0' })
  expect(await pickDict('unknown')).toBeUndefined()
  expect(await getDictByValue('yes_no', '1')).toBe('是')
})

test('a refused role list answers nothing', async () => {
  signIn()
  expect(await getRoleList('u-wangfang')).toContainEqual({ enname: 'yjzzr', dataScope: '5' })
  answer('GET /user/getRoleList', () => ({ status: '1', t: [] }))
  expect(await getRoleList('u-wangfang')).toBeUndefined()
})

test('vibrates and speaks only for users who have it switched on', async () => {
  signIn()
  context.serverStaticUrl = 'http://demo.test/static'
  answer('POST /sys/shake', () => ({ status: 1, t: 0 }))
  await vibrate(1200)
  answer('POST /openInform', () => ({ t: 1 }))
  answer('POST /iflytek/speak', () => ({ url: 'voice/1.mp3' }))
  await playVoice('附近没有可以签到的杆塔')
  expect({ native: client.native, spoken: asked('POST /iflytek/speak') }).toEqual({ native: [], spoken: undefined })

  answer('POST /sys/shake', () => ({ status: 1, t: 1 }))
  await vibrate(1200)
  answer('POST /openInform', () => ({ t: 0 }))
  await playVoice('附近没有可以签到的杆塔')
  expect(client.native[0][2].slice(0, 2)).toEqual([9, 1200])
  expect(asked('POST /iflytek/speak')).toEqual({ content: '附近没有可以签到的杆塔' })
  expect(phone.play).toHaveBeenCalledWith('http://demo.test/static/voice/1.mp3')
})

test('what only accompanies the work does not stop it', async () => {
  signIn()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const key of ['POST /backLog/updateBackLog', 'POST /sys/shake', 'POST /openInform']) answer(key, silence)
  await Promise.all([updateBackLog(1, 't-1', 3), vibrate(1000), playVoice('好'), deleteFileByPath('file:///data/none')])
  expect(asked('POST /backLog/updateBackLog')).toEqual({
    userId: 'u-liwei',
    type: '1',
    towerId: 't-1',
    dangerType: '3',
  })
})

test('the unit of a user is the work team, else the company', () => {
  signIn()
  expect(getUnitId()).toBe('o-1')
  context.user = { ...context.user, office: undefined }
  expect(getUnitId()).toBe('c-jn')
})
