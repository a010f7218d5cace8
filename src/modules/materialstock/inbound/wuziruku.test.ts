import { beforeEach, expect, test, vi } from 'vitest'
import { attached, takenIn } from '../../../../demo/materials/inbound'
import { Reply } from '../../../../demo/answers'
import { receiptLine, receipts } from '../../../../demo/materials/receipts'
import { addUnit, code, issue, labelText, stock, takeIn, takeOut, unitByCode } from '../../../../demo/materials/stock'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  localFile,
  loseAnswers,
  opened,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  tapThrough,
  toasts,
  unconfirmed,
} from '../../../../test/client'
import { goto, newLife } from '@/core/screens'
import { chooseFormLeft, formsBegun } from '@/domain/local/waiting'
import { enterInto } from '@/kit/form/entries'
import { enter } from '@/kit/form/fields'
import { bfrkCtrl } from './bfrk'
import { chooseHuoweiCtrl, type SpaceParams } from './chooseHuowei'
import type { InboundParams } from './inboundForm'
import { wuzirukuCtrl } from './wuziruku'

beforeEach(() => {
  signIn('tianjing')
  goto('index')
  answer('GET /Material/getWxrkJl', () => ({ status: '0', t: [{ id: 'a' }, { id: 'b' }] }))
})
type Ctrl = ReturnType<typeof wuzirukuCtrl>
async function open(params: InboundParams = {}, way?: string) {
  goto('wuziruku', params)
  const ctrl = await opened(() => wuzirukuCtrl(params))
  if (way) await chooseWay(ctrl, way)
  return ctrl
}
function chooseWay(ctrl: Ctrl, way: string) {
  void ctrl.show()
  return tapSheet(way)
}
async function scan(ctrl: { saoma(): unknown }, ...serials: number[]) {
  for (const serial of serials) {
    const shown = [labelText(serial)]
    client.script['BarcodeScanner scan'] = () => ({ text: shown.shift() ?? '' })
    await settled(ctrl.saoma())
  }
}
async function told(text: string) {
  await settled()
  expect(await tapQuestion('确定')).toBe(text)
}
async function picker() {
  await settled()
  const ctrl = await opened(() => chooseHuoweiCtrl(shownScreen()!.params as SpaceParams))
  return ctrl
}
/** Puts all rows into the first recommended cargo space, and counts them. */
async function complete(ctrl: Ctrl) {
  ctrl.all(true)
  void ctrl.chooseHuoweiAll()
  const spaces = await picker()
  await spaces.checkOne(spaces.recommended.value[0])
  await spaces.save()
  await settled()
  enterInto(ctrl.draft.form, { wuziNum: String(ctrl.draft.form.rows.length) })
}
/** The next inbound gets an error in place of its answer, whether it `arrives` or not. */
function failOver(arrives = true) {
  const key = 'POST /Material/saveRuku'
  const { [key]: books } = client.answers
  answer(key, (...request) => {
    if (arrives) books(...request)
    answer(key, books)
    return failure()
  })
}
const unit = (serial: number) => unitByCode(client.world, code(serial).id)
const clamps = { rId: 'rk-1', mId: 'wz-clamp', materialName: '悬垂线夹', rNum: 2 }

test('a purchase takes only its own material, each label once and no more than is left', async () => {
  goto('rksqdmx', { item: { id: 'rk-1' } })
  const ctrl = await open({ rkType: '01', rksqInfo: clamps }, '扫码入库')
  const { form } = ctrl.draft
  await scan(ctrl, 36)
  Object.assign(form.rows[0], { isDamaged: '01', isDamagedRemark: '锈蚀' })
  await scan(ctrl, 36)
  await told('该物资已扫描过')
  await scan(ctrl, 38)
  await told('扫码物资非申请物资')
  await scan(ctrl, 1)
  expect(toasts()).toContain('该二维码已使用过了！')
  await scan(ctrl, 41)
  await tapQuestion('确定')
  expect(asked('GET /Material/saveQrCodeRelation')).toMatchObject({ mId: 'wz-clamp', cId: code(41).id, subNum: '1' })
  await scan(ctrl, 37)
  await told('物资数量应小于待入库数量：2')

  await complete(ctrl)
  await ctrl.save()
  expect(asked('GET /Material/getCargoByMId')).toMatchObject({ mIds: 'wz-clamp,wz-clamp,', bfCheck: '0' })
  expect(askedAll('POST /Material/saveRuku')[0].json.rkList).toMatchObject([
    { mCId: unit(36)!.mcrId, sId: 'rk-1', csId: 'cs-1', mFlag: '01', wzsl: '2', isDamaged: '01', mType: '01' },
    { twoCodeId: code(41).id, isDamaged: '02' },
  ])
  expect(receiptLine(client.world, 'rk-1', 'wz-clamp')?.pNum).toBe(2)
  // the receipt's other lines wait there
  expect(shownScreen()?.name).toBe('rksqdmx')
  await settled()
  expect((await open({ rkType: '01', rksqInfo: clamps })).draft.form.rows).toEqual([])
})

