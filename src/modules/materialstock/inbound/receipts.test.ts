/*
 * Drives the controllers of the purchase receipts and of the sub-material top-up against a demo
 * server whose state lies in `client.world`. A test scripts the scanner, puts silence, a refusal
 * or a 500 in place of an answer, and then checks the questions, the sheets and the requests that
 * were sent. Calling `answer` with the key alone brings the working answer back. Colleagues are
 * played by changing the world after a form was opened, so that the form's numbers are out of date
 * when it saves.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Reply } from '../../../../demo/answers'
import { receiptLine, receipts } from '../../../../demo/materials/receipts'
import { code, issue, labelText, unitByCode } from '../../../../demo/materials/stock'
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
  unconfirmed,
} from '../../../../test/client'
import { endClient, open as openForm } from '../../../../test/forms'
import { type Aside, goto, stack } from '@/core/screens'
import { draftsNamed, openDraft } from '@/kit/saving/keptDraft'
import { enterInto } from '@/kit/form/entries'
import { rkgllbCtrl } from './rkgllb'
import { rkSqCtrl } from './rkSq'
import { rksqdmxCtrl } from './rksqdmx'
import { subRkCtrl } from './subRk'

beforeEach(() => {
  signIn('tianjing')
  goto('rkgllb')
})
/**
 * Lets the work run until it settles, then confirms the open question and compares its text. A
 * rejection is swallowed, as what counts here is what the user was told. With `undefined` it reads
 * the next question of work that is already under way.
 */
async function told(work: unknown, text: string) {
  await settled(Promise.resolve(work).catch(() => {}))
  expect(await tapQuestion('确定')).toBe(text)
}

test('the conditions travel from the first search on, also to the other tab', async () => {
  const key = 'POST /MeterialCKrecord/getCgrkList'
  const ctrl = await opened(rkgllbCtrl)
  expect(asked(key)).toEqual({ userId: 'u-tianjing', pFlag: "'01','02'", pageNo: '1', pageSize: '5' })
  ctrl.filter!.form.cgLeaderName = '孙'
  await ctrl.filter!.search()
  expect(asked(key)).toMatchObject({ cgLeaderName: '孙' })
  await ctrl.show("'03'")
  // `rootName` is empty here but was absent from the first request: once a search has been made,
  // the filter's blank conditions are sent too.
  expect(asked(key)).toMatchObject({ pFlag: "'03'", cgLeaderName: '孙', rootName: '' })
  expect(ctrl.rows.map(row => row.id)).toEqual(['rk-0'])
})

test('a pushed receipt asks its first page as 0, and hands on what is left of a line', async () => {
  Object.assign(receipts(client.world)[0].lines[0], { rNum: 10, pNum: 4 })
  // Just the part before the comma may reach the server as `rId`.
  const ctrl = await opened(() => rksqdmxCtrl({ item: 'rk-1,more' }))
  expect(asked('POST /MeterialCKrecord/getrkApplicationFormDetail')).toMatchObject({ rId: 'rk-1', pageNo: '0' })
  await ctrl.actions(ctrl.rows[0])[0].tap()
  // Of 10 applied for, 4 are in store, so 6 are handed on. The list's own row must keep its 10, or
  // a second tap would subtract the 4 again.
  expect(shownScreen()).toMatchObject({ name: 'wuziruku', params: { rkType: '01', rksqInfo: { rNum: 6 } } })
  expect(ctrl.rows[0].rNum).toBe(10)

  // a line whose list could not be renewed is asked for again: some of it may be in store by now
  const key = 'POST /MeterialCKrecord/getrkApplicationFormDetail'
  answer(key, silence)
  await ctrl.list.renew().catch(() => {})
  // The row on the screen still says 4 in store, which would give 6. Just a fresh request can
  // arrive at 10 - 7 = 3.
  receipts(client.world)[0].lines[0].pNum = 7
  answer(key)
  await ctrl.actions(ctrl.rows[0])[0].tap()
  expect(shownScreen()).toMatchObject({ params: { rksqInfo: { rNum: 3 } } })
})

