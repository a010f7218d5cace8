/*
 * Tests the controllers of the channel patrol: the check-in page with its photos, clips and
 * towers, the channel lists, the correction of a sign point, the list of records and the bottom
 * menu. Before each test a user signs in, stands at tower 006 and gets a fresh `tongdaoItem`,
 * which `open` hands to the page. `answer` stages the server's failures: silence, a refusal, or a
 * demo answer that is carried out and then lost. The tests then compare what was asked, what the
 * demo world holds, and what remains in the outbox and among the phone's files.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { context, remembered } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { locals, storedList } from '@/core/locals'
import { outbox, reloadOutbox, sendWaiting } from '@/core/outbox'
import { back, goto, resumes, stack } from '@/core/screens'
import { gotoQianDao, type PatrolEntry } from '@/domain/towers/patrolEntry'
import { photographUnits } from '@/domain/visit/checklist'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { answers as demo, channelVisits, channelsNear } from '../../../../demo/patrol/channel'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  localFile,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import type { ChannelItem } from './channel'
import { channelListCtrl } from './channelList'
import { menuOfBottom_tdxsCtrl } from './menuOfBottom_tdxs'
import { type ChannelVisitParams, qianDao_tdkhCtrl } from './qianDao_tdkh'
import { signPoint } from './signPoint'
import { tongdaoXunshiJiluListCtrl } from './tongdaoXunshiJiluList'

const signInUrl = 'POST /xunshi/towerSignIn'
const fileUrl = 'POST /xunshi/uploadFile'
const towerUrl = 'POST /xunshi/saveFileForDwh'
/**
 * Read when `open` is called, so a test can put another entry here first, for example a row of a
 * list that it has loaded.
 */
let tongdaoItem: ChannelItem
/**
 * Counts on through all tests, so no two shots share a file name and a leftover file cannot be
 * taken for a new one.
 */
let shots = 0
const shoot = () => localFile(`shot-${++shots}.jpg`)

beforeEach(() => {
  const me = signIn('liwei')
  const { wdgps, jdgps } = client.world.tower('l-qd-006')!
  // The phone stands exactly at tower 006. The distance of '0米' and the refusal at the channel's
  // first tower, both further down, depend on this.
  client.fix = { latitude: Number(wdgps), longitude: Number(jdgps), altitude: 80 }
  const near = channelsNear(client.world, me, wdgps, jdgps)
  // A copy marked as a daily task, so changes made by the page stay out of the demo data; tests of
  // the periodic patrol take the two task fields away again.
  tongdaoItem = { ...near.find(one => one.lineId === 'l-qd')!, taskFlag: 1, dayTaskId: 'day-1' }
  Object.assign(client.script, { 'Camera takePicture': shoot })
})
async function open(points = false) {
  // The item is passed on as the same object, not a copy, because the page writes the check-in
  // into it and the list shows it from there.
  const screen = openScreen(() => qianDao_tdkhCtrl({ tongdaoItem, points }))
  await settled()
  // Spreading reads each member once. Nested objects such as `state` stay live, but a getter on
  // the controller itself would be frozen at this moment.
  return { ...screen, ...screen.ctrl }
}
/** Runs what asks the user something in between. */
async function answering(work: Promise<unknown>, text = '确定') {
  // The work has already begun when it is passed in. It must get as far as its question before
  // that can be read, and the text has to be read before the tap closes the question.
  await settled()
  const said = question()?.text
  await tapQuestion(text)
  await work
  return said
}

