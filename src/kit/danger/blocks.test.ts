/*
 * Runs the parts of a danger report against a scripted client and server: drafts with their photos
 * and voice notes, the classification chain and tracking records. A test signs in, sets replies
 * with `answer` and `client.script`, acts through the controller, and then reads the requests,
 * sheets and stored state. Actions that wait for a tap are started without `await`; `settled` lets
 * them get as far as their sheet or question, and the tap lets them end.
 */
import { expect, test } from 'vitest'
import { context } from '@/core/context'
import { outbox, reloadOutbox } from '@/core/outbox'
import { Reply } from '../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  client,
  localFile,
  openScreen,
  question,
  settled,
  sheet,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../test/client'
import { saveSetting } from '@/core/locals'
import { files } from '@/plugins/files'
import { riskPhotos } from './attachments'
import { classificationChain, classificationFields, classifyByWords, type Library } from './classification'
import { newRecord, uriText } from './dangerRecord'
import { reportDraft } from './reportDraft'
import { trackingRecords } from './tracking'
import type { Classification } from './riskLibrary'

const upload = 'POST /image/upload'
const voice = 'POST /user/audioRecorderUpload'
/**
 * Each shot gets a file name of its own, so that two photos of one test are not the same file.
 * `shots` may be declared below, as the function runs only after the module has loaded.
 */
const shoot = () => localFile(`shot-${++shots}.jpg`)
let shots = 0
/**
 * Opens a draft under a name; calling it again with the same name stands for coming back to the
 * form. Photos wait for `sendFiles` unless 'now' is given.
 */
const draftAt = (name = 'report', photos: 'now' | 'later' = 'later') =>
  openScreen(() =>
    reportDraft({ name, fresh: () => ({ remarks: '' }), mark: () => ['001号塔'], photos, voices: 'now', bridge: true }),
  )
function signedIn() {
  signIn('liwei')
  Object.assign(client.script, { takePhoto: shoot, 'Camera takePicture': shoot })
}

test('texts travel as the server decodes them, also one that was cut within a character', () => {
  signedIn()
  // The ampersand stays as it is, as with `encodeURI`; the space and the Chinese character are
  // escaped as UTF-8.
  expect(uriText('塔 A&B')).toBe('%E5%A1%94%20A&B')
  // The cut leaves half of the emoji's surrogate pair, on which `encodeURI` would throw. It
  // travels as the replacement character, %EF%BF%BD.
  expect(uriText('吊车🏗️'.slice(0, 3))).toBe('%E5%90%8A%E8%BD%A6%EF%BF%BD')
  expect(newRecord('r1', '')).toMatchObject({ recordRemarks: '', recordPosition: '', recordJdGps: undefined })
})

test('a draft survives a restart with its photos, and ends with its record', async () => {
  signedIn()
  const first = draftAt()
  first.ctrl.form.remarks = '绝缘子破损'
  await first.ctrl.photos.take()
  await first.ctrl.photos.take()
  await settled()
  first.leave()

  // another tower, and another user, begin their own
  expect(draftAt('elsewhere').ctrl.id).not.toBe(first.ctrl.id)
  // The draft has the same name for both users, so what keeps them apart is the user.
  signIn('wangfang')
  expect(draftAt().ctrl.form.remarks).toBe('')
  signIn('liwei')
  const { ctrl, leave } = draftAt()
  await settled()
  expect(ctrl).toMatchObject({ id: first.ctrl.id, form: { remarks: '绝缘子破损' }, resumed: true })
  expect(ctrl.photos.photos).toHaveLength(2)

  // the record arrives, its second photo does not: it is sent after a restart, under the record's id
  answer(upload, () => (askedAll(upload).length === 1 ? 'pic-1' : silence()))
  // From here the draft counts as filed, and its photos are sent under the id it had.
  ctrl.recordFiled()
  expect(await ctrl.sendFiles()).toBe(1)
  leave()
  reloadOutbox()
  // The photo that got no answer is still in the outbox after the reload; the one that did is
  // gone.
  expect(outbox.entries.map(entry => entry.fields.opid)).toEqual([ctrl.id])
  // Once filed, the draft is not resumed: the same name opens an empty form.
  expect(draftAt().ctrl).toMatchObject({ resumed: false, form: { remarks: '' } })
})