test('a material that was chosen for one way of inbound is not added by another', async () => {
  const ctrl = await open({}, '贴码入库')
  Object.assign(ctrl.chosen, { id: 'wz-belt', name: '全身式安全带' })
  await chooseWay(ctrl, '无码入库')
  void ctrl.addWzNum()
  await told('请先选择物资！')
})

test('a fresh label goes to one item, and nothing is booked before the checks have passed', async () => {
  const ctrl = await open({}, '贴码入库')
  ctrl.chosen.id = 'wz-belt'
  void ctrl.addWzNum()
  await told('请先进行扫码！')
  await scan(ctrl, 42)
  await ctrl.addWzNum()
  void ctrl.addWzNum()
  await told('请先进行扫码！')
  for (const [wuziNum, text] of [
    ['', '请输入物资数量！'],
    ['2', '输入的物资数量与真实物资数量不符,请检查！'],
    ['1', '请选择货位！'],
  ]) {
    ctrl.draft.entered.wuziNum = wuziNum
    void ctrl.save()
    await told(text)
  }
  expect(unit(42)).toBeUndefined()
  await complete(ctrl)
  await ctrl.save()
  expect(asked('GET /Material/saveCodeRelation')).toEqual({
    mId: 'wz-belt',
    cId: code(42).id,
    mFlag: '010',
    dFlag: '1',
  })
  expect(unit(42)).toMatchObject({ materialId: 'wz-belt', spaceId: 'cs-4', useFlag: '06' })
})

test('what was labelled, but never in store, comes in as a purchase; what was issued as returned', async () => {
  addUnit(client.world, 'wz-belt', { codeId: code(42).id })
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 42)
  expect(ctrl.draft.form).toMatchObject({ rkType: '01', rows: [{ id: 'wz-belt' }] })
  // the wrong one
  ctrl.all(true)
  ctrl.chooseDelete()
  const issued = stock(client.world).units.find(({ useFlag, codeId }) => useFlag === '01' && codeId)!
  client.script['BarcodeScanner scan'] = () => ({ text: issued.codeId! })
  await settled(ctrl.saoma())
  // it goes back to where it lay, but not when it is scrap by now
  expect(ctrl.draft.form).toMatchObject({ rkType: '03', rows: [{ mdId: issued.codeId, huoweiId: issued.laidIn }] })
  enter(ctrl.fields[0], ctrl.draft.form, '06')
  await settled()
  expect(ctrl.draft.form.rows[0].huoweiId).toBeUndefined()
  const caution = () => ctrl.fields[0].caution!(ctrl.draft.form)
  expect(caution()).toBeUndefined()
  ctrl.draft.form.rows[0].useFlag = '04' // under inspection
  expect(caution()).toContain('检测审核')
  // what the user has chosen himself stays
  ctrl.all(true)
  ctrl.chooseDelete()
  enter(ctrl.fields[0], ctrl.draft.form, '01')
  await settled(ctrl.saoma())
  expect(ctrl.draft.form).toMatchObject({ rkType: '01', rows: [{ mdId: issued.codeId }] })
})

test.each([
  [{}, '01'],
  [{ rkType: '04' }, '04'],
])('another way asks before it drops the rows, and leaves an opener its type: %j', async (params, rkType) => {
  const ctrl = await open(params, '扫码入库')
  await scan(ctrl, 36)
  await chooseWay(ctrl, '无码入库')
  expect(await tapQuestion('否')).toBe('您正在进行扫码入库操作，是否放弃?')
  expect(ctrl.draft.form).toMatchObject({ way: 'scan', rows: [{}] })
  await chooseWay(ctrl, '无码入库')
  await tapQuestion('是')
  expect(ctrl.draft.form).toMatchObject({ way: 'plain', rows: [], rkType })
})

