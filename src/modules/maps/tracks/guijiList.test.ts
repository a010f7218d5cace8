import { expect, test, vi } from 'vitest'
import { Reply } from '../../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  client,
  localFile,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { addTrack, trackMarks, trackPoints, tracks } from '@/domain/local/tracks'
import { guijiListCtrl } from './guijiList'
import { trackDetail } from './requests'
import { uploadGuiji } from './upload'
import { formatSeconds, lengthText } from './words'

const finished = { user_id: 'u-liwei', status: '0', type: 2, target_tower_id: 'l-qd-007', public_flag: '2' }
async function keepTrack(points: number) {
  signIn()
  const place = { placemark_id: 'g1', jd_gps: '117.1', wd_gps: '36.6' }
  const point = (sort: number) => ({ id: `p${sort}`, placemark_id: 'g1', sort, lnt_gps: 117, lat_gps: 36, speed: ' ' })
  await addTrack({ ...finished, id: 'g1', name: '北坡', distance_all: 1500, long_time: 125 })
  await qavdb.transaction([
    trackPoints.insert(Array.from({ length: points }, (_, sort) => point(sort))),
    trackMarks.insert([
      { ...place, id: 'm1', track_no: 1, type: 1, filepath: '', remarks: '过桥' },
      { ...place, id: 'm2', track_no: 2, type: 3, filepath: localFile('voice.amr') },
    ]),
  ])
}
async function openList() {
  const { ctrl } = openScreen(guijiListCtrl)
  await vi.waitFor(() => expect(ctrl.screen.list.loaded).toBe(true))
  return { ...ctrl, ids: () => ctrl.screen.rows.map(row => row.id) }
}

test('times and lengths', () => {
  expect([0, 59, 3605, 360000].map(formatSeconds)).toEqual(['00:00:00', '00:00:59', '01:00:05', '100:00:00'])
  expect([undefined, 999, '1500'].map(length => lengthText(length, '千米'))).toEqual(['0米', '999米', '1.5千米'])
  expect(lengthText(1000, '公里', 2)).toBe('1.00公里')
})

test('the phone lists the own finished tracks that are not uploaded; the source chosen last is kept', async () => {
  signIn()
  for (const row of [
    { id: 'old', name: '北坡', start_time: '2026-12-01 08:00:00' },
    { id: 'new', name: '南坡', start_time: '2026-12-02 08:00:00' },
    { id: 'paused', status: '2' },
    { id: 'sent', upload_flag: 1 },
    { id: 'hers', user_id: 'u-wangfang' },
  ])
    await addTrack({ ...finished, ...row })
  const { screen, ids } = await openList()
  expect(ids()).toEqual(['new', 'old'])
  expect(toasts()).toEqual(['长按可删除轨迹...'])
  expect(client.native[0][2].slice(0, 2)).toEqual(['18', '11'])
  screen.text = '北'
  await screen.restart()
  expect(ids()).toEqual(['old'])

  await screen.show('2')
  expect(asked('GET /bas/getGuijiRecordList')).toEqual({ pageNo: '1', pageSize: '6', name: '北' })
  feedback.toasts.length = 0
  const again = await openList()
  expect(again.screen.tab).toBe('2')
  expect(again.ids()).toHaveLength(6)
  expect(again.screen.list.more).toBe(true)
  expect(toasts()).toEqual([])
})

test('an upload sends the row, the points by hundreds and the marks, and the track leaves the list', async () => {
  await keepTrack(101)
  const { screen, ids } = await openList()
  await screen.actions(screen.rows[0])[1].tap()
  expect(client.requests.map(({ key }) => key.split('/').pop())).toEqual([
    'uploadGuijiRecord',
    'uploadGuijiZuobiao',
    'uploadGuijiZuobiao',
    'uploadGuijiMark',
    'uploadImageForNewURL',
  ])
  const [header, , rest, text, voice] = client.requests
  expect(header.params).toMatchObject({ id: 'g1', dishizouxiang: '2', distanceAllStr: '1500', longTimeStr: '125' })
  expect(rest.json.zuobiaoList).toMatchObject([{ sortStr: 100, dhInfo: '未知', speedStr: '0', altitudeStr: 0 }])
  expect(text.params).toMatchObject({ placemarkId: 'g1', trackNoStr: '1', type: '1', filepath: '', remarks: '过桥' })
  expect(voice.params).toMatchObject({ type: 'guiji', fileType: '3', userid: 'u-liwei' })
  expect(voice.files).toMatchObject([{ name: 'voice.amr', type: 'image/jpeg' }])
  expect(question()?.text).toBe('数据上传成功！')
  expect(ids()).toEqual([])
  expect(await trackPoints.count()).toBe(101)
  expect(client.files.size).toBe(1)
})

test('a track that is deleted leaves its points, marks and files to the track service', async () => {
  await keepTrack(3)
  const { screen, ids, deleteJilu } = await openList()
  const deleted = deleteJilu(screen.rows[0])
  await tapQuestion('确认')
  await deleted
  expect([ids(), await trackPoints.count(), await trackMarks.count(), client.files.size]).toEqual([[], 3, 2, 1])
})

test('a track that was sent before goes up again, in whatever words the server says that it has it', async () => {
  await keepTrack(1)
  for (const key of ['POST /bas/uploadGuijiRecord', 'POST /bas/uploadGuijiZuobiao']) {
    const works = client.answers[key]
    answer(key, (...call) => (works(...call), { status: '2', flag: '轨迹已存在' }))
  }
  expect(await uploadGuiji('g1')).toBe(true)
})