test('a receipt is checked, kept through a failure, and left when it has been reviewed meanwhile', async () => {
  goto('rkSq')
  const ctrl = await opened(() => rkSqCtrl({ id: 'rk-1', applyTime: '2026-03-04 10:00:00' }))
  const count = (rNum: string) => enterInto(ctrl.form.materialLists[1], { rNum })
  // The checks come one at a time: the count is refused before the missing remark is mentioned.
  count('-1')
  await told(ctrl.save(), '请填写申请数量！')
  count('4')
  await told(ctrl.save(), '请填写申请备注！')
  enterInto(ctrl.form, { remark: '改', applyTime: '2026-03-04' })
  answer('POST /Material/saveRkSq', silence)
  await told(ctrl.save(), '网络错误！')
  const me = 'u-tianjing'
  expect(askedAll('POST /Material/saveRkSq')[0].json).toMatchObject({
    materialRkRequisition: {
      id: 'rk-1',
      applicantId: me,
      cgLeaderId: me,
      applyTime: '2026-03-04',
      mCode: 'CG20260002',
    },
    materialRkRequisitionInfoList: [{ infoName: '悬垂线夹', materialDw: '套' }, { rNum: 4 }, {}],
  })

  answer('POST /Material/saveRkSq')
  // The save is refused while the receipt can still be read as not reviewed, so the message stays
  // general and the form stays open.
  answer('GET /Material/getRkSqInfo', () => ({ status: '1' }))
  await told(ctrl.save(), '保存失败！')
  answer('GET /Material/getRkSqInfo')
  // With one piece in store the receipt counts as reviewed. The same save now names that reason
  // and leads back to the list.
  receipts(client.world)[0].lines[0].pNum = 1
  await settled(ctrl.save())
  expect(question()?.text).toBe('保存失败，该申请单已审核！')
  expect(shownScreen()?.name).toBe('rkgllb')
})

test('a receipt takes no number that a colleague has used while it was written', async () => {
  const ctrl = await opened(() => rkSqCtrl())
  const mCode = ctrl.form.materialCode
  const lines = [{ mId: 'wz-clamp', infoName: '悬垂线夹', rNum: 2 }]
  const json = {
    materialRkRequisition: { mCode, applicantId: 'u-sunhao', applyTime: '2026-03-04', remark: '消缺备品' },
    materialRkRequisitionInfoList: lines,
  }
  // Calls the demo server's handler directly, so the colleague's receipt takes the number that the
  // open form already shows.
  void client.answers['POST /Material/saveRkSq']({}, client.world, { json } as never)
  enterInto(ctrl.form, { remark: '秋检备品', materialLists: lines })
  await ctrl.save()
  const numbers = receipts(client.world).map(receipt => receipt.mCode)
  expect(new Set(numbers).size).toBe(numbers.length)
  expect(receipts(client.world)[0].remark).toBe('秋检备品')
})

test('a box is not topped up with what a colleague has taken in meanwhile', async () => {
  const { ctrl } = openScreen(() => subRkCtrl({ rId: 'rk-1', mId: 'wz-bolts', rNum: 70, pNum: 0 }))
  client.script['BarcodeScanner scan'] = { text: labelText(21) }
  await ctrl.scanMaterial()
  ctrl.form.rkNum = '70'
  // The form was opened with 70 to come in, and now 70 - 20 = 50 are left. The refusal follows the
  // user's confirmation, and no booking may have been sent.
  receiptLine(client.world, 'rk-1', 'wz-bolts')!.pNum = 20
  await told(ctrl.save(), '当前库存：50\n入库数量：70')
  await told(undefined, '物资数量应小于待入库数量：50')
  expect(askedAll('POST /Material/saveSubMaterial')).toEqual([])
})