test('sub-materials that come back keep their cargo space', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 31, 22)
  await told('该子物资没有流转给你')
  void ctrl.chooseHuowei(ctrl.draft.form.rows[1])
  await told('子物资归还，不允许修改所属货位信息!')
  ctrl.all(true)
  void ctrl.chooseHuoweiAll()
  await told('子物资不允许在归还时修改货位信息，请先剔除！')
  ctrl.draft.form.rows[0].state = false
  ctrl.chooseDelete()
  expect(ctrl.draft.form.rows.map(row => row.mdName)).toEqual([code(31).name])
})

test('attachments follow only a booked inbound, and one whose answer got lost is not sent again unasked', async () => {
  const before = stock(client.world).units.length
  const first = await open({}, '无码入库')
  first.chosen.id = 'wz-damper'
  await first.addWzNum()
  await first.addWzNum()
  await first.draft.photos.put(localFile('a.jpg'))
  await complete(first)
  failOver(false)
  await expect(first.save()).rejects.toThrow()
  await settled()
  expect(attached(client.world)).toEqual([])

  const again = await open()
  await settled(again.save())
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  await tapSheet('没有成功，再次提交')
  await settled()
  expect(stock(client.world).units).toHaveLength(before + 2)
  expect(askedAll('GET /Material/saveCodeRelation')).toEqual([])
  expect(attached(client.world)).toMatchObject([{ wzIds: 'wz-damper,wz-damper,', aName: 'a.jpg,', dFlag: '0' }])
})

test('who puts an inbound aside reads of it when he opens the next one', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 36)
  await complete(ctrl)
  answer('POST /Material/saveRuku', silence)
  await expect(ctrl.save()).rejects.toThrow()
  await tapSheet('先做别的')
  const life = newLife()
  const { draft } = await opened(() => wuzirukuCtrl({}), life)
  expect([draft.form.rows, life.aside.value.length]).toEqual([[], 1])
})

test('an inbound is listed among the unsent records by its goods', async () => {
  await scan(await open({}, '扫码入库'), 36)
  void chooseFormLeft(formsBegun())
  expect(sheet()).toEqual([expect.stringContaining('悬垂线夹')])
})

test.each([
  ['that come back', '扫码入库', [31, 20]],
  ['that were bought', '扫码入库', [36, 37]],
  ['with new labels', '贴码入库', [41, 42]],
])('items %s are known to be in store after a lost answer, and their attachments follow', async (_, way, serials) => {
  const first = await open({}, way)
  first.chosen.id = 'wz-belt'
  for (const serial of serials) {
    await scan(first, serial)
    if (way === '贴码入库') await first.addWzNum()
  }
  await first.draft.photos.put(localFile('a.jpg'))
  await complete(first)
  loseAnswers('POST /Material/saveRuku')
  await expect(first.save()).rejects.toThrow()
  answer('POST /Material/saveRuku')
  await (await open()).draft.settle()
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect(attached(client.world)).toMatchObject([{ aName: 'a.jpg,' }])
  expect(toasts()).toContain('入库成功！')
})

test('who comes back to a line that lacks less by now is still asked about his save without an answer', async () => {
  receiptLine(client.world, 'rk-1', 'wz-clamp')!.rNum = 3
  const ctrl = await open({ rkType: '01', rksqInfo: { ...clamps, rNum: 3 } }, '无码入库')
  ctrl.chosen.id = 'wz-clamp'
  await ctrl.addWzNum()
  await ctrl.addWzNum()
  await complete(ctrl)
  failOver()
  await expect(ctrl.save()).rejects.toThrow()
  goto('rksqdmx', { item: { id: 'rk-1' } })
  const again = await open({ rkType: '01', rksqInfo: { ...clamps, rNum: 1 } })
  await settled(again.save())
  expect(unconfirmed().at(-1)?.text).toContain('提交前待入库 3，现在待入库 1')
  await tapSheet('已经成功')
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect(shownScreen()?.name).toBe('rksqdmx')
})

test('an inbound that is gone on with asks for no more than its line still lacks', async () => {
  const params = { rkType: '01', rksqInfo: clamps }
  await scan(await open(params, '扫码入库'), 36)
  receiptLine(client.world, 'rk-1', 'wz-clamp')!.pNum = 1
  expect((await open(params)).progress.value).toBe('悬垂线夹：待入库 1，已添加 1')
})

