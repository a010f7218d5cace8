import { beforeEach, expect, test, vi } from 'vitest'
import { answer, asked, askedAll, client, origin, question, settled, signIn, silence, toasts } from '../../test/client'
import { phone } from '@/plugins/phone'
import { context } from './context'
import { setInstallation } from './installation'
import { locals } from './locals'
import { mapService } from './offered'
import { checkPosition, getPosition, uploadDw } from './position'
import { goto } from './screens'

beforeEach(() => void signIn())

test.each([
  ['117.05', true],
  ['', false],
  ['4.9E-324', false],
  [undefined, false],
  ['200', false],
])('longitude %j is usable: %s', (longitude, usable) => {
  expect(checkPosition(longitude)).toBe(usable)
})

test('a fix is completed by the server, offline it stays as measured', async () => {
  expect(await getPosition()).toMatchObject({ latitude: '36.66', lontitude: '117.05', city: '泉城市' })
  locals.setObject('u-liwei_settings', { isOffLine: true })
  expect(await getPosition()).toEqual({ latitude: 36.66, lontitude: 117.05, dwfs: '1', dwjk: '1' })
  expect(askedAll('GET /Location/getPosition')).toHaveLength(1)
})

test('on Android the shell knows the whole position', async () => {
  phone.isAndroid = () => true
  client.script['LocationProvider getPosition'] = '{"latitude":"36.1","lontitude":"117.2","addr":"泉城"}'
  expect(await getPosition()).toEqual({ latitude: '36.1', lontitude: '117.2', addr: '泉城' })
  client.script['LocationProvider getPosition'] = { latitude: 36.1, lontitude: 117.2, accuracy: 2000 }
  expect(await getPosition({ approximate: true })).toMatchObject({ latitude: 36.1 })
  await expect(getPosition({ quiet: true })).rejects.toThrow()
  client.script['LocationProvider getPosition'] = () => Promise.reject('{"describe":"GPS未开启"}')
  await expect(getPosition()).rejects.toThrow()
  expect(question()).toMatchObject({ title: '实时定位', text: 'GPS未开启' })
})

test('a position that fails when the user has gone on is not told over his next form', async () => {
  goto('index')
  phone.fix = () => Promise.reject(new Error('定位超时'))
  const position = getPosition()
  goto('signList')
  await expect(position).rejects.toThrow()
  expect(question()).toBeUndefined()
  await expect(getPosition()).rejects.toThrow()
  expect(question()?.text).toBe('定位超时')
})

test('on Android too, only the place of a tower waits for a better fix than one that may lie at the next', async () => {
  phone.isAndroid = () => true
  const fixes = ['300', '300', '8'].map(accuracy => ({ latitude: 36.1, lontitude: 117.2, accuracy }))
  client.script['LocationProvider getPosition'] = () => fixes.shift()
  vi.useFakeTimers()
  expect(await getPosition()).toMatchObject({ accuracy: '300' })
  const position = getPosition({ exact: true })
  await vi.advanceTimersByTimeAsync(5000)
  expect(await position).toMatchObject({ accuracy: '8' })
})

test.each([
  [
    'there is no fix',
    () => (phone.fix = () => Promise.reject(new Error('User denied Geolocation'))),
    'User denied Geolocation',
  ],
  ['the server cannot convert it', () => answer('GET /Location/getPosition', () => ({ status: '1' })), '坐标转换异常'],
  ['the conversion has no content', () => answer('GET /Location/getPosition', () => ({ status: '0' })), '坐标转换异常'],
])('when %s, the user is told and the screen stops', async (_case, prepare, text) => {
  prepare()
  await expect(getPosition()).rejects.toMatchObject({ name: 'RequestFailed' })
  expect(question()).toMatchObject({ title: '实时定位', text })
})

test('a fix that nobody has asked for fails without a word', async () => {
  answer('GET /Location/getPosition', silence)
  await expect(getPosition({ quiet: true })).rejects.toThrow()
  expect({ question: question(), toasts: toasts() }).toEqual({ question: undefined, toasts: [] })
  await expect(getPosition()).rejects.toThrow()
  expect(toasts()).toEqual(['网络超时，请稍后再试!'])
})

test('uploads the position once at a time, and says nothing about it', async () => {
  context.canUploadDwjl = true
  await Promise.all([uploadDw('主动定位'), uploadDw('主动定位')])
  const [seen, ...more] = askedAll('POST /Location/uploadimmediately')
  expect(more).toEqual([])
  expect(seen.params).toMatchObject({
    userid: 'u-liwei',
    username: '李伟',
    groupid: 'o-1',
    longitude: '117.05',
    dwbz: encodeURI('主动定位'),
    city: '',
  })
  expect(Object.keys(seen.params)).not.toContain('undefined')
  expect(context.canUploadDwjl).toBe(true)

  phone.fix = () => Promise.reject(new Error('denied'))
  await expect(uploadDw('主动定位')).rejects.toThrow()
  // lost; the next return to the app allows another
  expect({ question: question(), canUploadDwjl: context.canUploadDwjl }).toEqual({
    question: undefined,
    canUploadDwjl: false,
  })
  context.canUploadDwjl = true
  client.network = 'none'
  await uploadDw('主动定位')
  expect(context.canUploadDwjl).toBe(true)
})

test('addresses are an addition: without one the texts are empty', async () => {
  const [address, province, city, district] = await mapService.getPositionStr(117.0626, 36.6665)
  expect([province, city, district]).toEqual(['岱东省', '泉城市', '历山区'])
  expect(address).toContain('号塔附近')
  expect(Number(asked('GET /Location/getPosition')!.latitude)).toBeCloseTo(36.66, 2)
  answer('GET /Location/getPosition', silence)
  expect(await mapService.getPositionByGpsStr(117.05, 36.66)).toEqual(['', '', '', ''])
  expect(question()).toBeUndefined()
})

test('a private network asks nobody for an address', async () => {
  setInstallation({ fileServerUrl: origin, isZhuanWang: true })
  expect(await mapService.getPositionStr(117, 36)).toEqual(['', '', '', ''])
  await settled()
  expect(client.requests).toEqual([])
})
