import { client } from '../../test/client'
import { describe, expect, test } from 'vitest'
import { base64Str, checklistCamera, choosePhoto, picZoom, takePhoto } from './camera'
import { face } from './face'
import { flight } from './flight'
import { navigate } from './navigate'
import { push } from './push'
import { chooseFile, saveUserInfo, vibrateNative } from './shell'
import { speechInput, speechSeconds } from './sound'
import { track } from './track'
import { connectVpn, disconnectVpn } from './vpn'
import { readRelaxed, writeRelaxed } from './relaxed'

const mark = {
  flagTopLeftText: '2026-12-26 09:12:00',
  flagTopRightText: '李伟',
  flagBottomText: 'a<br/>b',
  fontSize: 38,
}
const user = { id: 'u-1', loginName: 'liwei', empName: '李伟', empCode: 'E1' }
const none = undefined

test.each<[list: unknown[], call: () => Promise<unknown>]>([
  [['takePhoto', JSON.stringify(mark), none, none, none, none], () => takePhoto(mark)],
  [['picZoom', '{"nowPicPath":"a","allPicPath":"a,,b"}', none, none, none, none], () => picZoom('a', ['a', 'b'])],
  [['base64Str', '{"filePath":"/x/1.jpg"}', none, none, none, none], () => base64Str('file:///x/1.jpg')],
  [['16', none, none, none, none, none], () => speechInput()],
  [['18', '1', { traceId: 't1' }, none, none, none], () => track.start('t1')],
  [['3', '36.1,117.2', '塔', none, none, none], () => navigate('3', '36.1,117.2', '塔')],
  [[9, 1200, none, none, none, none], () => vibrateNative(1200)],
  [[15, '5', 'QAV_liwei', 'g', '公司', ''], () => face.join('QAV_liwei', 'g', '公司')],
  [['getDjiAccount', none, none, none, none, none], () => flight.account()],
  [['downloadType', { isNeedDownImg: false }, none, none, none, none], () => flight.downloadPhotos(false)],
  [['luping88', JSON.stringify(user), none, none, none, none], () => flight.screenRecording(user)],
  [[56, 'liwei', 'p', 1, 'vpn1', false], () => connectVpn('liwei', 'p', 1, 'vpn1', false)],
  [['57', '', '', none, none, none], () => disconnectVpn()],
])('%j reaches the shell', async (list, call) => {
  await call()
  expect(client.native).toEqual([['TakePhotoPlugin', 'coolMethod', list]])
})

test('the other native services get their own argument lists', async () => {
  await saveUserInfo('serverinfo', 'http://server', 'qav')
  await chooseFile()
  await push.bind('liwei', 'push:1')
  await push.send('你好')
  expect(client.native).toEqual([
    ['SaveUserInfo', 'coolMethod', ['serverinfo', 'http://server', 'qav', none, none, none]],
    ['TaskLocation', 'coolMethod', ['fileChoose']],
    ['MPushToast', 'bind', ['liwei', 'push:1']],
    ['MPushToast', 'send', ['你好', 2]],
  ])
})

describe('answers', () => {
  test.each([
    ['/storage/1.jpg', 'file:///storage/1.jpg'],
    ['file:///storage/1.jpg', 'file:///storage/1.jpg'],
    ['ERROR', none],
    ['error', none],
    ['', none],
    [none, none],
  ])('a chosen photo %s', async (answer, photo) => {
    client.script.choosePhoto = answer
    expect(await choosePhoto(mark)).toBe(photo)
  })

  test('a record comes as text or as itself, and nonsense as an empty one', async () => {
    const spoken = { message: '绝缘子破损', filePath: '/v/1.wav', fileSize: 105_400 }
    for (const answer of [spoken, JSON.stringify(spoken)]) {
      client.script['16'] = answer
      expect(await speechInput()).toEqual(spoken)
    }
    client.script['16'] = 'alert(1)'
    expect(await speechInput()).toEqual({})
    // who closes the window has said nothing
    client.script['16'] = () => Promise.reject(new Error('cancelled'))
    expect(await speechInput()).toEqual({})
    expect(speechSeconds(spoken.fileSize)).toBe(3)
  })

  test('no storage card is no folder', async () => {
    client.script['888888'] = '0'
    expect(await flight.photoFolder('op-1')).toBeUndefined()
    client.script['888888'] = '/sdcard/DCIM'
    expect(await flight.photoFolder('op-1')).toBe('/sdcard/DCIM')
  })
})

describe('the checklist camera', () => {
  test.each([
    ['', []],
    [none, []],
    [
      `{code:0012,filePath:'/p/1.jpg'},{code:'b',filePath:''},{code: c, filePath: file:///p/3.jpg}`,
      [
        { code: '0012', filePath: 'file:///p/1.jpg' },
        { code: 'c', filePath: 'file:///p/3.jpg' },
      ],
    ],
  ])('reads %s', async (answer, shots) => {
    client.script['10'] = answer
    expect(await checklistCamera([{ name: '塔头', code: '0012' }])).toEqual(shots)
  })

  test('writes names without quotes, texts in single ones', async () => {
    await checklistCamera([{ name: "塔头'左'", code: '1', targetWidth: '2160' }])
    expect(client.native[0][2][1]).toBe(
      String.raw`[{name:'塔头\'左\'',code:'1',isRequire:false,isChecked:false,filePath:'',targetWidth:2160}]`,
    )
  })

  test('what people have typed comes back as it was, and is never taken for notation', () => {
    const units = [`'},{code:'x`, 'a\\', '第一行\n第二行', `"],__proto__:{`, '007', 'true'].map(name => ({
      name,
      on: true,
    }))
    expect(readRelaxed(writeRelaxed(units))).toEqual(units)
    expect(readRelaxed(String.raw`{a:'\u5854\/\t'}`)).toEqual({ a: '塔/\t' })
    expect(() => readRelaxed(`[{code:'x'`)).toThrow('unreadable')
    expect(() => readRelaxed(`[{code:'x'}}]`)).toThrow('unreadable')
    expect(() => readRelaxed('[1] alert(1)')).toThrow('unreadable')
  })
})