test('checks in with a photo, and adds photos and clips to the record', async () => {
  const page = await open()
  // Before the check-in a photo is not taken; the user is told to check in first.
  expect(await answering(page.takePhoto()!)).toBe('请先签到再进行操作')
  await page.qiandao()
  expect(askedAll(signInUrl)).toMatchObject([
    {
      params: { channelId: page.channel.id, tdkhFlag: '1', taskFlag: '1', dayTaskId: 'day-1', weekTaskId: '' },
      files: [{ field: 'file', type: 'image/jpeg' }],
    },
  ])
  expect(asked(signInUrl)).not.toHaveProperty('opobjid')
  // the list that opened the page finds its own entry checked in
  expect(tongdaoItem.opid).toBeTruthy()
  // A second tap on a channel that is already checked in sends nothing, which the count of
  // requests at the end of the test confirms.
  await page.qiandao()
  await page.takePhoto()
  client.script['Camera recordVideo'] = { fullPath: localFile('clip.mp4'), name: 'clip.mp4', picPath: shoot() }
  phone.isAndroid = () => true
  const filming = page.video()
  await tapSheet('高清录像(最长录制30秒)')
  await filming
  // Three uploads in the order of sending: the photo, the clip, and the clip's cover picture.
  const [photo, clip, cover] = askedAll(fileUrl).map(({ params }) => params)
  const [visit] = channelVisits(client.world)
  expect({ photo, clip }).toMatchObject({ photo: { type: 'paizhao', opid: visit.opid }, clip: { type: 'shipin' } })
  // The cover is filed under the id of the clip and not of the visit, so it can go up only after
  // the server has given the clip an id. The clip is third in the list, behind the check-in photo
  // and the added photo.
  expect(cover).toMatchObject({ type: 'fenmian', opid: visit.fileList[2].fileid })
  // A native call is recorded as service, action and arguments; the arguments of the last camera
  // call must match the choice tapped above.
  const [seconds, quality] = client.native.findLast(([service]) => service === 'Camera')![2]
  expect({ seconds, quality }).toEqual({ seconds: 30, quality: 0 })
  // Once everything is sent, neither an outbox entry nor a picture file stays on the phone.
  expect({ filesLeft: client.files.size, waiting: outbox.entries.length }).toEqual({ filesLeft: 0, waiting: 0 })

  const again = await open()
  // The record holds three files, but the check-in photo is not counted among the added ones,
  // which leaves one photo and one clip.
  expect(again.files.photos.photos).toHaveLength(1)
  expect(again.files.clips.photos).toHaveLength(1)
  await again.qiandao()
  // `qiandao` has run three times by now, twice on the first page and once on the reopened one,
  // with a single request.
  expect(askedAll(signInUrl)).toHaveLength(1)
  await settled(again.viewTowersNearBy())
  await tapSheet('220kV泉东线006号杆塔')
  expect(asked('GET /map/chooseSignTower')).toMatchObject({ longitudeBaidu: visit.inJdGps, tdkhFlag: '1' })
})

test('a channel of the to-do lists has its name, and can be reported at, with and without its line', async () => {
  // all that such a list says of a channel
  const entry = () => ({ id: 'td-l-qd-1', towerName: '泉东线001-010通道', objType: '2', opstatus: '-1' })
  const line = { lineId: 'l-qd', lineName: '泉东线' }
  const { lineId: xlid, lineName } = line
  // Each row pairs a list's entry with the line expected in the report. In the first the line is
  // nested in the entry; in the second the entry has just an `opId`, so the line has to come from
  // the record. The third carries its name in `name` instead of `towerName`, and the last has no
  // line at all.
  for (const [row, item] of [
    [{ ...entry(), basCSection: { basCLine: { xlid, lineName } } }, line],
    [{ ...entry(), opId: 'op' }, line],
    [{ ...entry(), towerName: undefined, name: entry().towerName }, {}],
    [entry(), {}],
  ]) {
    answer('POST /xunshi/getOlvuJobOpForTdkh', () => ({ ttop: { opid: 'op', opuserid: 'u-liwei', ...line } }))
    gotoQianDao(row as PatrolEntry, '1')
    // The controller gets the parameters that `gotoQianDao` has really passed, so the translation
    // of the entry is tested along with the page.
    const ctrl = await opened(() => qianDao_tdkhCtrl(shownScreen()!.params as ChannelVisitParams))
    expect(ctrl.channel.name).toBe('泉东线001-010通道')
    ctrl.gotoDangerForTongdao()
    expect(shownScreen()).toMatchObject({
      name: 'defectsChannelReport',
      params: { item: { id: 'td-l-qd-1', ...item } },
    })
  }
})

// The columns are the case, what differs in the list's entry, what differs in the server's record,
// and whether photos may be added. The defaults describe the user's own record of today, so each
// of the first three rows changes a single thing.
test.each<[string, object, object, boolean]>([
  ["a colleague's entry", { activeFlag: 0 }, {}, false],
  ["a colleague's record", {}, { opuserid: 'u-wangfang' }, false],
  ['a record of an earlier day', {}, { canPaiZhao: '0' }, false],
  ["the user's own of today", {}, {}, true],
])('%s: may be added to or only looked at', async (_case, item, record, active) => {
  Object.assign(tongdaoItem, { opid: 'op', ...item })
  answer('POST /xunshi/getOlvuJobOpForTdkh', () => ({ ttop: { opid: 'op', opuserid: 'u-liwei', ...record } }))
  expect((await open()).state.active).toBe(active)
})

test.each([
  ['POST /xunshi/getOlvuJobOpForTdkh', 'loading'],
  ['POST /xunshi/getTowerOpListByTdOpId', 'towers'],
])('%s is refused: the page does not say that there is nothing, and asks again', async (url, part) => {
  // The channel is checked in first, so that the next page has a record and towers to ask for.
  await (await open()).qiandao()
  answer(url, () => ({ status: '1', flag: '查询失败' }))
  const page = await open(true)
  const loading = part === 'towers' ? page.towers!.loading : page.loading
  expect([loading.failed, toasts()]).toEqual([true, expect.arrayContaining(['查询失败'])])
  // Called without a handler, `answer` ends the refusal, so that `again` can succeed.
  answer(url)
  await loading.again()
  expect(loading.ready).toBe(true)
})

