import { expect, test, vi } from 'vitest'
import { daysFrom, formatDay } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { locals } from '@/core/locals'
import { outbox } from '@/core/outbox'
import { goto, stack } from '@/core/screens'
import { draftsNamed, keyOf } from '@/kit/saving/keptDraft'
import { enterInto } from '@/kit/form/entries'
import { storeTowers } from '@/domain/local/towers'
import { formsLeft } from '@/domain/local/waiting'
import { files } from '@/plugins/files'
import type { SearchParams } from '@/domain/classification/serchKeys'
import { Reply } from '../../../../demo/answers'
import { becameDefect } from '../../../../demo/detection/problems'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  halfAMinutePasses,
  localFile,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { choices, tapChoice } from '../../../../test/choices'
import { type DefectReportParams, defectsReportYJCtrl } from './defectsReportYJ'
import { serchKeysYJCtrl } from './serchKeysYJ'

const insert = 'POST /recordYJ/insertDangerous'
const copy = 'POST /olvuScribblings/insertFileMsgByssjId2'
const item = { id: 'l-qd-003', towerName: '220kV泉东线003号杆塔' }
const qxItem = { id: 'l-qd-039', towerName: '220kV泉东线#039', problemId: 'wt-HWJC-1', imgUrls: '/a.jpg|/b.jpg' }
type Report = ReturnType<typeof defectsReportYJCtrl>

async function open(params: DefectReportParams) {
  signIn('liwei', { om: true })
  goto('index')
  goto('defectsReportYJ', params)
  return shownReport()
}
async function shownReport() {
  const { params, life } = stack.at(-1)!
  const screen = openScreen(() => defectsReportYJCtrl(params), life)
  await settled()
  return screen
}
async function search(ctrl: Report) {
  ctrl.draft.entered.keys = ' 伞裙  破损 '
  void ctrl.setKeys()
  const page = await opened(() => serchKeysYJCtrl(shownScreen()!.params as SearchParams))
  return page
}
async function fill(ctrl: Report) {
  enterInto(ctrl.draft.form, { recordRemarks: 'B相 破损', more: { phase: '2', dangerCheckType: '1' } })
  const page = await search(ctrl)
  page.select(page.groups[0].entries[1])
  await settled()
}
/** Taps the button, and answers what the screen says to it. */
async function said(ctrl: Report) {
  await settled(ctrl.next())
  return feedback.overlays.at(-1)?.text
}
const asksForMore = () => expect.poll(() => question()?.text).toBe('是否继续上报？')

test('a defect that was begun at a tower waits for whoever opens the form from the menu', async () => {
  const { ctrl: first, leave } = await open({ item })
  await fill(first)
  leave()
  const { begun } = (await open({})).ctrl
  expect(begun.rows.map(({ towerName }) => towerName)).toEqual([item.towerName])
  begun.rows[0].goOn()
  const { draft } = (await shownReport()).ctrl
  expect(draft).toMatchObject({ id: first.draft.id, form: { recordRemarks: 'B相 破损', tower: { id: item.id } } })
})

test('a defect goes out once with its six levels; the next keeps the tower and the check type alone', async () => {
  const { ctrl } = await open({ item })
  await fill(ctrl)
  expect(asked('GET /danger/getDangerInfoBykeys')).toEqual({ keys: '伞裙,破损,' })
  expect(ctrl.noOpen.value).toBe(false)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  const { id } = ctrl.draft
  expect(asked('POST /image/upload')).toMatchObject({ type: 'fxsb', opid: id })
  void ctrl.next()
  void ctrl.next()
  await asksForMore()
  expect(askedAll(insert)).toHaveLength(1)
  expect(asked(insert)).toMatchObject({
    id,
    recordTower: item.id,
    sdssstr: encodeURI('线路本体'),
    sdsbstr: encodeURI('瓷绝缘子'),
    sbbjstr: encodeURI('伞裙'),
    fxbx: 'k-0-1',
    dangerRange: '3',
    recordRemarks: encodeURI('B相 破损'),
    phase: '2',
    sizeType: '',
    problemId: '',
  })
  expect(question()?.title).toBe('缺陷上报')
  await tapQuestion('确认')
  const { tower, more, entity, keys } = ctrl.draft.form
  expect(tower?.id).toEqual(item.id)
  expect(more).toEqual({ dangerCheckType: '1' })
  expect(entity).toEqual({})
  expect(keys).toBe('')
  expect(ctrl.draft.photos.photos).toEqual([])
  expect(ctrl.draft.id).not.toBe(id)
})