test('sub-materials are topped up on the scanned item alone, and a failed look-up does not hide that', async () => {
  const { ctrl } = openScreen(() => subRkCtrl({ rId: 'rk-1', mId: 'wz-bolts', rNum: 12, pNum: 5 }))
  const showing = (serial: number) => (client.script['BarcodeScanner scan'] = { text: labelText(serial) })
  showing(2)
  await told(ctrl.scanCargo(), '货位可用，请扫描物资二维码')
  expect(ctrl.form.saveCheck).toBe(true)
  showing(11)
  await told(ctrl.scanMaterial(), '当前物资不可用')
  showing(21)
  await ctrl.scanMaterial()
  client.script['BarcodeScanner scan'] = {}
  await told(ctrl.scanMaterial(), '您扫描的二维码无法识别')
  // The box scanned just before is given up when the next code cannot be read, and `saveCheck` is
  // back at true as it was before any box was accepted.
  expect(ctrl.form.saveCheck).toBe(true)
  showing(21)
  await ctrl.scanMaterial()
  // Keeps the working handler, so that it can be put back after the one look-up that is to fail.
  const { 'GET /Material/getSubMaterialInfo': works } = client.answers
  answer('GET /Material/getSubMaterialInfo', silence)
  showing(22)
  await ctrl.scanMaterial().catch(() => {})
  answer('GET /Material/getSubMaterialInfo', works)
  showing(2)
  await told(ctrl.scanCargo(), '货位可用，请扫描物资二维码')
  expect(ctrl.form.saveCheck).toBe(true)
  showing(21)
  await ctrl.scanMaterial()
  // The first three are not positive whole numbers. The last is one, but exceeds the 12 - 5 = 7
  // that are still to come in.
  for (const rkNum of ['0', '-1', '1.5', '8']) {
    ctrl.form.rkNum = rkNum
    await told(ctrl.save(), rkNum === '8' ? '物资数量应小于待入库数量：7' : '物资数量为正整数')
  }
  // Leading zeros are accepted: the question shows 7.
  ctrl.form.rkNum = '007'
  answer('POST /Material/saveSubMaterial', () => ({ status: '1' }))
  await told(ctrl.save(), '当前库存：50\n入库数量：7')
  await told(undefined, '请确认参数')
  expect(ctrl.form.saveCheck).toBe(true)
  answer('POST /Material/saveSubMaterial')
  // The refused booking has set `saveCheck` again, so the box has to be scanned once more before
  // the next save.
  await ctrl.scanMaterial()
  // The stock cannot be read after the booking, so the 57 in the message has to come from the 50
  // read at the scan plus the 7 booked.
  answer('GET /Material/getSubMaterialInfo', silence)
  await told(ctrl.save(), '当前库存：50\n入库数量：7')
  await told(undefined, '当前库存数为:57')
  expect(shownScreen()).toMatchObject({ name: 'rksqdmx', params: { item: { id: 'rk-1' } } })
})

test('a number that was booked does not come back', async () => {
  const params = { item: { rksqInfo: { rId: 'rk-1', mId: 'wz-bolts', rNum: 12 } } }
  const screen = { as: 'tianjing', state: 'subRk', params, fill() {}, entered() {} } as const
  const topUp = { ...screen, open: () => subRkCtrl(params.item.rksqInfo) }
  const { ctrl } = await openForm(topUp)
  client.script['BarcodeScanner scan'] = { text: labelText(21) }
  await ctrl.scanMaterial()
  ctrl.form.rkNum = '3'
  await settled(ctrl.save())
  await tapQuestion('确定')
  expect(question()?.title).toBe('入库成功')
  // The client ends while the success message is still unanswered, so the kept number must be gone
  // before the user confirms it.
  endClient()
  expect((await openForm(topUp)).ctrl.form.rkNum).toBe('')
})

test('a top-up that did not get through keeps its box where the next code cannot be read', async () => {
  const params = { item: { rksqInfo: { rId: 'rk-1', mId: 'wz-bolts', rNum: 12 } } }
  const screen = { as: 'tianjing', state: 'subRk', params, fill() {}, entered() {} } as const
  const { ctrl } = await openForm({ ...screen, open: () => subRkCtrl(params.item.rksqInfo) })
  client.script['BarcodeScanner scan'] = { text: labelText(21) }
  await ctrl.scanMaterial()
  ctrl.form.rkNum = '3'
  client.network = 'none'
  await told(ctrl.save(), '当前库存：50\n入库数量：3')
  await tapSheet('修改这条')
  client.script['BarcodeScanner scan'] = {}
  await told(ctrl.scanMaterial(), '上次的内容还没有提交，重新扫码后不再保留，确定吗？')
  await told(undefined, '您扫描的二维码无法识别')
  // Here `saveCheck` stays false and the stock of 50 is still shown: unlike an ordinary failed
  // scan, this one must not drop the box whose top-up is unsent.
  expect([ctrl.form.saveCheck, ctrl.facts.value.at(-1)]).toEqual([false, ['当前库存', 50]])
})