test('what a colleague has taken in for the same line meanwhile is not booked once more', async () => {
  const ctrl = await open({ rkType: '01', rksqInfo: clamps }, '扫码入库')
  await scan(ctrl, 36, 37)
  await complete(ctrl)
  receiptLine(client.world, 'rk-1', 'wz-clamp')!.pNum = 1
  void ctrl.save()
  await told('物资数量应小于待入库数量：1')
  expect(askedAll('POST /Material/saveRuku')).toEqual([])
})

test.each<[string, () => InboundParams]>([
  ['POST /MeterialCKrecord/getrkApplicationFormDetail', () => ({ rkType: '01', rksqInfo: clamps })],
  ['GET /Material/getWxrkJl', () => repaired],
])('an inbound is booked also when %s has an error', async (list, params) => {
  const ctrl = await open(params(), '扫码入库')
  if (params().rksqInfo) await scan(ctrl, 36, 37)
  await complete(ctrl)
  answer(list, failure)
  await settled(ctrl.save())
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
})

test('of two lines with one material, the second can be booked when the first is complete', async () => {
  receipts(client.world)[0].lines.unshift({ mId: 'wz-clamp', rNum: 5, pNum: 5 })
  const ctrl = await open({ rkType: '01', rksqInfo: clamps }, '扫码入库')
  await scan(ctrl, 36, 37)
  await complete(ctrl)
  await settled(ctrl.save())
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
})

test('scrap comes from its list, goes to the scrap store whole, and its application is ended', async () => {
  goto('bfrk')
  const list = await opened(bfrkCtrl)
  await list.actions(list.rows[0])[0].tap()
  const ctrl = await opened(() => wuzirukuCtrl(shownScreen()!.params))
  await settled()
  // it lay among the tools before
  expect(ctrl.draft.form.rows[0].huoweiId).toBeUndefined()
  await complete(ctrl)
  const [row] = ctrl.draft.form.rows
  ctrl.draft.found.rows = [{ ...row, mdName: 'other' }]
  await settled(ctrl.save())
  expect(await tapQuestion('取消')).toContain(`申请单中还有物资未添加：${code(10).name}`)
  expect(askedAll('POST /Material/saveRuku')).toEqual([])

  ctrl.draft.found.rows = [row]
  answer('GET /Material/updateRkStatus', silence)
  await settled(ctrl.save())
  await settled()
  answer('GET /Material/updateRkStatus')
  await tapQuestion('重试')
  expect(unit(10)).toMatchObject({ spaceId: 'cs-6', mcrMFlag: '040' })
  expect([...takenIn(client.world)]).toEqual(['02 bf-stored'])
  expect(shownScreen()?.name).toBe('bfrk')
})

test.each([
  ['arrived', 1],
  ['got lost', 2],
])(
  'scrap whose inbound %s without an answer is booked once, though its application is still listed',
  async (how, sent) => {
    const wzbfrkList = [{ mdName: code(10).name }]
    const ctrl = await open({ sqdId: 'bf-stored,', sqdType: '02', rkType: '06', wzbfrkList })
    await settled()
    await complete(ctrl)
    failOver(how === 'arrived')
    await expect(ctrl.save()).rejects.toThrow()
    await ctrl.save()
    expect([askedAll('POST /Material/saveRuku').length, unit(10)?.spaceId]).toEqual([sent, 'cs-6'])
    expect([...takenIn(client.world)]).toEqual(['02 bf-stored'])
  },
)

test('an application whose items were booked by a save that got no answer can be ended without another', async () => {
  const ctrl = await open({ ids: 'a,', sqdType: '01', rkType: '05', wzwxrkList: [{}] }, '扫码入库')
  await scan(ctrl, 36)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  await complete(ctrl)
  const { 'POST /Material/saveRuku': books } = client.answers
  answer('POST /Material/saveRuku', (...request) => (books(...request), silence()))
  await expect(ctrl.save()).rejects.toThrow()
  await ctrl.save()
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect(attached(client.world)).toMatchObject([{ aName: 'a.jpg,' }])
  expect([...takenIn(client.world)]).toEqual(['01 a'])
})