test('the first gap is said, and a photo that did not go up follows', async () => {
  const { ctrl } = await open({})
  expect(await said(ctrl)).toBe('请选择杆塔！')
  ctrl.draft.entered.tower = item
  expect(await said(ctrl)).toBe('请选择部件！')
  await fill(ctrl)
  expect(await said(ctrl)).toBe('请拍摄照片！')
  answer('POST /image/upload', failure)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  const { id } = ctrl.draft
  await settled(ctrl.next())
  expect(asked(insert)?.id).toEqual(id)
  expect(outbox.entries).toHaveLength(1)
})

test("a detection's photos are copied once, also over a second visit, and not to the next record", async () => {
  const first = await open({ item: null, qxItem })
  expect(asked(copy)).toEqual({ imgUrls: qxItem.imgUrls, opId: first.ctrl.draft.id })
  first.leave()
  // no list leads to it again
  expect(formsLeft()).toMatchObject([{ wayBack: { state: 'defectsReportYJ', params: { qxItem } } }])
  // also where an older client has kept it: as good for its day alone
  const [{ name, ...kept }] = draftsNamed('')
  locals.setObject(keyOf(name), { ...kept, day: formatDay(daysFrom(new Date(), -1)), expires: true })
  expect(formsLeft()).toHaveLength(1)
  const { ctrl } = await open({ item: null, qxItem })
  expect(ctrl.draft.photos.photos.map(photo => photo.preview)).toEqual(
    ['a', 'b'].map(name => `http://demo.test/static/${name}.jpg`),
  )
  await fill(ctrl)
  void ctrl.next()
  await asksForMore()
  expect(asked(insert)).toMatchObject({ id: asked(copy)!.opId, recordTower: qxItem.id, problemId: qxItem.problemId })
  await tapQuestion('取消')
  expect(shownScreen()?.name).toBe('defectsReportYJ')
  expect(ctrl.page.view).toBe('defects')
  expect(ctrl.draft.form.tower).toBeUndefined()
  expect(askedAll(copy)).toHaveLength(1)
  expect(ctrl.draft.photos.photos).toEqual([])
  expect(ctrl.lists.rows[0].recordRemarks).toBe('B相 破损')
})

test.each([
  ['at the first try', 0],
  ['after a try that got no answer', 1],
])('a problem that a colleague has reported is not reported a second time unasked, %s', async (_when, tries) => {
  const { ctrl } = await open({ item: null, qxItem })
  await fill(ctrl)
  answer(insert, silence)
  if (tries) await expect(ctrl.next()).rejects.toThrow()
  becameDefect(client.world, qxItem.problemId)
  halfAMinutePasses()
  void ctrl.next()
  await expect.poll(() => question()?.text).toBe('该问题已生成缺陷或已忽略，仍要提交吗？')
  await tapQuestion('取消')
  expect(askedAll(insert)).toHaveLength(tries)
  expect(ctrl.draft.form.recordRemarks).toBe('B相 破损')
})

test.each([1, 2])(
  "report %i after a detection's defect is an ordinary one at the tower, and found again",
  async next => {
    const first = await open({ item: null, qxItem })
    for (let sent = 0; sent < next; sent++) {
      await fill(first.ctrl)
      await first.ctrl.draft.photos.put(localFile(`${sent}.jpg`))
      enterInto(first.ctrl.draft.form.more, { dangerCheckType: '2' })
      void first.ctrl.next()
      await asksForMore()
      await tapQuestion('确认')
    }
    expect(first.ctrl.draft.form.tower?.problemId).toBeUndefined()
    enterInto(first.ctrl.draft.form, { recordRemarks: '螺栓松动' })
    await settled()
    first.leave()
    const { ctrl } = await open({ item: { ...item, id: qxItem.id } })
    expect(ctrl.draft.form).toMatchObject({ recordRemarks: '螺栓松动', more: { dangerCheckType: '2' } })
  },
)

test('the defect of a detection without photos waits on the home too, before its first entry', async () => {
  ;(await open({ item: null, qxItem: { ...qxItem, imgUrls: undefined } })).leave()
  expect(formsLeft()).toMatchObject([{ wayBack: { state: 'defectsReportYJ' } }])
  const { ctrl } = await open({ item: null, qxItem: { ...qxItem, imgUrls: undefined } })
  expect(ctrl.draft.resumed).toBe(false)
})

test('the defect of a detection that is reported in the office lies at its tower', async () => {
  await storeTowers('o-1', [{ id: qxItem.id, jdgps: '117.211', wdgps: '36.66' }])
  const { ctrl } = await open({ item: null, qxItem })
  await fill(ctrl)
  void ctrl.next()
  await asksForMore()
  expect(asked(insert)).toMatchObject({ recordJdGps: '117.211', recordWdGps: '36.66' })
})