test('the next record of a form has an id and files of its own', async () => {
  signedIn()
  const { ctrl } = draftAt('report', 'now')
  client.script['16'] = JSON.stringify({ message: '塔材锈蚀', filePath: localFile('a.wav'), fileSize: 70_000 })
  // What is passed to `speak` comes before the recognised text: 'A腿' and '塔材锈蚀' become one remark.
  ctrl.form.remarks = await ctrl.voices.speak('A腿')
  await ctrl.photos.take()
  await settled()
  expect(ctrl.form.remarks).toBe('A腿塔材锈蚀')
  expect(asked(voice)).toMatchObject({ recordId: ctrl.id, fileType: '1', voiceLength: '2' })
  expect(asked(upload)).toMatchObject({ opid: ctrl.id, type: 'fxsb', groupid: 'o-1' })
  // The id is copied now, since `renew` gives the controller another.
  const { id } = ctrl
  ctrl.recordFiled()
  ctrl.renew()
  expect([ctrl.photos.photos, ctrl.voices.notes, ctrl.form.remarks]).toEqual([[], [], ''])
  await ctrl.photos.take()
  // `asked` tells of the latest upload, the one made after `renew`.
  expect(asked(upload)!.opid).not.toBe(id)
  expect(asked(upload)!.opid).toBe(ctrl.id)
})

test('a closed camera says nothing, a gallery that fails does', async () => {
  signedIn()
  const { ctrl: list } = openScreen(() => riskPhotos({ owner: () => 'r1', mark: () => [], when: 'now' }))
  // This message is how the camera reports that the user closed it, so the rejection must not
  // raise a question.
  client.script['Camera takePicture'] = () => Promise.reject(new Error('No Image Selected'))
  await list.take()
  expect(question()).toBeUndefined()
  await list.pick()
  expect(question()).toMatchObject({ title: '上传图片', text: '网络不稳定，请重新上传!' })
  expect(list.photos).toEqual([])
})

test('a camera photo may be drawn on; each photo is deleted by its own id, however long', async () => {
  signedIn()
  const { ctrl: list } = openScreen(() => riskPhotos({ owner: () => 'r1', mark: () => [], when: 'now', marking: true }))
  // The edited picture is a second file beside the shot, so one `take` leads to two uploads.
  client.script.editPhoto = shoot
  // a picture on a page outlives its file
  files.preview = async address => {
    // The prefix tells the picture shown on the page from the local file, which has to be gone
    // after the upload.
    const picture = `blob:${address}`
    client.files.set(picture, await files.read(address))
    return picture
  }
  // The ids have 19 digits, more than a JavaScript number holds exactly: read as numbers, those
  // ending in 1 and 2 would be the same.
  answer(upload, () => `123456789012345678${askedAll(upload).length}`)
  // Not awaited, as `take` ends only after the question has been answered.
  const adding = list.take()
  await settled()
  await tapQuestion('确定')
  await adding
  expect(askedAll(upload)).toHaveLength(2)
  expect([...client.files.keys()].filter(address => !address.startsWith('blob:'))).toEqual([])
  void list.remove(list.photos[0])
  await tapQuestion('确认')
  expect(asked('POST /danger/deletePic')).toEqual({ id: '1234567890123456781' })
  expect(list.photos.map(photo => photo.id)).toEqual(['1234567890123456782'])
})

/**
 * Sets up a chain over `chosen`, which it changes in place, so tests read the outcome from their
 * own object. `texts` asks for the rows anew at each call.
 */
function chainOn(library: Library, chosen: Classification) {
  signedIn()
  // The first library has no row for `sdsb`, which leaves five; the other has no `fx` rows, which
  // leaves four.
  const rows = (['sdss', 'sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'] as const).filter(part =>
    library === 'first' ? part !== 'sdsb' : !part.startsWith('fx'),
  )
  const chain = classificationChain(() => chosen, { library, rows, dangerType: () => 2 })
  return { chain, texts: () => chain.rows().map(row => row.text) }
}
/**
 * Each part gets a value such as 'sdss0' and its own name as text, so a level that was left alone
 * is easy to recognise. Tests that change it work on a copy.
 */