test('a tool that goes back from its inspection to its own place is known to be in store after a lost answer', async () => {
  takeOut(unit(28)!, '060')
  const ctrl = await open({ sqdId: 'jc-28,', sqdType: '03', rkType: '04' }, '扫码入库')
  await scan(ctrl, 28)
  enterInto(ctrl.draft.form, { wuziNum: '1' })
  const { 'POST /Material/saveRuku': books } = client.answers
  answer('POST /Material/saveRuku', (...request) => (books(...request), silence()))
  await expect(ctrl.save()).rejects.toThrow()
  await ctrl.save()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect([...takenIn(client.world)]).toEqual(['03 jc-28'])
})

test.each(['saveFujian', 'updateRkStatus'])(
  'an inbound is gone on with when the app has ended in its %s',
  async cut => {
    const params = { ids: 'a,', sqdType: '01', rkType: '05', wzwxrkList: [{}] }
    const ctrl = await open(params, '扫码入库')
    await scan(ctrl, 36)
    await ctrl.draft.photos.put(localFile('a.jpg'))
    await complete(ctrl)
    const step = `GET /Material/${cut}`
    answer(step, () => new Promise(() => {}))
    await settled(ctrl.save())
    answer(step)

    goto('index')
    goto('wxrk')
    await open(params)
    await settled()
    expect(attached(client.world)).toHaveLength(1)
    expect([...takenIn(client.world)]).toEqual(['01 a'])
    expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
    expect(shownScreen()?.name).toBe('wxrk')
    expect(Object.keys(localStorage).filter(key => key.startsWith('draft_'))).toEqual([])
  },
)

test('the attachments of a booked inbound are recorded once, whatever words the store has for that', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 36)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  await complete(ctrl)
  answer('GET /Material/saveFujian', () => ({ status: '0', t: '附件已保存' }))
  await settled(ctrl.save())
  expect(question()).toBeUndefined()
})

test('the attachments of a booked inbound wait until the user has logged in again', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 36)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  await complete(ctrl)
  const { 'GET /Material/saveFujian': files } = client.answers
  answer('GET /Material/saveFujian', () => new Reply(401, ''))
  await settled(ctrl.save())
  expect(question()?.title).toBe('登录已失效')
  answer('GET /Material/saveFujian', files)
  await tapQuestion('稍后')
  await tapQuestion('重试')
  await settled()
  expect(attached(client.world)).toMatchObject([{ aName: 'a.jpg,' }])
})

const repaired = {
  ids: 'a,',
  sqdType: '01',
  rkType: '05',
  wzwxrkList: [36, 37].map(serial => ({ mdName: code(serial).name })),
}
const labelsIn = ({ draft }: Ctrl) => draft.form.rows.map(row => row.mdName)

test('an item of the application that was taken out stays out when its draft is opened again', async () => {
  const ctrl = await open(repaired)
  expect(labelsIn(ctrl)).toEqual([code(36).name, code(37).name])
  expect(ctrl.draft.form.wuziNum).toBe('2')
  ctrl.draft.form.rows[0].state = true
  ctrl.chooseDelete()
  await settled()
  expect(labelsIn(await open(repaired))).toEqual([code(37).name])
})

/** These repairs, chosen together. */
const repairs = (...ids: ('a' | 'b')[]): InboundParams => ({
  ids: `${ids},`,
  sqdType: '01',
  rkType: '05',
  wzwxrkList: ids.map(id => ({ mdName: code({ a: 36, b: 39 }[id]).name })),
})
async function bookIn(params: InboundParams) {
  const ctrl = await open(params)
  await complete(ctrl)
  return ctrl.save()
}
test('repairs that were booked together by a save without an answer are ended by whoever books one of them', async () => {
  failOver()
  await expect(bookIn(repairs('a', 'b'))).rejects.toThrow()
  await bookIn(repairs('b'))
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect([...takenIn(client.world)]).toEqual(['01 a', '01 b'])
})

test('repairs are not booked once more with one that has arrived without an answer', async () => {
  for (const [id, arrives] of [
    ['a', false],
    ['b', true],
  ] as const) {
    failOver(arrives)
    await expect(bookIn(repairs(id))).rejects.toThrow()
  }
  await bookIn(repairs('a', 'b'))
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(2)
  expect([...takenIn(client.world)]).toEqual(['01 b'])
})