test.each([
  ['did not complete the place', () => new Reply(504)],
  ['has not completed the place yet', () => new Promise<never>(() => {})],
])('so it does on all maps, also where the server %s', async (_, getPosition) => {
  await storeTowers('o-1', [{ id: qxItem.id, jdgps: '117.211', wdgps: '36.66', longitudeBaidu: '117.224' }])
  answer('GET /Location/getPosition', getPosition)
  const { ctrl } = await open({ item: null, qxItem })
  await fill(ctrl)
  void ctrl.next()
  await asksForMore()
  expect(asked(insert)).toMatchObject({ recordJdGps: '117.211', recordJdBaidu: '117.224' })
})

test("a detection's defect for which he chooses another tower does not lie at the first", async () => {
  await storeTowers('o-1', [{ id: qxItem.id, jdgps: '117.211', wdgps: '36.66' }])
  const { ctrl } = await open({ item: null, qxItem })
  await fill(ctrl)
  enterInto(ctrl.draft.form, { tower: item })
  void ctrl.next()
  await asksForMore()
  expect(asked(insert)).toMatchObject({ recordTower: item.id, recordJdGps: expect.not.stringMatching('117.211') })
})

test("a report that was begun at the tower before outlives a detection's defect", async () => {
  const earlier = await open({ item: { ...item, id: qxItem.id } })
  enterInto(earlier.ctrl.draft.form, { recordRemarks: '基础积水' })
  await settled()
  earlier.leave()
  const { ctrl } = await open({ item: null, qxItem })
  await fill(ctrl)
  void ctrl.next()
  await asksForMore()
  await tapQuestion('取消')
  expect(ctrl.draft.form).toMatchObject({ recordRemarks: '基础积水', tower: { id: qxItem.id } })
})

test("a detection's photos are filed at the latest with the record, where the form was opened without signal", async () => {
  client.network = 'none'
  const { ctrl } = await open({ item: null, qxItem })
  client.network = 'wifi'
  await fill(ctrl)
  void ctrl.next()
  await asksForMore()
  expect(asked(copy)).toEqual({ imgUrls: qxItem.imgUrls, opId: asked(insert)!.id })
})

test("a detection's photos whose answer got lost are not filed a second time with the record", async () => {
  answer(copy, silence)
  const { ctrl } = await open({ item: null, qxItem })
  await fill(ctrl)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  void ctrl.next()
  await asksForMore()
  expect(askedAll(copy)).toHaveLength(1)
})

test('who corrects the tower of a report that he comes back to reads that its photos name the other one', async () => {
  const first = await open({ item })
  await settled(first.ctrl.draft.photos.put(localFile('a.jpg'), { source: 'camera' }))
  await tapQuestion('取消')
  first.leave()
  // the photo has gone up, and is not on the phone any more
  vi.spyOn(files, 'preview').mockRejectedValue(new Error())
  const { ctrl } = await open({ item })
  void ctrl.page.chooseTower()
  await expect.poll(choices).toBeTruthy()
  await tapChoice('220kV泉东线002号杆塔')
  await tapQuestion('删除重拍')
  await settled()
  expect(ctrl.draft).toMatchObject({ form: { tower: { id: 'l-qd-002' } }, photos: { photos: [] } })
  expect(asked('POST /danger/deletePicNew')).toBeTruthy()
})

test('who has walked on after a report is offered the towers there, and his next one has the place', async () => {
  const { ctrl } = await open({})
  ctrl.draft.entered.tower = item
  await fill(ctrl)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  void ctrl.next()
  await asksForMore()
  await tapQuestion('取消')
  client.fix = { ...client.fix, longitude: 117.06 }
  ctrl.page.report()
  // the photo is there before the phone knows where it is
  await ctrl.draft.photos.put(localFile('b.jpg'))
  await settled(ctrl.page.chooseTower())
  await tapChoice(choices()![0])
  await fill(ctrl)
  void ctrl.next()
  await asksForMore()
  expect(asked(insert)?.recordJdGps).toBe('117.06')
})

test('a refusal keeps the form, and a lost answer makes no second record', async () => {
  const { ctrl } = await open({ item })
  await fill(ctrl)
  await ctrl.draft.photos.put(localFile('a.jpg'))
  answer(insert, () => ({ status: '1', flag: '保存失败' }))
  await ctrl.next()
  expect({ toasts: toasts(), photos: ctrl.draft.photos.photos.length }).toEqual({ toasts: ['保存失败'], photos: 1 })
  loseAnswers(insert)
  await ctrl.next().catch(() => {})
  void ctrl.next()
  await asksForMore()
  await tapQuestion('取消')
  expect({ sent: askedAll(insert).length, screen: shownScreen()?.name }).toEqual({ sent: 2, screen: 'index' })
})

test('words that match nothing leave the entries found before, and stay with the form', async () => {
  const { ctrl } = await open({ item })
  const page = await search(ctrl)
  page.text = '没有这个'
  await page.query()
  page.select(page.groups[0].entries[0])
  await settled()
  expect(ctrl.draft.form).toMatchObject({ keys: '没有这个', entity: { fxbx_value_str: '伞裙破损1片' } })
})