describe('the connection breaks', () => {
  test('before the check-in arrives: the same shot goes with the next attempt', async () => {
    const page = await open()
    answer(signInUrl, silence)
    expect(await answering(page.qiandao())).toBe('网络不稳定，请重新签到!')
    answer(signInUrl, demo[signInUrl])
    // whether it has arrived, this server cannot say
    answer('GET /xunshi/getTongdaokanhulist', failure)
    // The retry must use the shot already taken. If it took a new one and forgot the first, a file
    // would be left over and the count below would not be 0.
    await page.qiandao()
    expect(channelVisits(client.world)).toHaveLength(1)
    expect(client.files.size).toBe(0)
  })

  test.each([
    ['', false],
    [', also when the channel is opened again', true],
  ])('after the server has taken the check-in: its record is found, not an earlier one%s', async (_, leaves) => {
    let page = await open()
    const { id: channelId } = page.channel
    // A decoy: a record of the same user in the same channel, ten minutes old. A search by channel
    // and user alone could pick it in place of the new check-in.
    const intime = getNowFormatDate(new Date(Date.now() - 10 * 60_000))
    const earlier = { channelId, opid: 'earlier', opuserid: 'u-liwei', opusername: '李伟', intime }
    channelVisits(client.world).push({ ...earlier, fileList: [], towers: [] } as never)
    // The demo handler runs first, so the record exists on the server; the comma then returns the
    // silence, and the client never sees the answer.
    answer(signInUrl, (...call) => (demo[signInUrl](...call), silence()))
    await answering(page.qiandao())
    if (leaves) {
      page.leave()
      page = await open()
    }
    await page.qiandao()
    // The second `qiandao` finds the record instead of sending again, so there is one request
    // although it was called twice.
    expect(askedAll(signInUrl)).toHaveLength(1)
    // The demo server puts a new visit in front, so the first one is the check-in just made and
    // the decoy stands behind it.
    const [made] = channelVisits(client.world)
    expect(page.channel.opid).toEqual(made.opid)
    expect(channelVisits(client.world)).toHaveLength(2)
  })

  test('not at all, and a check-in for a task is refused: the periodic one of a moment before is not taken for it', async () => {
    const task = tongdaoItem
    // The same channel without its task fields is a periodic patrol, and its check-in leaves a
    // record that is just a moment old.
    tongdaoItem = { ...task, taskFlag: undefined, dayTaskId: undefined }
    await (await open()).qiandao()
    tongdaoItem = task
    const page = await open()
    answer(signInUrl, () => ({ status: '1', flag: '该任务尚未开始' }))
    expect(await answering(page.qiandao())).toBe('该任务尚未开始')
    // After a refusal the entry must stay without a record; taking over the periodic one would
    // file the task's photos under the wrong patrol.
    expect(page.channel.opid).toBeUndefined()
  })

  test('during photo and clip: both stay, are shown again and go up once, the cover after its clip', async () => {
    const page = await open()
    await page.qiandao()
    answer(fileUrl, silence)
    expect(await answering(page.takePhoto()!)).toBe('网络不稳定，请重新上传!')
    client.script['Camera recordVideo'] = { fullPath: localFile('clip.mp4'), name: 'clip.mp4', picPath: shoot() }
    await page.video()
    expect(toasts()).toContain('网络不稳定，请重新上传!')
    page.leave()
    // the client is started again
    await reloadOutbox()
    const again = await open()
    expect(again.files.photos.photos).toHaveLength(1)
    expect(again.files.clips.photos).toHaveLength(1)
    answer(fileUrl, demo[fileUrl])
    // The result is the number of entries still waiting, so 0 means that everything has gone up.
    expect(await sendWaiting()).toBe(0)
    const [visit] = channelVisits(client.world)
    // The check-in photo, the photo and the clip, once each. The cover is no file of its own in
    // this list but shows as `fenmianPath` of the clip.
    expect(visit.fileList.map(({ filetype }) => filetype)).toEqual(['0', '1', '2'])
    expect(visit.fileList[2].fenmianPath).toBeTruthy()
    expect(client.files.size).toBe(0)
  })
})

test('a channel that is checked in can be photographed without signal, also when it is opened again', async () => {
  const first = await open()
  await first.qiandao()
  first.leave()
  // Copied before the loop, because `answer` overwrites the handlers in `client.answers` and they
  // are put back further down.
  const answers = { ...client.answers }
  for (const key of Object.keys(answers)) answer(key, silence)
  context.internetStatus = false
  const page = await open()
  expect(page.loading.ready).toBe(true)
  await answering(page.takePhoto()!)
  expect(outbox.entries).toHaveLength(1)
  Object.assign(client.answers, answers)
  context.internetStatus = true
  await settled()
  // Nothing is tapped here: the return of the connection alone makes the page fetch the record
  // that it had to do without.
  expect(page.state.record?.opusername).toBe('李伟')
})