test('a draft comes back with the type and the cargo space that stood in it', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 36)
  await chooseWay(ctrl, '贴码入库')
  await tapQuestion('是')
  await scan(ctrl, 36)
  void ctrl.chooseHuowei(ctrl.draft.form.rows[0])
  const spaces = await picker()
  await scan(spaces, 4)
  await spaces.save()
  await settled()
  const { rkType, rows } = ctrl.draft.form
  const { huoweiId, kuquName } = rows[0]
  const again = await open()
  await again.draft.ready()
  expect(again.draft.form).toMatchObject({ rkType, rows: [{ huoweiId, kuquName }] })
})

test('repairs that name no label are counted, and are ended short only when the user says so', async () => {
  const ctrl = await open({ ids: 'a,b,', sqdType: '01', rkType: '05', wzwxrkList: [{}, {}] }, '扫码入库')
  await scan(ctrl, 36)
  await complete(ctrl)
  await settled(ctrl.save())
  expect(await tapQuestion('仍要入库')).toContain('申请单中还有物资未添加：1件')
  await settled()
  expect(asked('GET /Material/updateRkStatus')).toEqual({ sqdId: 'a,b,', sqdType: '01' })
})

test('repairs whose ids are numbers are not taken for ended ones', async () => {
  const ctrl = await open({ ...repaired, ids: '7,' }, '扫码入库')
  await complete(ctrl)
  answer('GET /Material/getWxrkJl', () => ({ status: '0', t: [{ id: 7 }] }))
  await settled(ctrl.save())
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
})

test('repairs that a colleague has taken in meanwhile are booked again only when the user says so', async () => {
  const ctrl = await open(repaired, '扫码入库')
  await complete(ctrl)
  answer('GET /Material/getWxrkJl', () => ({ status: '1' }))
  await settled(ctrl.save())
  expect(await tapQuestion('取消')).toBe('所选申请中有1个已办理入库，是否仍要入库？')
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toEqual([])
})

test('what a colleague has taken in and issued again since it was scanned is taken from its holder only when the user says so', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 31)
  await complete(ctrl)
  const belt = unit(31)!
  issue(client.world, takeIn(belt, 'cs-4'), { operater: 'u-tianjing' })
  // the next morning the draft comes back, and the store is asked about its items
  const again = await open()
  await again.draft.ready()
  await settled(again.save())
  expect(await tapQuestion('取消')).toBe(`${code(31).name}在添加后已重新出库，是否仍要入库？`)
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toEqual([])
  await settled(again.save())
  await tapQuestion('仍要入库')
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
})

test('items are taken in also where the store does not say in time who has them', async () => {
  const ctrl = await open({}, '扫码入库')
  await scan(ctrl, 31)
  await complete(ctrl)
  answer('GET /Material/materidalRkList', silence)
  await ctrl.save()
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect(toasts()).toContain('入库成功！')
  expect(toasts()).not.toContain('网络超时，请稍后再试!')
})

test('an inspection is ended with an item still away only when the user says so', async () => {
  const belts = [28, 36].map(serial => ({ mcId: unit(serial)!.mcrId, mdName: code(serial).name, useFlag: '04' }))
  answer('GET /Material/getWzJcBysIdList', () => ({ status: '0', t: [...belts, { mcId: 'back', useFlag: '06' }] }))
  const ctrl = await open({ sqdId: 'jc-28,', sqdType: '03', rkType: '04' }, '扫码入库')
  await scan(ctrl, 36)
  await complete(ctrl)
  await settled(ctrl.save())
  expect(await tapQuestion('取消')).toContain(`申请单中还有物资未添加：${code(28).name}\n`)
  await settled()
  expect(askedAll('POST /Material/saveRuku')).toEqual([])
})

test('an inbound that ended over its labels was never sent, and leaves nothing in doubt', async () => {
  const ctrl = await open({}, '贴码入库')
  ctrl.chosen.id = 'wz-belt'
  for (const serial of [41, 42]) {
    await scan(ctrl, serial)
    await ctrl.addWzNum()
  }
  await scan(ctrl, 36, 37)
  await complete(ctrl)
  const key = 'GET /Material/saveCodeRelation'
  const { [key]: binds } = client.answers
  // on a weak signal another label goes without an answer each time
  const lose = (...serials: number[]) =>
    answer(key, (sent, ...call) =>
      serials.some(serial => code(serial).id === sent.cId) ? silence() : binds(sent, ...call),
    )
  lose(41, 36)
  await expect(ctrl.save()).rejects.toThrow()
  lose(42, 37)
  await ctrl.save()
  expect([36, 37, 41, 42].map(serial => unit(serial)?.useFlag)).toEqual(['06', '06', '06', '06'])
})

