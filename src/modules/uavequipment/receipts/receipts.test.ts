import { expect, test, vi } from 'vitest'
import { equipment } from '../../../../demo/equipment/stock'
import { storeOutOrders } from '../../../../demo/equipment/storeOut'
import { personCode } from '../../../../demo/materials/stock'
import {
  answer,
  askedAll,
  client,
  failure,
  holdAnswers,
  loseAnswers,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { labels, tapButton } from '../../../../test/lists'
import { drawing, signOnTop } from '../../../../test/signature'
import { feedback } from '@/core/feedback'
import { goto, resumes, stack } from '@/core/screens'
import { orderCtrl, type OrderParams } from './order'
import { signCircleCtrl } from './signCircle'

const orders = 'POST /uavMaterialApp/getCkOrder'
const passOn = 'POST /uavMaterialApp/saveMateridalLzYqs'
async function opened<T>(controller: () => T) {
  signIn('chenfei')
  goto('signCircle')
  const screen = openScreen(controller)
  await settled()
  return screen
}

test('the tabs are parts of one list; a pull asks again and ends on what is to be signed', async () => {
  const { ctrl: list, cover, show } = await opened(signCircleCtrl)
  expect(list.rows.map(row => row.id)).toEqual(['eo-3', 'eo-2'])
  await list.show('signed')
  expect(list.rows.map(row => row.id)).toEqual(['eo-1'])
  expect(askedAll(orders)).toHaveLength(1)
  expect(labels(list.actions(list.rows[0]))).toEqual(['流转'])
  storeOutOrders(client.world)[1].status = '1'
  cover()
  await settled(show())
  expect(list.tab).toBe('signed')
  expect(list.rows).toHaveLength(2)
  await list.pull()
  expect(list.tab).toBe('open')
  expect(list.rows.map(row => row.id)).toEqual(['eo-3'])
  expect(askedAll(orders)).toHaveLength(3)
})

test.each<[string, string, Omit<OrderParams, 'ckId'>, string]>([
  ['eo-2', 'qsCkDetail', { view: 'device' }, '1'],
  ['eo-3', 'qsHcCkDetail', { view: 'consumable' }, '2'],
])('order %s is signed for on %s', async (ckId, state, params, signType) => {
  const { ctrl: list } = await opened(signCircleCtrl)
  await tapButton(list.actions(list.rows.find(row => row.id === ckId)!), '去签收')
  expect(shownScreen()).toMatchObject({ name: state, params: { ckId } })
  const detail = openScreen(() => orderCtrl({ ...params, ckId })).ctrl
  await settled()
  await settled(detail.sign!())
  await signOnTop()
  expect(askedAll('POST /uavMaterialApp/saveQsCk')[0].json).toEqual({
    recipient: 'u-chenfei',
    id: ckId,
    signType,
    signUrl: drawing,
  })
  expect(shownScreen()?.name).toBe('signCircle')
  expect(toasts()).toEqual(['保存成功！'])
})

test('a signature whose answer comes when its user has stopped waiting closes the pad', async () => {
  signIn('chenfei')
  goto('signCircle')
  goto('qsCkDetail', { ckId: 'eo-2' })
  const { ctrl } = openScreen(() => orderCtrl({ view: 'device', ckId: 'eo-2' }), stack.at(-1)!.life)
  await settled()
  const letGo = holdAnswers('POST /uavMaterialApp/saveQsCk')
  await settled(ctrl.sign!())
  vi.useFakeTimers()
  const stored = shownScreen()!.params.store(drawing)
  await vi.advanceTimersByTimeAsync(31_000)
  feedback.overlays.at(-1)!.turnAway!()
  await stored
  letGo()
  await vi.advanceTimersByTimeAsync(2_000)
  expect([shownScreen()?.name, toasts()]).toEqual(['signCircle', ['保存成功！']])
})

test('an order can be signed for also where the service knows but one status of it', async () => {
  answer('POST /uavMaterialApp/getQsCkDeatil', ({ id, status }) => (status === '1' ? { t: { id, ckNo: 'CK-1' } } : {}))
  const { ctrl: order } = await opened(() => orderCtrl({ view: 'device', ckId: 'eo-2' }))
  expect(order.state.ready).toBe(true)
  expect(order.order.value.ckNo).toBe('CK-1')
})

test('an order goes to the colleague whose code is scanned, with all its devices as they came', async () => {
  // one of them is back in store, one scrapped and one lost, and his colleague would sign for them
  storeOutOrders(client.world)[0].devices.push('ed-16', 'ed-34', 'ed-36')
  const { ctrl: order } = await opened(() => orderCtrl({ view: 'passingOn', ckId: 'eo-1' }))
  async function scan(text: string) {
    client.script['BarcodeScanner scan'] = { text }
    await settled(order.lzQrCode!())
    expect(await tapQuestion('确定')).toBe('请扫描人物二维码')
  }
  await scan('')
  expect(question()).toBeUndefined()
  await scan('person:nobody')
  expect(await tapQuestion('确定')).toContain('未识别到该人员')

  await scan(personCode('u-xuming'))
  expect(question()).toMatchObject({
    text: '流转对象：徐明\n流转设备出库单号：CK20260001',
    emphasis: '其中已不在您名下：DC-300 电池 SN2600016、FX-300 四旋翼 SN2600036、FX-200 四旋翼 SN2600034',
  })
  await tapQuestion('取消')
  expect(askedAll(passOn)).toEqual([])
  answer('GET /uavMaterialApp/getUserInfo', ({ id }) => ({ status: '0', t: { id, name: '徐明' } }))
  await scan(personCode('u-xuming'))
  await tapQuestion('确定')
  expect(askedAll(passOn)[0].json).toEqual({
    id: 'eo-1',
    recipient: 'u-xuming',
    modelList: order.order.value.modelList,
  })
  const holders = equipment(client.world).devices.filter(({ id }) => ['ed-16', 'ed-18'].includes(id))
  expect(holders.map(({ holder }) => holder)).toEqual([undefined, 'u-xuming'])
  expect(shownScreen()?.name).toBe('signCircle')
})

test('who passes an order to another after a lost answer reads who has it', async () => {
  const { ctrl: order } = await opened(() => orderCtrl({ view: 'passingOn', ckId: 'eo-1' }))
  async function passTo(id: string) {
    client.script['BarcodeScanner scan'] = { text: personCode(id) }
    await settled(order.lzQrCode!().catch(() => {}))
    for (const asked of ['请扫描人物二维码', '流转对象']) {
      expect(await tapQuestion('确定')).toContain(asked)
    }
  }
  loseAnswers(passOn)
  await passTo('u-liwei')
  answer(passOn)
  await passTo('u-xuming')
  expect(question()?.text).toBe('上次提交的内容已保存，本次内容没有提交，请核对。')
  expect(askedAll(passOn)).toHaveLength(1)
  expect(toasts().at(-1)).toBe('保存成功！接收人：李伟')
})

test('orders that were left open in the evening are asked for again in the morning', async () => {
  vi.setSystemTime(new Date(2026, 11, 1, 20))
  await opened(signCircleCtrl)
  vi.setSystemTime(new Date(2026, 11, 2, 7))
  await settled(resumes.tell())
  expect(askedAll(orders)).toHaveLength(2)
})

test('an order that a colleague has by now is not passed on to a third', async () => {
  const { ctrl: order } = await opened(() => orderCtrl({ view: 'passingOn', ckId: 'eo-1' }))
  storeOutOrders(client.world)[0].recipient = 'u-liwei'
  client.script['BarcodeScanner scan'] = { text: personCode('u-xuming') }
  await settled(order.lzQrCode!())
  for (const _ of ['扫码', '流转']) await tapQuestion('确定')
  expect(question()?.text).toBe('该出库单已流转，不在您名下。')
  expect(askedAll(passOn)).toEqual([])
  await tapQuestion('确定')

  // he would hand the devices over, and believe that they are his no more
  answer(orders, silence)
  await settled(order.lzQrCode!().catch(() => {}))
  for (const _ of ['扫码', '流转']) await tapQuestion('确定')
  expect([question()?.text, askedAll(passOn)]).toEqual(['网络错误！', []])
  await tapQuestion('确定')

  // where the service fails to list them, nothing speaks against it
  answer(orders, failure)
  await settled(order.lzQrCode!())
  for (const _ of ['扫码', '流转']) await tapQuestion('确定')
  expect(askedAll(passOn)).toHaveLength(1)
})

test('the pad says who signs for the devices: a team may share the phone', async () => {
  const { ctrl: order } = await opened(() => orderCtrl({ view: 'device', ckId: 'eo-2' }))
  await settled(order.sign!())
  expect(shownScreen()).toMatchObject({ name: 'uavQsSign', params: { whose: 'user' } })
})