test('a photo and a clip that arrived though their answers got lost are not sent again', async () => {
  const page = await open()
  await page.qiandao()
  answer(fileUrl, (...call) => (demo[fileUrl](...call), silence()))
  await answering(page.takePhoto()!)
  client.script['Camera recordVideo'] = { fullPath: localFile('clip.mp4'), name: 'clip.mp4', picPath: shoot() }
  await page.video()
  // The files are now both on the server and in the outbox, and the page must recognise them as
  // the same ones.
  const { photos, clips } = (await open()).files
  expect([photos.photos.length, clips.photos.length], 'each is shown once').toEqual([1, 1])
  answer(fileUrl, demo[fileUrl])
  expect(await sendWaiting()).toBe(0)
  const { fileList } = channelVisits(client.world)[0]
  expect(fileList.map(({ filetype }) => filetype)).toEqual(['0', '1', '2'])
  // The cover still arrives, although the answer with the clip's id was lost; the id therefore has
  // to be recovered from the record.
  expect(fileList[2].fenmianPath).toBeTruthy()
})

describe('tower by tower', () => {
  // Plays the camera that photographs several units in one go: it picks the codes out of the text
  // it is given and returns one new shot for each. From "{code:'1'},{code:'2'}" it makes two
  // entries with the same codes, each with its own `filePath`.
  const shootUnits = (units: string) =>
    [...units.matchAll(/code:'([^']*)'/g)].map(([, code]) => `{code:'${code}',filePath:'${shoot()}'}`).join(',')
  // `void` matters: Vitest would take a function returned by `beforeEach` for a cleanup and call
  // it after the test.
  beforeEach(() => void (client.script['10'] = shootUnits))

  test('the first photo opens the record of the tower that all others go to, also after a broken connection', async () => {
    // a server may write an empty text where there is no record yet
    tongdaoItem.opid = ''
    answer('POST /xunshi/getTowerOpListByTdOpId', (...call) =>
      (demo['POST /xunshi/getTowerOpListByTdOpId'](...call) as { opid?: string }[]).map(tower => ({
        ...tower,
        opid: tower.opid ?? '',
      })),
    )
    const page = await open(true)
    const { towerLists, paizhaoQiandao } = page.towers!
    expect(asked('POST /xunshi/getTowerOpListByTdOpId')).toMatchObject({ id: '-trevo' })
    // The channel runs from tower 001 to 010, so index 5 is tower 006, where the phone stands;
    // other towers may be too far away for photos.
    const tower = towerLists.value[5]
    expect(await answering(paizhaoQiandao(tower)!)).toBe('请先对通道签到再进行操作')
    await page.qiandao()
    expect(asked(signInUrl)).toMatchObject({ dwhFlag: '1' })

    answer(towerUrl, silence)
    expect(await answering(paizhaoQiandao(tower)!)).toBe('网络不稳定，请重新上传!')
    page.leave()
    await reloadOutbox()
    answer(towerUrl, demo[towerUrl])
    await sendWaiting()
    const [visit] = channelVisits(client.world)
    // One round gives three photos. They share one tower record, though they were sent after the
    // page had closed and the outbox had been read again.
    expect(visit.towers.map(({ photos }) => photos.length)).toEqual([3])

    const again = await open(true)
    await again.towers!.paizhaoQiandao(again.towers!.towerLists.value[5])
    expect(visit.towers.map(({ photos }) => photos.length)).toEqual([6])
    // Two rounds were photographed, on two pages, but the list of units was fetched once.
    expect(askedAll('POST /xunshi/getPzlistForDwh')).toHaveLength(1)
    expect(toasts()).toContain('图片上传成功！')
  })

  test('photos over which the phone has ended the client go to their tower', async () => {
    const page = await open(true)
    await page.qiandao()
    // The camera never answers, as when the phone ends the client behind it. The call is therefore
    // passed to `settled` and not awaited, since it would not come to an end.
    client.script['10'] = () => new Promise(() => {})
    await settled(page.towers!.paizhaoQiandao(page.towers!.towerLists.value[5]))
    page.leave()
    client.script['10'] = shootUnits
    await open(true)
    // The reopened page offers to go on with the interrupted round, and its photos must reach the
    // tower for which it was begun.
    await tapQuestion('继续拍照')
    await settled()
    expect(channelVisits(client.world)[0].towers.map(({ photos }) => photos.length)).toEqual([3])
  })

  test('photos of the patrol of a tower, over which the phone has ended the client, keep waiting for that patrol', async () => {
    const page = await open(true)
    await page.qiandao()
    const tower = page.towers!.towerLists.value[5]
    client.script['10'] = () => new Promise(() => {})
    // The interrupted round has the same tower name but belongs to the patrol of towers, so the
    // name alone does not tell whose round it is.
    await settled(photographUnits(tower.towerName, [{ value: '1', label: '塔全貌' }]))
    page.leave()
    client.script['10'] = shootUnits
    const again = await open(true)
    expect(question()).toBeUndefined()
    await again.towers!.paizhaoQiandao(again.towers!.towerLists.value[5])
    // The channel's own round is finished, and the stored round of the other patrol is still there
    // for it.
    expect(storedList('checklistRounds')).toEqual([expect.stringContaining(tower.towerName)])
  })

  test('a first photo whose answer got lost is sent once, and those behind it go to the record that it has opened', async () => {
    const page = await open(true)
    await page.qiandao()
    answer(towerUrl, (...call) => (demo[towerUrl](...call), silence()))
    await answering(page.towers!.paizhaoQiandao(page.towers!.towerLists.value[5])!)
    // The server already holds the first photo, while the phone still keeps it with the two behind
    // it. The page shows three and not four, so the first is recognised as the same.
    expect((await open(true)).towers!.towerLists.value[5].videoFiles).toHaveLength(3)
    answer(towerUrl, demo[towerUrl])
    expect(await sendWaiting()).toBe(0)
    const [{ towers }] = channelVisits(client.world)
    expect(towers.map(({ photos }) => photos.length)).toEqual([3])
    // The page that was open during the loss also learns the record's id, although the sending
    // happened outside it.
    expect(page.towers!.towerLists.value[5].opid).toEqual(towers[0].opid)
  })

  test('the page ends while it still reads the new photos: all of them are kept', async () => {
    const page = await open(true)
    await page.qiandao()
    // The preview of the first photo never comes, which holds the page in the middle of reading
    // them.
    vi.spyOn(files, 'preview').mockReturnValueOnce(new Promise(() => {}))
    await settled(page.towers!.paizhaoQiandao(page.towers!.towerLists.value[5]))
    page.leave()
    // All three photos are in the outbox before their previews are read; storing them one by one
    // after each preview would lose them here.
    expect(outbox.entries).toHaveLength(3)
  })

  test('a refused photo is kept, and those behind it wait for the next ones', async () => {
    const page = await open(true)
    await page.qiandao()
    let count = 0
    // The first upload opens the tower's record, the second is refused, and later ones pass again.
    answer(towerUrl, (...call) => (++count === 2 ? { status: '9', flag: '照片模糊' } : demo[towerUrl](...call)))
    const tower = page.towers!.towerLists.value[5]
    expect(await answering(page.towers!.paizhaoQiandao(tower)!)).toBe('照片模糊')
    expect(outbox.entries).toMatchObject([
      { state: 'failed', fields: { opid: tower.opid } },
      { state: 'waiting', fields: { opid: tower.opid } },
    ])
    // Two uploads were tried, so the refusal stops the row: the third photo was not sent, and its
    // file is kept beside the refused one.
    expect({ sent: count, filesLeft: client.files.size }).toEqual({ sent: 2, filesLeft: 2 })

    // he photographs again: what waits and what is new goes up, and the refused one is left to him
    await page.towers!.paizhaoQiandao(tower)
    expect(toasts()).toContain('图片上传成功！')
    expect(outbox.entries).toMatchObject([{ state: 'failed', reason: '照片模糊' }])
    // Five photos: the first of the old round, the one that waited behind the refusal, and three
    // new ones. The refused photo is not among them.
    expect(channelVisits(client.world)[0].towers.map(({ photos }) => photos.length)).toEqual([5])
  })

  test('who has left the page while his position was looked for is not photographed anything', async () => {
    const page = await open(true)
    await page.qiandao()
    const { fix } = phone
    let find = () => {}
    // Holds the search for a position until `find` is called, and then answers with the real
    // function, which was saved before it was replaced.
    phone.fix = async how => (await new Promise<void>(resolve => (find = resolve)), fix(how))
    await settled(page.towers!.paizhaoQiandao(page.towers!.towerLists.value[5]))
    page.leave()
    find()
    await settled()
    // '10' is the camera call for a tower's units; it must not be made for a page that has been
    // left in the meantime.
    expect(client.native.filter(([, , [type]]) => type === '10')).toHaveLength(0)
  })

  test('too far from a tower the camera stays closed', async () => {
    const page = await open(true)
    await page.qiandao()
    // Index 0 is tower 001, and the phone stands at 006.
    expect(await answering(page.towers!.paizhaoQiandao(page.towers!.towerLists.value[0])!)).toMatch(/^您距离杆塔还有/)
    expect(client.native.filter(([, , [type]]) => type === '10')).toHaveLength(0)
  })
})