const refusal = () => ({ flag: '保存失败' })
test.each([
  ['POST /bas/uploadGuijiRecord', 1, silence, '网络超时，请稍后再试!'],
  ['POST /bas/uploadGuijiRecord', 1, refusal, '保存失败'],
  ['POST /bas/uploadGuijiZuobiao', 2, silence, '上传失败，请重试！'],
  ['POST /bas/uploadGuijiZuobiao', 3, () => new Reply(200, ''), '上传失败，请重试！'],
  ['POST /bas/uploadGuijiZuobiao', 1, refusal, '上传失败，请重试！'],
  ['POST /bas/uploadGuijiMark', 1, refusal, '保存失败'],
  ['POST /image/uploadImageForNewURL', 1, silence, '网络不稳定，请尝试重新上传'],
])('cut at %s number %i, the track stays and is sent whole the next time', async (key, nth, fail, told) => {
  await keepTrack(250)
  const works = client.answers[key]
  answer(key, (...call) => (askedAll(key).length === nth ? fail() : works(...call)))
  await uploadGuiji('g1').catch(() => {})
  expect(question()?.text ?? toasts()[0]).toBe(told)
  expect(client.requests.at(-1)!.key).toBe(key)
  expect(feedback.overlays).toEqual([])
  expect((await openList()).ids()).toEqual(['g1'])

  expect(await uploadGuiji('g1')).toBe(true)
  expect(await trackDetail('g1')).toMatchObject({ pointList: { length: 250 }, markList: { length: 2 } })
})

const tooLarge = () => answer('POST /image/uploadImageForNewURL', () => new Reply(413))
test.each([
  ['is gone', () => client.files.clear(), [['保留', '确定']], ['放弃文件']],
  ['is too large', tooLarge, [['确定'], ['保留']], ['放弃文件', '放弃文件']],
])('a track whose file %s goes up without it once the user agrees; the remark is kept', async (_, spoil, noes, yes) => {
  await keepTrack(1)
  await qavdb.transaction([trackMarks.update({ id: 'm2' }, { remarks: '有狗' })])
  spoil()
  async function leftAfter(taps: string[]) {
    const ended = uploadGuiji('g1')
    for (const tap of taps) {
      await vi.waitFor(() => expect(question()).toBeDefined())
      await tapQuestion(tap)
    }
    await ended
    return (await openList()).ids()
  }
  for (const no of noes) expect(await leftAfter(no)).toEqual(['g1'])
  expect(await leftAfter(yes)).toEqual([])
  expect(await trackDetail('g1')).toMatchObject({ markList: [{ remarks: '过桥' }, { type: 1, remarks: '有狗' }] })
})

test('an upload that takes too long is cancelled without a word of the network, and the track stays', async () => {
  await keepTrack(3)
  const points = 'POST /bas/uploadGuijiZuobiao'
  answer(points, () => new Promise<never>(() => {}))
  const uploaded = uploadGuiji('g1')
  await vi.waitFor(() => expect(asked(points)).toBeDefined())
  feedback.overlays.at(-1)!.cancel!()
  expect(await uploaded).toBe(false)
  expect({ told: question(), toast: toasts().at(-1) }).toEqual({ told: undefined, toast: '已取消上传' })
  expect((await openList()).ids()).toEqual(['g1'])
})

test('a track on the server is opened by its tower, and deleted by its owner only', async () => {
  await keepTrack(0)
  await uploadGuiji('g1')
  await tapQuestion('确定')
  const { screen, ids, deleteJilu } = await openList()
  await screen.show('2')
  const buttons = () => screen.rows.slice(0, 2).map(row => screen.actions(row).map(({ label }) => label))
  expect(buttons()).toEqual([['删除'], []])
  await deleteJilu(screen.rows[1])
  expect(toasts()).toContain('不能删除其他人录入的轨迹...')
  await screen.open(screen.rows[0])
  expect(shownScreen()?.params.root_guijiTower).toMatchObject({ id: 'l-qd-007', recordId: 'g1' })

  const works = client.answers['GET /bas/deleteGuijiById']
  for (const [server, told, kept] of [
    [() => '删除失败', '删除失败', true],
    [works, '删除成功!', false],
  ] as const) {
    answer('GET /bas/deleteGuijiById', server)
    void deleteJilu(screen.rows[0])
    await tapQuestion('确认')
    await settled()
    expect(question()?.text).toBe(told)
    expect(ids().includes('g1')).toBe(kept)
    await tapQuestion('确定')
  }
})

test('two open tracks are both ended from the list', async () => {
  signIn()
  client.script['18'] = async (command: string, end: { traceId: string }) => {
    if (command === '0') await qavdb.transaction([tracks.update({ id: end.traceId }, { status: 0 })])
    return 'ok'
  }
  for (const status of ['1', '2']) await addTrack({ ...finished, id: `g${status}`, status })
  const { screen } = await openList()
  const buttons = () => screen.rows.flatMap(row => screen.actions(row))
  for (const metres of [100, 200]) {
    expect(buttons()[0].label).toBe('结束采集')
    // the one that is recording grows meanwhile
    await qavdb.transaction([tracks.update({ status: '1' }, { distance_all: metres })])
    const ended = buttons()[0].tap()
    await vi.waitFor(() => feedback.popups[0].done(true))
    await ended
  }
  expect(buttons().map(button => button.label)).toEqual(['删除', '上传', '删除', '上传'])
})