test('one tap scans item after item', async () => {
  const ctrl = await open({}, '扫码入库')
  const shown = [36, 37].map(labelText)
  client.script['BarcodeScanner scan'] = () => ({ text: shown.shift() ?? '' })
  vi.useFakeTimers()
  void ctrl.saoma()
  await vi.advanceTimersByTimeAsync(1000)
  vi.useRealTimers()
  await settled()
  expect(labelsIn(ctrl)).toEqual([code(36).name, code(37).name])
})

test('an item of the application that could not be looked up is brought by another try', async () => {
  const key = 'GET /Material/getEwmIdByDname'
  const { [key]: finds } = client.answers
  answer(key, (sent, ...call) => (sent.dName === code(36).name ? silence() : finds(sent, ...call)))
  const ctrl = await open(repaired)
  await settled()
  expect(labelsIn(ctrl)).toEqual([code(37).name])
  answer(key, finds)
  await tapQuestion('重试')
  await settled()
  expect(labelsIn(ctrl)).toEqual([code(37).name, code(36).name])
})

test('the photos of an inbound that filled its receipt, and whose answer got lost, are recorded later', async () => {
  const ctrl = await open({ rkType: '01', rksqInfo: clamps }, '无码入库')
  ctrl.chosen.id = 'wz-clamp'
  await ctrl.addWzNum()
  await ctrl.addWzNum()
  await ctrl.draft.photos.put(localFile('a.jpg'))
  await complete(ctrl)
  receiptLine(client.world, 'rk-1', 'wz-clamp')!.rNum = 2
  failOver()
  await expect(ctrl.save()).rejects.toThrow()
  const again = await open({ rkType: '01', rksqInfo: clamps })
  await tapThrough(again.save, '已经成功')
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
  expect(attached(client.world)).toMatchObject([{ aName: 'a.jpg,' }])
})

test('only a new label that is refused stops the inbound, and a lost save does not bind again', async () => {
  const ctrl = await open({}, '贴码入库')
  ctrl.chosen.id = 'wz-belt'
  await scan(ctrl, 36, 42)
  await ctrl.addWzNum()
  await complete(ctrl)
  answer('GET /Material/saveCodeRelation', () => '绑定失败')
  void ctrl.save()
  await told(`${code(42).name}：绑定失败`)

  answer('GET /Material/saveCodeRelation', ({ cId }) => (cId === code(42).id ? 'sucess' : '绑定失败'))
  answer('POST /Material/saveRuku', silence)
  await expect(ctrl.save()).rejects.toThrow()
  await settled()
  await settled(ctrl.save())
  expect(sheet()).toHaveLength(2)
  expect(askedAll('GET /Material/saveCodeRelation')).toHaveLength(3)
  expect(askedAll('POST /Material/saveRuku')).toHaveLength(1)
})

test('the picker keeps the cargo space when its area is taken once more', async () => {
  goto('chooseHuowei', { mIds: ['none'], rkType: '01' })
  const spaces = await picker()
  await scan(spaces, 5)
  const chosen = { ...spaces.place }
  for (const field of spaces.fields().slice(0, 2)) field.changed!(spaces.place)
  await settled()
  expect(spaces.place).toEqual(chosen)
})

test('the picker takes a scanned cargo space of its own store, and asks before it is left without one', async () => {
  goto('chooseHuowei', { mIds: ['none'], rkType: '01' })
  const spaces = await picker()
  expect(toasts()).toContain('无推荐货位')
  expect(asked('GET /Material/findAreaList')).toEqual({ bfCheck: '0', userId: 'u-tianjing', wzRkType: '01' })
  await scan(spaces, 6)
  await told('该货位不可用')
  void spaces.save()
  await tapQuestion('确认')
  expect(shownScreen()?.name).toBe('chooseHuowei')
  await scan(spaces, 4)
  answer('GET /Material/findByCodeList', () => ({ status: '1' }))
  await scan(spaces, 2)
  await told('请选择当前登录人所属站点下的货位')
  expect(spaces.place).toEqual({ mwaId: 'area-2', msId: 'shelf-3', spaceId: 'cs-4' })
})