test('the map opens in place of the list; where it cannot, its tab can be tapped again', async () => {
  goto('index')
  goto('tongdaoXunshiList')
  // The strip is tied to the life of the list that is on top of the stack, as it would be inside
  // that screen.
  const strip = openScreen(menuOfBottom_tdxsCtrl, stack.at(-1)!.life).ctrl
  answer('GET /map/chooseSignTower', silence)
  // The map needs the towers before it can open. When they do not come, both the selection and the
  // remembered tab must stay at the list, or a second tap on the map would have no effect.
  await expect(strip.tap('map')).rejects.toThrow()
  expect(strip.selected).toBe('zhouqi')
  expect(remembered.tongdaourl_tdxs).toBe('zhouqi')
  answer('GET /map/chooseSignTower', () => ({ t: [] }))
  await strip.tap('map')
  // The map takes the place of the list in the stack, so going back leads to 'index' and not to
  // the list.
  expect(stack.map(open => open.name)).toEqual(['index', 'tongdaoXunshiMap'])
  expect(locals.getObject('tiaozhanPage_tdxs')).toEqual({ type: 'map', url: 'tongdaoXunshiMap', param: 'map' })
})

describe('the lists', () => {
  test('pages of seven, by name, for one position; the server says once how channels are patrolled', async () => {
    const { ctrl, leave } = openScreen(() => channelListCtrl('task'))
    await settled()
    expect(ctrl.list).toMatchObject({ rows: { length: 7 }, more: true })
    await ctrl.list.loadMore()
    // A search text of blanks counts as no search: the request must carry an empty name.
    ctrl.text = '  '
    await ctrl.list.refresh()
    expect(askedAll('GET /xunshi/getTongdaoXunShiListForRenwu').map(({ params }) => params)).toMatchObject([
      { pageNo: '1', pageSize: '7', name: '' },
      { pageNo: '2' },
      { pageNo: '1', name: '' },
    ])
    client.world.settings.tongdao_dianwei_flag = { value: '1' }
    const [row] = ctrl.list.rows
    await ctrl.open(row)
    // The setting is changed between two openings, and the page for single towers still opens:
    // this controller asked the server once and keeps the answer. The periodic list further down
    // is a new controller and gets the new value.
    client.world.settings.tongdao_dianwei_flag = { value: '0' }
    await ctrl.open(row)
    expect(shownScreen()?.name).toBe('qianDao_tdkh_dwh')
    // `toBe` checks for the identical object; with a copy the check-in would not show in the list.
    expect(shownScreen()?.params.tongdaoItem).toBe(row)
    expect(row.taskFlag).toBe(1)

    leave()
    const { ctrl: periodic, ...screen } = openScreen(() => channelListCtrl('periodic'))
    await settled()
    await periodic.open(periodic.list.rows[0])
    screen.leave()
    expect(shownScreen()?.name).toBe('qianDao_tdkh')
    expect(shownScreen()?.params.tongdaoItem).not.toHaveProperty('taskFlag')
  })

  test('who has scrolled down in the evening finds the same channels in the morning', async () => {
    vi.setSystemTime(new Date(2026, 11, 1, 20))
    const { list } = await opened(() => channelListCtrl('task'))
    await list.loadMore()
    const { length } = list.rows
    vi.setSystemTime(new Date(2026, 11, 2, 7))
    await settled(resumes.tell())
    // Four requests: two pages in the evening, and the same two in the morning. Loading just the
    // first page again would shorten the list under the user.
    expect(askedAll('GET /xunshi/getTongdaoXunShiListForRenwu')).toHaveLength(4)
    expect(list.rows).toHaveLength(length)
  })

  test('a channel that was left open in the evening takes no more photos, and the list below has it for today', async () => {
    vi.setSystemTime(new Date(2026, 11, 1, 17))
    const below = openScreen(() => channelListCtrl('task'))
    await settled()
    const { list } = below.ctrl
    tongdaoItem = list.rows[0]
    // The list stays alive beneath the page and is shown again later, unlike after `leave`.
    below.cover()
    const page = await open()
    await page.qiandao()
    expect([page.state.active, !!list.rows[0].opid]).toEqual([true, true])
    vi.setSystemTime(new Date(2026, 11, 2, 7))
    resumes.tell()
    // The day has changed while the page was open, so yesterday's record is closed to new photos
    // without the page being loaded again.
    expect(page.state.active).toBe(false)
    page.leave()
    await settled(below.show())
    expect(list.rows[0]).toMatchObject({ id: tongdaoItem.id })
    // The row is still the same channel, but the check-in of yesterday must not count for today.
    expect(list.rows[0].opid).toBeUndefined()
  })

  test.each([
    ['is checked in', demo[signInUrl], '已签到'],
    ['has got no answer yet', silence, '0米'],
  ])('a list that is loaded again below the check-in knows that the channel %s', async (_case, signedIn, right) => {
    const listUrl = 'GET /xunshi/getTongdaoXunShiListForRenwu'
    const below = openScreen(() => channelListCtrl('task'))
    await settled()
    const { list, look } = below.ctrl
    // this server does not list the check-ins
    const withCheckIns = client.answers[listUrl]
    // With `opid` removed from each row, the list can know of the check-in from the phone alone.
    answer(listUrl, (...call) => (withCheckIns(...call) as ChannelItem[]).map(row => ({ ...row, opid: undefined })))
    tongdaoItem = list.rows[0]
    below.cover()
    const page = await open()
    // Renewed before the check-in, the list has new rows, and the page holds an entry that is no
    // longer among them. Writing to that entry would not be enough.
    await list.renew()
    answer(signInUrl, signedIn)
    await settled(page.qiandao())
    await list.renew()
    expect(look(list.rows[0]).right).toBe(right)
    // Without an answer the row still shows its distance, but it is marked as `unanswered`, so the
    // open check-in is not forgotten.
    expect(!!list.rows[0].unanswered).toBe(right !== '已签到')
  })

  test('without signal in the morning no channel takes photos for the patrol of yesterday', async () => {
    vi.setSystemTime(new Date(2026, 11, 1, 17))
    const { list } = await opened(() => channelListCtrl('task'))
    tongdaoItem = list.rows[0]
    const evening = await open()
    await evening.qiandao()
    evening.leave()
    // Kept now, because the list removes it from its row when the day changes.
    const { opid } = list.rows[0]
    answer('GET /xunshi/getTongdaoXunShiListForRenwu', silence)
    answer('POST /xunshi/getOlvuJobOpForTdkh', silence)
    // On the same evening the check-in stored on the phone is enough to go on without signal.
    expect((await open()).state.active).toBe(true)
    vi.setSystemTime(new Date(2026, 11, 2, 7))
    await settled(resumes.tell())
    // The morning's request fails and the old rows stay, but they must lose yesterday's check-ins
    // all the same.
    expect([list.failed, list.rows[0].opid]).toEqual([true, undefined])
    // a to-do list of yesterday still has the check-in
    tongdaoItem = { ...tongdaoItem, opid }
    expect((await open()).state.active).toBe(false)
  })

  test('a new sign point goes up with photo and tower; one that waited does not overwrite a later one', async () => {
    const url = 'POST /image/uploadImageForNewURL'
    const ctrl = await opened(() => channelListCtrl('task'))
    const item = { ...tongdaoItem, siginTower: '', siginTowerNo: '' } as ChannelItem
    const check = async () => {
      // A spy, so that the test can see whether the sheet has been closed.
      const close = vi.fn()
      const sheet = await opened(() => signPoint(item, close))
      return { ...sheet, close }
    }
    // the sheet opens while there is no signal: the towers are asked for again when they are needed
    const towersUrl = 'GET /xunshi/getSigninTowerForTongdao'
    answer(towersUrl, silence)
    const first = await check()
    answer(towersUrl)
    // Photo, tower and distance are checked in this order, and the first that is missing or needs
    // a decision stops the sending with its question.
    expect(await answering(first.submit())).toBe('请拍摄照片？')
    await first.paizhao()
    expect(client.native.at(-1)?.[2]).toMatchObject([{ flagTopRightText: '李伟(通道校验)' }])
    expect(await answering(first.submit())).toBe('请选择签到杆塔？')
    const choosing = first.selectTower()
    await tapSheet('005')
    await choosing
    expect(await answering(first.submit(), '取消')).toBe('此次定位的坐标与原坐标相距0米，确认提交？')
    // Declining the distance keeps the photo and sends nothing, so the user can submit again
    // without another shot.
    expect(first.state.photo?.file).toEqual(expect.any(String))
    expect(askedAll(url)).toHaveLength(0)
    answer(url, silence)
    const sending = first.submit()
    await settled()
    // Two questions follow each other here, the distance and then the lost connection, so the
    // first is tapped by hand and `answering` takes the second.
    await tapQuestion('确定')
    expect(question()?.text).toBe('网络不稳定，已拍的照片保存在手机上，联网后自动上传')
    await answering(sending)
    // The sheet closes although nothing has arrived, because the correction is now in the outbox.
    expect({ closed: first.close.mock.calls.length, waiting: outbox.entries.length }).toEqual({ closed: 1, waiting: 1 })

    const second = await check()
    await second.paizhao()
    second.state.gtid = 'l-qd-007'
    client.answers[url] = () => ({ status: '0' })
    const before = askedAll('GET /xunshi/getTongdaoXunShiListForRenwu').length
    await answering(second.submit())
    await settled()
    expect(toasts()).toContain('通道校验成功')
    // The older correction must not stay in the outbox: sent after this one, it would replace
    // tower 007 with the earlier choice.
    expect({ waiting: outbox.entries.length, filesLeft: client.files.size }).toEqual({ waiting: 0, filesLeft: 0 })
    expect(asked(url)).toMatchObject({ type: 'gtjy', gtid: 'l-qd-007', towerDistance: '0', towerType: '2' })
    expect(askedAll('GET /xunshi/getTongdaoXunShiListForRenwu')).toHaveLength(before + 1)
    expect(ctrl.list.failed).toBe(false)
  })

  test('the photo of a sign point is there again after the phone has ended the client', async () => {
    const open = async () => {
      const screen = openScreen(() => signPoint({ ...tongdaoItem, siginTower: '' } as ChannelItem, () => {}))
      await settled()
      return screen
    }
    const { ctrl } = await open()
    await ctrl.paizhao()
    const choosing = ctrl.selectTower()
    await tapSheet('005')
    await choosing
    await settled()
    const { gtid, position, photo } = ctrl.state
    // The first sheet is not left before the second opens, as when the phone ends the client.
    // Leaving the sheet, as is done next, discards the stored photo and tower instead.
    const again = await open()
    expect(again.ctrl.state).toMatchObject({ gtid, position, photo: { file: photo!.file } })
    again.leave()
    await settled()
    expect((await open()).ctrl.state).toMatchObject({ gtid: '', photo: undefined })
  })

  test('who reads a message while he corrects a sign point finds its photo again; who closes the sheet begins anew', async () => {
    goto('tongdaoXunshiForRenWuList')
    const { ctrl } = openScreen(() => channelListCtrl('task'), stack.at(-1)!.life)
    await settled()
    const check = () => settled(tapButton(ctrl.actions(ctrl.list.rows[0]), '校验'))
    // One entry for each open popup, holding the file of its photo: an empty list means that no
    // sheet is open, and `undefined` a sheet without a photo.
    const sheets = () => feedback.popups.map(({ props }) => props.sheet.state.photo?.file)
    await check()
    await settled(feedback.popups[0].props.sheet.paizhao())
    const [file] = sheets()
    goto('messageInform')
    await settled()
    // While the message is in front the sheet is gone from the popups, yet its photo must survive
    // until the user comes back.
    expect([sheets(), file]).toEqual([[], expect.any(String)])
    back()
    await settled()
    expect(sheets()).toEqual([file])
    // Closing the sheet without an answer gives the correction up, so its file is deleted and the
    // next sheet starts empty.
    await settled(feedback.popups[0].done())
    expect(client.files.size).toBe(0)
    await check()
    expect(sheets()).toEqual([undefined])
    const { sheet } = feedback.popups[0].props
    await settled(sheet.paizhao())
    sheet.state.gtid = 'l-qd-007'
    await answering(sheet.submit())
    await settled()
    expect([sheets(), toasts().at(-1)]).toEqual([[], '通道校验成功'])
  })

  test('the records of a period that other lists share; those of others are only looked at', async () => {
    // The period lies in the shared context, from which the list takes its first dates and to
    // which a search writes the new ones back.
    Object.assign(context, { firstDateStr: '2026-01-01', endDateStr: '2026-02-01' })
    answer('GET /xunshi/getTongdaokanhulist', () => [{ opuserid: 'u-liwei' }, { opuserid: 'u-wangfang' }])
    const ctrl = await opened(tongdaoXunshiJiluListCtrl)
    expect(asked('GET /xunshi/getTongdaokanhulist')).toEqual({
      beginIntimeStr: '2026-01-01',
      endIntimeStr: '2026-02-01',
      fromApp: '1',
    })
    const [mine, other] = ctrl.list.rows
    await ctrl.open(mine)
    await ctrl.open(other)
    // `activeFlag` 0 marks the colleague's record to be looked at only, the same mark that the
    // check-in page obeys; the user's own record gets none.
    expect({ mine: mine.activeFlag, other: other.activeFlag }).toEqual({ mine: undefined, other: 0 })
    Object.assign(ctrl.filter!.form, { endDateStr: '2026-03-01', opusername: '王' })
    await ctrl.filter!.search()
    expect(asked('GET /xunshi/getTongdaokanhulist')).toMatchObject({ endIntimeStr: '2026-03-01', opusername: '王' })
    expect(context.endDateStr).toBe('2026-03-01')
    // The server may send an empty text instead of an empty list, which must give no rows and no
    // error message.
    answer('GET /xunshi/getTongdaokanhulist', () => '')
    await ctrl.list.refresh()
    expect({ rows: ctrl.list.rows, toasts: feedback.toasts }).toEqual({ rows: [], toasts: [] })
  })
})