/** Tops up a box, and reads on until nothing more is said. */
async function topUp(serial: number, rkNum: string) {
  const params = { item: { rksqInfo: { rId: 'rk-1', mId: 'wz-bolts', rNum: 70 } } }
  const { ctrl } = await openForm({
    as: 'tianjing',
    state: 'subRk',
    params,
    open: () => subRkCtrl(params.item.rksqInfo),
    fill() {},
    entered() {},
  })
  client.script['BarcodeScanner scan'] = { text: labelText(serial) }
  await ctrl.scanMaterial()
  ctrl.form.rkNum = rkNum
  // A save that fails over its answer may reject; the tests go by the sheet that follows.
  await settled(ctrl.save().catch(() => {}))
  await tapQuestion('确定')
  await settled()
}
/** The next top-up arrives, and the server fails over its answer. */
function failOver() {
  const key = 'POST /Material/saveSubMaterial'
  const { [key]: books } = client.answers
  answer(key, (...request) => {
    books(...request)
    // Put back during the call itself, so that one booking goes through unanswered and the next is
    // answered normally.
    answer(key, books)
    return new Reply(500)
  })
}

test('where nobody knows whether sub-materials were booked, the keeper reads what is in store by now', async () => {
  failOver()
  await topUp(22, '20')
  await tapSheet('再查一次')
  expect(unconfirmed().at(-1)?.text).toContain('提交前库存 40，现在库存 60')
  // he needs twenty more
  await tapSheet('没有成功，再次提交')
  // The first 20 did arrive (40 + 20 = 60), so booking once more gives 80, still within the 70 of
  // the line.
  await told(undefined, '当前库存数为:80')
})

test('a top-up that has arrived is not booked once more where as many have been issued since', async () => {
  failOver()
  await topUp(22, '20')
  // Issuing 20 brings the stock from 60 back to 40, as if nothing had been booked. What the line
  // still lacks, 70 before and 50 now, shows that the top-up arrived.
  issue(client.world, unitByCode(client.world, code(22).id)!, { operater: 'u-sunhao', sub: true, count: 20 })
  await tapSheet('再查一次')
  expect(unconfirmed().at(-1)?.text).toContain('提交前待入库 70，现在待入库 50')
  expect(askedAll('POST /Material/saveSubMaterial')).toHaveLength(1)
})

test('a box whose save got no answer is not counted twice, and raises no question at another box', async () => {
  failOver()
  await topUp(21, '3')
  await tapSheet('先做别的')
  await topUp(22, '3')
  // The stock of 40 plus 3, with no question about the other box in between.
  await told(undefined, '当前库存数为:43')
  await topUp(21, '3')
  await tapSheet('已经成功')
  await told(undefined, '上次提交的内容已保存，本次内容没有提交，请核对。')
  // One request for each box. The third top-up was not sent, because the user declared the earlier
  // one for that box successful.
  expect(askedAll('POST /Material/saveSubMaterial')).toHaveLength(2)
})

test('a receipt that never arrived is not taken for the next, which got its number and has the same remark', async () => {
  const key = 'POST /Material/saveRkSq'
  answer(key, silence)
  // The first receipt gets no answer and is put aside; the second, with the same content, is
  // saved.
  for (const isFirst of [true, false]) {
    goto('rkSq')
    const { ctrl, leave } = openScreen(() => rkSqCtrl(), stack.at(-1)!.life)
    await settled()
    enterInto(ctrl.form, { remark: '秋检备品', materialLists: [{ mId: 'wz-clamp', infoName: '悬垂线夹', rNum: 2 }] })
    await settled(ctrl.save())
    if (isFirst) await tapSheet('先做别的')
    leave()
    answer(key)
    // Ten minutes pass between the two attempts.
    vi.setSystemTime(Date.now() + 600_000)
  }
  expect(toasts()).toEqual(['保存成功！'])
  openDraft(draftsNamed('left')[0] as Aside)
  openScreen(() => rkSqCtrl(), stack.at(-1)!.life)
  await settled()
  // The stored receipt with the same remark is put before the user, who may say that it is not his
  // and submit again. It must not settle the draft by itself.
  expect(sheet()).toEqual([expect.stringContaining('秋检备品'), '不是，再次提交', '先做别的'])
})