const full = Object.fromEntries(
  ['sdss', 'sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'].flatMap(part => [
    [`${part}_value`, `${part}0`],
    [`${part}_value_str`, part],
  ]),
) as Classification

test('a device type brings its facility and empties what lies below', async () => {
  const chosen = { ...full }
  const { chain, texts } = chainOn('upgraded', chosen)
  const entries = [{ id: 't1', typeName: '绝缘子', facilitiesId: 'f1', facilitiesName: '线路本体' }]
  answer('GET /danger/findDangerFXSBList', () => entries)
  const tapping = chain.select('sblx')
  // a second tap while the list is on its way opens no second sheet
  void chain.select('sblx')
  await settled()
  expect(asked('GET /danger/findDangerFXSBList')).toEqual({ type: '2', id: '', dangerType: '2' })
  await tapSheet('绝缘子')
  await tapping
  expect(sheet()).toBeUndefined()
  // The facility comes with the chosen type. The level right below asks for a choice, and the one
  // after it stays blank until then.
  expect(texts()).toEqual(['线路本体', '绝缘子', '请选择', ''])
  // Emptied levels have no id but an empty text, although `full` had filled them.
  expect(classificationFields(chosen, 'upgraded')).toEqual({
    sdss: 'f1',
    sblx: 't1',
    sdsb: undefined,
    sbbj: undefined,
    sdssstr: uriText('线路本体'),
    sblxstr: uriText('绝缘子'),
    sdsbstr: '',
    sbbjstr: '',
  })
})

test('the older chain keeps what lies below an entry chosen again, and names device and part apart', async () => {
  const chosen = { ...full }
  const { chain, texts } = chainOn('first', chosen)
  answer('GET /danger/getFengXianShiBie', ({ type }) =>
    type === '3'
      ? [{ id: 'x', partId: 'p1', deviceId: 'd1', name: '绝缘子-钢帽-上' }]
      : [{ id: 'sblx0', typeName: '金具' }],
  )
  void chain.select('sblx')
  await settled()
  await tapSheet('金具')
  // The entry has the id that was already chosen, so nothing changes, not even the text: it stays
  // 'sblx' and does not become '金具'.
  expect(chosen).toEqual(full)
  void chain.select('sbbj')
  await settled()
  // The list for a part is asked for with the id of the type chosen above it.
  expect(asked('GET /danger/getFengXianShiBie')).toMatchObject({ type: '3', id: 'sblx0' })
  await tapSheet('绝缘子-钢帽-上')
  // The row shows the whole name, while the fields below take its first piece as the device and
  // its second as the part. The level under it is emptied.
  expect(texts()).toEqual(['sdss', 'sblx', '绝缘子-钢帽-上', '请选择', ''])
  expect(classificationFields(chosen, 'first')).toMatchObject({
    sdsb: 'd1',
    sbbj: 'p1',
    fxlx: undefined,
    sdsbStr: uriText('绝缘子'),
    sbbjStr: uriText('钢帽'),
    fxbxStr: '',
  })
})

test('unknown equipment is classified in one go', async () => {
  // It is the facility's text, '未知', that sends this choice to the keyword search.
  const chosen: Classification = { sdss_value: 'f0', sdss_value_str: '未知' }
  const { chain, texts } = chainOn('first', chosen)
  const entry = {
    id: 's',
    describe: '不明',
    partId: 'p',
    partName: '部件',
    deviceId: 'd',
    deviceName: '设备',
    facilitieId: 'f',
  }
  answer('GET /danger/getDangerInfoBykeys', () => ({
    t: [
      { ...entry, facilitieName: '未知', deviceTypeId: 't', deviceTypeName: '类型', dangerId: 'r', dangerName: '风险' },
    ],
  }))
  // The search finds a single entry, so this can be awaited: no sheet has to be tapped.
  await chain.select('sblx')
  // One entry fills all five rows; device and part share the third, joined by a hyphen.
  expect(texts()).toEqual(['未知', '类型', '设备-部件', '风险', '不明'])
})

