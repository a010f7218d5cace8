import { beforeEach, expect, test, vi } from 'vitest'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import { downloadPartLibrary, localLibrary } from '@/domain/acceptance/localLibrary'
import { chosenParts, keptYsDefects, partTypes, saveYsDefect } from '@/domain/local/acceptance'
import { recordsBegun, recordsWaiting } from '@/domain/local/waiting'
import { dangerFiles, type LocalDanger, markDangerPosted, myDangers } from '@/domain/local/dangers'
import { newTowers, towers } from '@/domain/local/towers'
import { unwatched } from '@/kit/download/download'
import { fill } from '@/kit/form/fields'
import { ysDefects } from '../../../../demo/acceptance/defects'
import { recordFiles } from '../../../../demo/risk/dangers'
import {
  answer,
  asked,
  askedAll,
  client,
  localFile,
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
import { download } from '../../../../test/downloads'
import { labels, tapButton } from '../../../../test/lists'
import { mayChange } from './keptDefect'
import { myDangerRecord_offlineCtrl } from './myDangerRecord_offline'
import { myDangerUpdate_offlineCtrl } from './myDangerUpdate_offline'
import { uploadDefects } from './upload'
import { ysdangerReport_offlineCtrl } from './ysdangerReport_offline'

const [file, post] = ['POST /lineReYs/uploadYsDangerImages', 'POST /lineReYs/saveOfflineDanger']
const noticed = () => feedback.overlays.findLast(({ still }) => still)?.text
const steel = {
  sbbj: 'pt1',
  sbbjstr: '杆塔',
  sdsb: 'pt1k1',
  sdsbstr: '塔身',
  fxlx: 'b,a',
  fxlxstr: 'B腿,A腿',
  fxbx: 'l',
  fxbxstr: '塔材',
}
beforeEach(() => {
  signIn('yangfan')
  goto('offlineIndex')
})

async function report() {
  await download.towers('o-2')
  const item = await towers.one({ id: 'l-ds-003' })
  const { editor, next } = openScreen(() => ysdangerReport_offlineCtrl({ item })).ctrl
  return { draft: editor.draft, next }
}
async function saved(next: Promise<unknown>, goOn: string) {
  await vi.waitFor(() => expect(question()?.text).toBe('是否继续上报？'))
  await tapQuestion(goOn)
  await next
}
/** A submitted defect with a voice note and a photo. */
async function kept(id: string, more: Partial<LocalDanger> = {}) {
  const place = { recordTower: 'l-ds-003', recordLine: 'l-ds', recordLineName: '东山线', towerNo: '003' }
  const parts = { SBBJ: 'pt1', SBBJSTR: '杆塔', SDSB: 'pt1k1', FXLX: 'b,a', FXLXSTR: 'B腿,A腿' }
  const record = {
    id,
    dangerRange: '2',
    startTimeStr: '2026-12-26 09:00:00',
    recordFinishRemarks: '东山线003塔身(A)松动',
  }
  const row = (name: string) => ({
    id: `${id}-${name}`,
    record_id: id,
    filepath: localFile(`${id}.${name}`),
    order_num: 0,
  })
  const files = [
    { ...row('amr'), type: '2', millisecond: '4' },
    { ...row('jpg'), type: '1', show: '1' },
  ]
  await saveYsDefect({ ...record, ...place, ...parts, ...more }, files)
  return (await keptYsDefects({ id }))[0]
}
const sent = () => client.requests.filter(({ key }) => [file, post].includes(key)).map(({ params }) => params.id)

test("the library is the user's own, in the order of its numbers, and stays when a download is cut", async () => {
  const types = [
    { id: 'pt1', typeName: '十', sort: '10' },
    { id: 'pt2', typeName: '二', sort: '2' },
    { id: 'pt3', typeName: '无' },
  ]
  answer('GET /lineReYs/findPartTypeList', () => ({ t: types }))
  await downloadPartLibrary(unwatched())
  answer('GET /lineReYs/findFQList', silence)
  await expect(downloadPartLibrary(unwatched())).rejects.toThrow()
  await qavdb.transaction([partTypes.insert({ id: 'other', type_name: '别人的', user_id: 'u-wangfang' })])
  expect((await localLibrary.types())!.map(type => type.name)).toEqual(['无', '二', '十'])
  const [kind] = (await localLibrary.kinds('pt1'))!
  expect((await localLibrary.third(kind.id))!.defectLocation.map(one => one.name)).toEqual(['塔材', '螺栓', '脚钉'])
})

test('a correction that lacks the library offers its parts as soon as it has been downloaded', async () => {
  const item = await kept('d1', { SDSB: 'pt1k1', SDSBSTR: '塔身' })
  const { ctrl, cover, show } = openScreen(() => myDangerUpdate_offlineCtrl({ item }))
  await settled()
  const { lacksLibrary, fields, draft } = ctrl.editor
  const lacks = [lacksLibrary.value]
  cover()
  await downloadPartLibrary(unwatched())
  await settled(show())
  void fill(
    fields.find(({ label }) => label === '缺陷部位')!,
    draft.form,
  )
  await vi.waitFor(() => expect(feedback.popups.at(-1)?.props.rows).not.toEqual([]))
  expect(lacks).toEqual([true])
  expect(lacksLibrary.value).toBe(false)
})

test('only towers of new lines are offered, by any part of their number', async () => {
  await download.towers('o-1')
  await download.towers('o-2')
  expect((await newTowers('60', 50, 0)).map(tower => tower.id)).toEqual(['l-ds-060'])
})

test('saving needs a tower alone; submitting asks for the rest in order', async () => {
  await openScreen(() => ysdangerReport_offlineCtrl({})).ctrl.next('1')
  expect(noticed()).toBe('请选择杆塔！')
  const { draft, next } = await report()
  const told = []
  for (const given of [{}, { sbbj: 'pt1' }, steel, { dangerArea: '12' }, { recordFinishRemarks: '松动' }]) {
    Object.assign(draft.form, given)
    await next('2')
    told.push(noticed())
  }
  expect(told).toEqual([
    '请选择部件类型！',
    '请选择部件种类！',
    '请填写塔材编号！',
    '请填写缺陷标准描述！',
    '请拍摄照片！',
  ])
})

test('the next defect keeps the tower and the type, and nothing else of the last', async () => {
  const { draft, next } = await report()
  Object.assign(draft.form, steel, {
    dangerArea: '12',
    recordFinishRemarks: '松动',
    defectType: '2',
    defectTypeStr: '严重',
  })
  await draft.photos.put(localFile('a.jpg'))
  await saved(next('2'), '确认')
  await saved(next('1'), '取消')
  // only the first goes up with the next upload
  expect(toasts()).toEqual(['上报成功！', '上报成功！该缺陷尚未提交，不会上传'])
  const [second, first] = await keptYsDefects()
  expect(first).toMatchObject({
    dangerRange: '2',
    towerNo: '003',
    FXLXSTR: 'B腿,A腿',
    danger_area: '12',
    current: 'u-yangfan',
  })
  expect(second).toMatchObject({ dangerRange: '1', recordTower: 'l-ds-003', defect_type: '2', FXLX: '', SBBJ: '' })
  expect(await chosenParts.all()).toMatchObject([
    { type: '1', name: 'B腿' },
    { type: '1', name: 'A腿' },
    { type: '2', name: '塔材' },
  ])
  expect(await dangerFiles.all()).toMatchObject([{ record_id: first.id, type: '1', order_num: 0, show: '1' }])
  expect(shownScreen()?.name).toBe('myDangerRecord_offline')
  expect(await myDangers()).toEqual([])
  signIn('wangfang')
  expect(await keptYsDefects()).toEqual([])
})

test('a change submits the defect with what is left of its ticks and files, and keeps its time', async () => {
  const item = await kept('d1', { dangerRange: '1' })
  const { editor, loading, next } = openScreen(() => myDangerUpdate_offlineCtrl({ item })).ctrl
  const { form, photos } = editor.draft
  await loading.again()
  await photos.drop(photos.photos[0])
  await next()
  expect(noticed()).toBe('请拍摄照片！')
  expect(await dangerFiles.count()).toBe(2)
  expect(client.files.size).toBe(2)
  await photos.put(localFile('new.jpg'))
  Object.assign(form, { fxlx: '', fxlxstr: '' })
  await next()
  expect(await keptYsDefects()).toMatchObject([
    { dangerRange: '2', FXLX: '', startTimeStr: item.startTimeStr, towerNo: '003' },
  ])
  expect((await dangerFiles.all()).map(row => row.filepath)).toEqual(['file:///data/d1.amr', 'file:///data/new.jpg'])
  expect(toasts()).toEqual(expect.arrayContaining(['修改成功！']))
  expect(shownScreen()?.name).toBe('myDangerRecord_offline')
})

test('a change that was left without being submitted is still there when its defect has gone up, and does not go up after it', async () => {
  const item = await kept('d1')
  const { ctrl: form, leave } = openScreen(() => myDangerUpdate_offlineCtrl({ item }))
  await form.loading.again()
  const { ctrl } = openScreen(myDangerRecord_offlineCtrl)
  await ctrl.restart()
  ctrl.ticks!.tapAll()
  const asks = async () => {
    await settled(tapButton(ctrl.tickActions(), '上传'))
    const { text } = question()!
    await tapQuestion('取消')
    return text
  }
  const before = await asks()
  form.editor.draft.entered.recordFinishRemarks = '东山线003缺失'
  await settled()
  leave()
  expect([before, await asks()]).toEqual(['确定进行上传吗？', expect.stringContaining('尚未提交的修改')])
  expect(recordsBegun()).toBe(1)
  await uploadDefects([item])
  const again = openScreen(() => myDangerUpdate_offlineCtrl({ item })).ctrl
  await settled()
  expect(await tapQuestion('确定')).toMatch('不能再修改')
  await settled(again.next())
  expect(await tapQuestion('确定')).toMatch('不能再修改')
  expect(again.editor.draft.form.recordFinishRemarks).toBe('东山线003缺失')
  expect(await keptYsDefects()).toEqual([])
})

test('the list offers what was submitted, and deletes a defect but not its photos', async () => {
  await kept('d1', { startTimeStr: '2026-12-26 10:00:00' })
  await kept('d2', { dangerRange: '1' })
  const { ctrl } = openScreen(myDangerRecord_offlineCtrl)
  await ctrl.restart()
  ctrl.ticks!.tapAll()
  expect(ctrl.ticks!.chosen.map(row => row.id)).toEqual(['d1'])
  expect(ctrl.look(ctrl.rows[0]).lines![0]).toBe('塔身(A)松动')
  await tapButton(ctrl.actions(ctrl.rows[0]), '删除', '确定')
  await vi.waitFor(() => expect(ctrl.rows).toMatchObject([{ id: 'd2' }]))
  expect(await dangerFiles.count()).toBe(2)
  expect(await chosenParts.count()).toBe(2)
  expect(client.files.size).toBe(4)
})

test('files go before their defect; the rows go at the end, and the files stay', async () => {
  expect(await uploadDefects([await kept('d2'), await kept('d1')])).toBe(true)
  expect(sent()).toEqual(['d2-amr', 'd2-jpg', 'd2', 'd1-amr', 'd1-jpg', 'd1'])
  expect(askedAll(file)[0].params).toEqual({
    id: 'd2-amr',
    recordId: 'd2',
    type: '2',
    voiceLength: '4',
    orderNum: '0',
    show: '',
    fileName: 'd2.amr',
    takeTime: '2026-12-26 09:00:00',
    lineName: '东山线',
    towerNo: '003',
    partname: '杆塔',
    userid: 'u-yangfan',
  })
  expect(asked(post)).toMatchObject({ fxlx: 'b,a', fxlxstr: 'B腿,A腿', recordUnitId: 'o-2', dangerRecordType: '2' })
  expect(ysDefects(client.world)[0]).toMatchObject({ id: 'd1', recordFinishRemarks: '东山线003塔身(A)松动' })
  expect(await keptYsDefects()).toEqual([])
  expect(await dangerFiles.count()).toBe(0)
  expect(client.files.size).toBe(4)
  expect(toasts()).toContain('上传成功')
})

test.each([
  [file, 'd2-jpg', 'busy', '上传出错了，请联系管理员？', '删除'],
  [file, 'd2-jpg', silence(), '上传失败，请检查网络是否连接！', '修改,删除'],
  [
    post,
    'd2',
    { status: '1', flag: '该杆塔已停运' },
    '服务器未接收该记录，已保留在手机中，请稍后重新上传\n该杆塔已停运',
    '删除',
  ],
])('%s fails at %s: all stays, and nothing that was accepted goes again', async (key, id, reply, text, next) => {
  const chosen = [await kept('d1'), await kept('d2'), await kept('d3')]
  const takes = client.answers[key]
  answer(key, (params, ...rest) => (params.id === id ? reply : takes(params, ...rest)))
  expect(await uploadDefects(chosen)).toBe(false)
  expect([question()?.text, ...toasts()]).toContain(text)
  const { ctrl } = openScreen(myDangerRecord_offlineCtrl)
  await ctrl.restart()
  expect(ctrl.rows.map(row => labels(ctrl.actions(row)).join())).toEqual([next, '修改,删除', '删除'])
  // those that the server has can only be deleted
  const toSend = ctrl.rows.filter(row => labels(ctrl.actions(row)).includes('修改'))
  expect((await recordsWaiting()).myDangerRecord_offline).toBe(toSend.length)

  answer(key, takes)
  client.requests.length = 0
  await uploadDefects([chosen[1], chosen[0]])
  expect(sent()).toMatchObject([...new Set([id, 'd2'])])
  expect(await keptYsDefects()).toMatchObject([{ id: 'd3' }])
})

test('a file that the server refuses stays on the phone, with its defect', async () => {
  const takes = client.answers[file]
  answer(file, (params, ...rest) =>
    params.id === 'd1-jpg' ? { status: '9', flag: '照片已损坏' } : takes(params, ...rest),
  )
  expect(await uploadDefects([await kept('d1')])).toBe(false)
  expect(question()).toMatchObject({ title: '图片上传', text: '上传出错了，请联系管理员？\n照片已损坏' })
  expect(sent()).toEqual(['d1-amr', 'd1-jpg'])
  expect(await keptYsDefects()).toHaveLength(1)
  expect(await dangerFiles.all({ sent: null })).toMatchObject([{ id: 'd1-jpg' }])
})

test('a file that was refused together with its defect goes again with it', async () => {
  const chosen = [await kept('d1')]
  const takes = [file, post].map(key => [key, client.answers[key]] as const)
  for (const [key] of takes) answer(key, () => ({ status: '9', resultInfo: 'error' }))
  expect(await uploadDefects(chosen)).toBe(false)
  for (const [key, server] of takes) answer(key, server)
  client.requests.length = 0
  expect(await uploadDefects(chosen)).toBe(true)
  expect(sent()).toEqual(['d1-amr', 'd1-jpg', 'd1'])
})

test('files that went up go again when their defect is corrected to another tower', async () => {
  const item = await kept('d1')
  answer(post, () => ({ status: '1' }))
  await uploadDefects([item])
  answer(post)
  const { editor, loading, next } = openScreen(() => myDangerUpdate_offlineCtrl({ item })).ctrl
  await loading.again()
  editor.draft.found.tower = { ...editor.draft.form.tower!, id: 'l-ds-004', towerNo: '004' }
  await next()
  client.requests.length = 0
  await uploadDefects([item])
  expect(sent()).toEqual(['d1-amr', 'd1-jpg', 'd1'])
})

test('a photo that was taken out is still out when the change is gone on with, and back when it is thrown away', async () => {
  const item = await kept('d1')
  const open = async () => {
    const { ctrl, leave } = openScreen(() => myDangerUpdate_offlineCtrl({ item }))
    await ctrl.loading.again()
    await settled()
    return { ...ctrl.editor, leave }
  }
  const first = await open()
  await first.draft.photos.drop(first.draft.photos.photos[0])
  await settled()
  first.leave()
  const { draft } = await open()
  expect(draft.resumed).toBe(true)
  expect(draft.photos.photos.length).toBe(0)
  expect(draft.voices.notes.length).toBe(1)
  await draft.discard()
  await settled()
  expect(draft.photos.photos.length).toBe(1)
  expect(draft.voices.notes.length).toBe(1)
})

test('a defect whose answer got lost is found on the server, and not posted again', async () => {
  const chosen = [await kept('d1')]
  loseAnswers(post)
  expect(await uploadDefects(chosen)).toBe(false)
  await settled()
  expect(await uploadDefects(chosen)).toBe(true)
  expect(askedAll(post).length).toBe(1)
})

test('a photo whose answer got lost is found on the server, and stands once; under another tower it goes again', async () => {
  const item = await kept('d1')
  const loses = () => loseAnswers(file)
  loses()
  expect(await uploadDefects([item])).toBe(false)
  answer(file)
  await uploadDefects([item])
  expect(sent()).toEqual(['d1-amr', 'd1-jpg', 'd1'])

  const other = await kept('d2')
  loses()
  await uploadDefects([other])
  answer(file)
  const { editor, loading, next } = openScreen(() => myDangerUpdate_offlineCtrl({ item: other })).ctrl
  await loading.again()
  editor.draft.found.tower = { ...editor.draft.form.tower!, id: 'l-ds-004', towerNo: '004' }
  await next()
  client.requests.length = 0
  await uploadDefects([other])
  expect(sent()).toEqual(['d2-amr', 'd2-jpg', 'd2'])
})

test('without signal a defect is corrected all the same; a photo that may have gone up stays in it', async () => {
  const item = await kept('d1')
  loseAnswers(file)
  await uploadDefects([item])
  client.network = 'none'
  const { editor, loading, next } = openScreen(() => myDangerUpdate_offlineCtrl({ item })).ctrl
  await loading.again()
  await editor.draft.voices.drop(editor.draft.voices.notes[0])
  editor.draft.entered.recordFinishRemarks = '003塔材缺失'
  await next()
  const [defect] = await keptYsDefects()
  expect([defect.recordFinishRemarks, await dangerFiles.count()]).toEqual(['003塔材缺失', 2])
})

test('a photo that is taken out after its answer got lost does not stand in the defect', async () => {
  const item = await kept('d1')
  loseAnswers(file)
  await uploadDefects([item])
  answer(file)
  const { editor, loading, next } = openScreen(() => myDangerUpdate_offlineCtrl({ item })).ctrl
  await loading.again()
  const { photos, voices } = editor.draft
  await voices.drop(voices.notes[0])
  await photos.put(localFile('other.jpg'))
  await next()
  await uploadDefects([item])
  const stored = recordFiles(client.world).filter(({ opid }) => opid === 'd1')
  expect(stored.map(({ filepath }) => filepath.split('-').pop())).toEqual(['d1.jpg', 'other.jpg'])
})

test.each([
  ['never left the phone', true],
  ['was refused, and got no answer the second time', false],
])('whether a defect may be changed that %s', async (_, may) => {
  const item = await kept('d1')
  await qavdb.transaction([dangerFiles.remove({ record_id: 'd1' })])
  if (may) client.network = 'none'
  answer(post, () => ({ status: '9', flag: '系统繁忙' }))
  await uploadDefects([item])
  answer(post, silence)
  if (!may) await uploadDefects([item])
  expect(await mayChange('d1')).toBe(may)
})

test('a defect that may have arrived is not changed before its next upload has found out', async () => {
  const item = await kept('d1')
  const takes = client.answers[post]
  answer(post, (...call) => (answer(post, takes), takes(...call), silence()))
  const { ctrl: form } = openScreen(() => myDangerUpdate_offlineCtrl({ item }))
  await form.loading.again()
  await uploadDefects([item])
  form.editor.draft.entered.recordFinishRemarks = '东山线003缺失'
  await form.next()
  expect(await tapQuestion('确定')).toContain('请先再次上传')
  const { ctrl } = openScreen(myDangerRecord_offlineCtrl)
  await ctrl.restart()
  await tapButton(ctrl.actions(ctrl.rows[0]), '修改')
  expect(question()?.text).toContain('请先再次上传')
  expect(await uploadDefects([item])).toBe(true)
  expect(askedAll(post).length).toBe(1)
})

test('a change that was begun before the upload does not send the defect once more', async () => {
  const item = await kept('d1')
  const { ctrl } = openScreen(() => myDangerUpdate_offlineCtrl({ item }))
  await settled()
  await markDangerPosted('d1')
  await settled(ctrl.next())
  expect(question()?.text).toMatch('该缺陷已上传，不能再修改')
  expect(await keptYsDefects()).toMatchObject([{ posted: '1' }])
})