// The entry's own id goes to the level at the given depth: with 3, 'e' lands in `sdsb` and 't' in
// the level above. Levels below the depth keep what they had. At depth 2 the sheet shows the
// type's name instead of the entry's.
test.each([
  [2, '类型', { sblx_value: 'e', sdsb_value: 'sdsb0', sbbj_value: 'sbbj0' }],
  [3, '条目', { sblx_value: 't', sdsb_value: 'e', sbbj_value: 'sbbj0' }],
  [4, '条目', { sblx_value: 't', sdsb_value: 'd', sbbj_value: 'e' }],
])('keywords settle the levels down to depth %i', async (depth, button, settledLevels) => {
  signedIn()
  saveSetting('danger_tier', depth)
  const entry = { id: 'e', name: '条目', typeId: 't', typeName: '类型', deviceId: 'd', deviceName: '设备' }
  answer('GET /danger/findFXSBList', () => [{ ...entry, facilitiesId: 'f', facilitiesName: '设施' }])
  const chosen = { ...full }
  void classifyByWords(chosen, '瓷 瓶', 1)
  await settled()
  expect(asked('GET /danger/findFXSBList')).toEqual({ name: uriText('瓷 瓶'), dangerType: '1' })
  await tapSheet(button)
  expect(chosen).toMatchObject({ sdss_value: 'f', ...settledLevels })
  expect(context.user.id).toBe('u-liwei')
})

test('a tracking record is created once, and its files follow it under its own id', async () => {
  signedIn()
  const { ctrl } = openScreen(() => trackingRecords({ fields: () => ({ typeName: 'x' }) }))
  const create = 'POST /danger/tailDangerous'
  answer('POST /danger/findTailDangerList', () => ({ status: '0', t: [] }))
  answer(create, () => ({ status: '9', flag: '记录已闭环' }))
  await ctrl.tailRecordData({ id: 'r1', towerName: '001号塔' })
  ctrl.draft.form.remark = '已加固'
  await ctrl.tailDanger()
  // A remark alone is not sent: no record is created until there are photos.
  expect(askedAll(create)).toEqual([])
  await ctrl.draft.photos.take()
  await ctrl.draft.photos.take()
  await ctrl.tailDanger()
  expect(toasts()).toEqual(['记录已闭环'])
  // The server refused the record, so there is no id yet under which photos could be sent.
  expect(askedAll(upload)).toEqual([])

  answer(create, () => ({ status: '0', t: { id: 't1' } }))
  // The first upload fails and later ones succeed, so the record exists before all its files do.
  answer(upload, () => (askedAll(upload).length === 1 ? new Reply(500) : 'pic'))
  await ctrl.tailDanger()
  // The draft keeps its photos while one of them has not arrived.
  expect(ctrl.draft.photos.photos).toHaveLength(2)
  await ctrl.tailDanger()
  // One refused and one accepted: the last call sends the remaining file without creating the
  // record again.
  expect(askedAll(create)).toHaveLength(2)
  expect(asked(create)).toEqual({ recordId: 'r1', opuser: 'u-liwei', remark: uriText('已加固'), typeName: 'x' })
  // Two photos and one repeat make three uploads, all under the id that the server gave, not the
  // draft's own.
  expect(askedAll(upload).map(({ params }) => [params.opid, params.type])).toEqual(Array(3).fill(['t1', 'gzpz']))
  expect(ctrl.draft).toMatchObject({ filed: false, form: { remark: '' }, photos: { photos: [] } })
})

test('each danger record has a tracking note of its own, which waits for its user', async () => {
  signedIn()
  const { ctrl } = openScreen(() => trackingRecords())
  answer('POST /danger/findTailDangerList', () => ({ status: '0', t: [] }))
  await ctrl.tailRecordData({ id: 'r1' })
  ctrl.draft.form.remark = '已加固'
  await ctrl.draft.photos.take()
  await ctrl.tailRecordData({ id: 'r2' })
  // `ctrl.draft` belongs to the record opened last, so it is read from the controller anew after
  // each change.
  expect(ctrl.draft).toMatchObject({ form: { remark: '' }, photos: { photos: [] } })
  await ctrl.tailRecordData({ id: 'r1' })
  expect(ctrl.draft.form.remark).toBe('已加固')
  expect(ctrl.draft.photos.photos).toHaveLength(1)
})
