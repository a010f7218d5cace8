/*
 * Plays visits at a tower and at a channel point against a scripted phone and the local database,
 * then checks what the user is asked and which rows, files and stored photos remain. Each test
 * starts signed in and without a network, opens a controller, moves the phone or the clock, and
 * presses check-in, photo or check-out. Opening the page anew stands for coming back to it, so the
 * visit has to be rebuilt from storage. Calls that wait for the user are started first, answered
 * through the sheet or question, and awaited last.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { account, context } from '@/core/context'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { locals, saveSetting, setting, storedList } from '@/core/locals'
import { goto, resumes, stack } from '@/core/screens'
import { visitFiles, visits } from '@/domain/local/visits'
import { patrolOfToday } from '@/domain/visit/keptVisit'
import VisitHead from '@/domain/visit/VisitHead.vue'
import { phone } from '@/plugins/phone'
import {
  client,
  localFile,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { cameras, configure, here, standAway, until } from '../../../../test/offlineVisits'
import { qianDao_offlineCtrl } from './qianDao_offline'
import { qianDao_tdkh_offlineCtrl } from './qianDao_tdkh_offline'
import type { OfflineTarget } from './target'

const tower = { id: 'l-qd-005', tower_name: '泉东线5号', tower_no: '005', ...here }
/**
 * The list starts with the unit of `olvu_xunshi_bf`, which can be photographed before the
 * check-in, followed by those of `olvu_xunshi_zy`. So index 0 is unit '2', index 1 is unit '1' and
 * index 2 is unit '3'.
 */
const units = { olvu_xunshi_bf: '2', olvu_xunshi_zy: '1,3' }
let watermarks: () => string[]
beforeEach(() => {
  signIn('liwei')
  phone.isAndroid = () => true
  // `client.fix` is read at each call, so a test can move the phone while the page is open.
  client.script['LocationProvider getPosition'] = () => ({
    latitude: client.fix.latitude,
    lontitude: client.fix.longitude,
  })
  context.internetStatus = false
  watermarks = cameras()
})

/**
 * Opens the page and returns once its visit has loaded. The controller and its visit are flattened
 * into one object; where both have a member of the same name, that of the visit wins.
 */
async function open(more: Partial<OfflineTarget> = {}) {
  const { ctrl, leave } = openScreen(() => qianDao_offlineCtrl({ qianDaoTowerParams: { ...tower, ...more } }))
  await until(() => ctrl.visit.loading.ready)
  return { ...ctrl, ...ctrl.visit, leave }
}
type Page = Pick<Awaited<ReturnType<typeof open>>, 'units'>
const shoot = ({ units }: Page, index: number) => units.takeUnitPhoto(units.units[index])
/**
 * The file names per unit, in the order of the units: `[['p1.jpg'], [], []]` is one photo in the
 * first unit.
 */
const photos = ({ units }: Page) => units.units.map(unit => unit.photoList.map(one => one.imageURI.split('/').pop()))
/**
 * Works on the first photo of the unit, which must exist. The menu's promise ends only after the
 * last tap, so it is awaited at the end; each tap waits for its own sheet, as '异常' is followed by
 * a second one with the kinds of problems.
 */
async function act({ units }: Page, index: number, ...taps: string[]) {
  const unit = units.units[index]
  const done = units.openPhotoMenu(unit.value, unit.photoList[0])
  for (const tap of taps) await until(sheet).then(() => tapSheet(tap))
  await done
}

describe('at a tower', () => {
  // 300 m are added to whichever distance applies: 500 gives 800, 100 gives 400, 900 gives 1200,
  // and the target's own 5000 gives 5300. With none configured the limit is 1000 m in all.
  const distances = { patrol_app_diatance: '500', teshu_distance: '100', jiancha_diatance: '900' }
  test.each<[string, Record<string, string>, Partial<OfflineTarget>, number]>([
    ['the configured distance and 300 m', distances, { workContent: '' }, 800],
    ['that of special patrols', distances, { workContent: '1' }, 400],
    ['that of supervision', distances, { workContent: '2' }, 1200],
    ["the target's own", distances, { qiandaodistance: 5000 }, 5300],
    ['1000 m without any', { other: '1' }, {}, 1000],
  ])('the check-in is allowed within %s', async (_case, items, target, metres) => {
    await configure(items)
    const page = await open(target)
    standAway(metres + 0.1)
    await page.qiandao()
    // The distance is shown rounded up: at 800.1 m the text says 801, so it cannot name the very
    // limit that was exceeded.
    expect(question()?.text).toContain(`目前距离杆塔${metres + 1}米！`)
    expect(await visits.count()).toBe(0)
    standAway(metres - 0.1)
    await page.qiandao()
    expect(await visits.count()).toBe(1)
  })

  test('the arrival is told once, by the configured distance, and asks no server', async () => {
    await configure({ patrol_app_diatance: '200' })
    // Emptied before the page opens, so that the last check covers this page's requests alone.
    client.requests = []
    vi.useFakeTimers()
    standAway(600)
    // The target's own distance would allow any place, yet the hint goes by the configured one:
    // 200 + 300 makes 500 m, so 600 m is outside and 400 m is inside.
    const page = await open({ qiandaodistance: 1e11 })
    await vi.advanceTimersByTimeAsync(1100)
    expect(page.state).toMatchObject({ inRange: false, outside: '距离杆塔还有600米，请靠近后再签到' })
    standAway(400)
    await vi.advanceTimersByTimeAsync(5000)
    expect(toasts()).toEqual(['已到签到范围内，可以进行签到操作'])
    // Another five seconds within range must not repeat the message.
    await vi.advanceTimersByTimeAsync(5000)
    expect(toasts()).toEqual([])
    expect(client.requests).toEqual([])
    expect(await visits.count()).toBe(0)
  })

  test('a phone that has found no place checks nobody in, also where any distance will do', async () => {
    // The smallest positive number a double can hold. It is not 0, so a mere test for zero would
    // take it for a real coordinate.
    client.fix = { ...client.fix, latitude: 4.9e-324, longitude: 4.9e-324 }
    const page = await open({ qiandaodistance: 1e11 })
    await page.qiandao()
    expect([question()?.text, await visits.count()]).toEqual([expect.stringContaining('无法获取到位置信息'), 0])
  })

  test.each([
    [true, '今天已完成该杆塔的巡视'],
    ['sent', '未收到答复，可能已经完成'],
  ] as const)(
    'who has ended a visit there with signal today is asked before he begins another (%s)',
    async (ended, text) => {
      patrolOfToday(tower.id).change({ ended })
      const page = await open({ qiandaodistance: 5000 })
      // Not awaited, because the check-in waits for the answer to the question; awaiting it here
      // would block the test.
      void page.qiandao()
      await until(question)
      expect([question()?.text, await visits.count()]).toEqual([expect.stringContaining(text), 0])
      await tapQuestion('仍要签到')
      await until(() => page.state.visit)
      expect(await visits.count()).toBe(1)
    },
  )

  // The memory of an ended patrol holds neither for spot photos nor for a different task, so both
  // check-ins go through without a question.
  test.each([
    ['takes spot photos there', { richang_type: 2 as const }],
    ['patrols it for another task', { workIdForDay: 'task-2' }],
  ])('who has ended a patrol there today is not asked when he then %s', async (_, target) => {
    patrolOfToday(tower.id).change({ ended: true })
    const page = await open({ qiandaodistance: 5000, ...target })
    await page.qiandao()
    expect([question(), await visits.count()]).toEqual([undefined, 1])
  })

  test('a tower without coordinates says at once that nobody can check in there', async () => {
    expect((await open()).state.nowhere).toBe('')
    expect((await open({ latitude_gps: '' })).state.nowhere).toBe('该杆塔没有坐标，无法签到！')
  })

  test.each([
    ['at midnight', 1, false],
    ['in the morning', 10, true],
  ])("who comes back to a task's tower %s, not yet checked in", async (_case, hours, isClosed) => {
    // One hour later it is 00:30 and ten hours later 09:30, both on the next day. A change of date
    // is therefore not enough to close the page; someone at work around midnight keeps it.
    vi.setSystemTime(new Date(2026, 11, 21, 23, 30))
    goto('qianDaoTaskList_offline')
    goto('qianDao_offline', { qianDaoTowerParams: tower })
    await open({ workIdForDay: 'day-1' })
    vi.setSystemTime(Date.now() + hours * 3_600_000)
    resumes.tell()
    expect(stack.at(-1)?.name).toBe(isClosed ? 'qianDaoTaskList_offline' : 'qianDao_offline')
  })

  test('the photos of a round over which the phone has ended the client come into the visit', async () => {
    await configure(units)
    let page = await open()
    await page.qiandao()
    // The round never answers, as when the client dies while the camera is open. `settled` lets
    // the test go on although this promise stays pending.
    client.script['10'] = () => new Promise(() => {})
    await settled(page.units.gotoTakePhoto())
    page.leave()
    client.script['10'] = `{code:3,filePath:'${localFile('c.jpg')}'}`
    page = await open({ opid: (await visits.one())!.opid })
    // The unfinished round is remembered with the visit and offered again when that visit is
    // opened.
    await until(question)
    await tapQuestion('继续拍照')
    await until(() => photos(page)[2].length)
    expect(photos(page)).toEqual([[], [], ['c.jpg']])
  })

  test('whoever has put off such a round is asked once more before he checks out', async () => {
    await configure(units)
    let page = await open()
    await page.qiandao()
    client.script['10'] = () => new Promise(() => {})
    await settled(page.units.gotoTakePhoto())
    page.leave()
    page = await open({ opid: (await visits.one())!.opid })
    await until(question)
    await tapQuestion('暂不')
    // Putting the round off does not forget it: the check-out stops at the same question.
    void page.out.run()
    await until(question)
    expect(question()?.text).toMatch('上次拍照没有完成')
  })

  test('a whole visit, opened anew after every step', async () => {
    await configure({ ...units, patrol_app_out: '1' })
    let page = await open()
    // Unit '1' belongs to the time after the check-in and is refused, whereas unit '2' at index 0
    // may be taken on the way.
    await shoot(page, 1)
    expect(await tapQuestion('确定')).toBe('请先签到！')
    await shoot(page, 0)
    await act(page, 0, '异常', '绝缘子破损')

    // The photo taken on the way comes back from `yupaizhaoList`, although this target now carries
    // a task and the first one did not.
    page = await open({ opType: 1, workIdForDay: 'task-1' })
    expect(photos(page)).toEqual([['p1.jpg'], [], []])
    await page.qiandao()
    const { opid } = (await visits.one())!
    // The check-in moves the photos of the way into the visit's file rows, so the waiting list
    // must be empty afterwards.
    expect(storedList('yupaizhaoList')).toEqual([])

    page = await open({ opid })
    await shoot(page, 1)
    // The answer names units by their code: the file under code 3 goes to unit '3', the third in
    // the list.
    client.script['10'] = `{code:1,filePath:''},{code:3,filePath:'${localFile('c.jpg')}'}`
    await page.units.gotoTakePhoto()

    page = await open({ opid })
    // p2.jpg is missing here because it is the check-in's own photo, which belongs to no unit.
    expect(photos(page)).toEqual([['p1.jpg'], ['p3.jpg'], ['c.jpg']])
    await page.out.run()
    expect(toasts()).toContain('签退成功！')
    expect(await visits.all()).toMatchObject([
      {
        opno: '005',
        opobjid: tower.id,
        opobjname: '泉东线5号',
        day_task_id: 'task-1',
        op_type: '1',
        lixian: 1,
        sspflag: '0',
        major: '1',
        opstatus: '2',
        in_wd_gps: '36.66',
        out_jd_gps: '117.05',
        buiid: '',
      },
    ])
    // `toEqual` ignores keys that are undefined, so a row listed without `type_id` must have none.
    // The check-in comes first, though the photo of unit '2' was taken before it.
    const rows = await visitFiles.all({ opid })
    expect(
      rows.map(({ fileremarkname: name, itemid, type_id, tableid, isdanger, buiid }) => {
        return { name, itemid, type_id, tableid, isdanger, buiid }
      }),
    ).toEqual([
      { name: '签到', itemid: tower.id },
      { name: 'Tamsel', itemid: tower.id, type_id: '2', tableid: '0', isdanger: '1', buiid: 'pc-2' },
      { name: 'Tamsel', itemid: tower.id, type_id: '1', tableid: '0', isdanger: '0' },
      { name: 'Tamsel', itemid: tower.id, type_id: '3', tableid: '1', isdanger: '0' },
      { name: '签退' },
    ])
    // In the order of shooting. The round's photo has no entry, since it did not come from this
    // camera.
    expect(watermarks()).toEqual(['通道', '签到', '塔全貌', '签退'].map(what => `泉东线5号(${what})<br/>`))

    // A finished visit is read-only: another check-out and the photo menu have no effect, and the
    // five files stay five.
    page = await open({ opid })
    await page.out.run()
    await page.units.openPhotoMenu('2', page.units.units[0].photoList[0])
    expect(page.readonly()).toBe(true)
    expect(sheet()).toBeUndefined()
    expect(await visitFiles.count()).toBe(5)
  })

  test('photos of the way that a check-in has stored are not offered to the next visit', async () => {
    await configure(units)
    const page = await open()
    await shoot(page, 0)
    const kept = storedList('yupaizhaoList')
    await page.qiandao()
    // The visit must be closed, or the next `open` could lead back to it instead of starting a new
    // one.
    await qavdb.transaction([visits.update({}, { opstatus: '2' })])
    // as if the page had ended before it could forget them
    locals.setObject('yupaizhaoList', kept)
    expect(photos(await open())).toEqual([[], [], []])
  })

  test('a photo of the way that midnight has overtaken stays with its visit when the next tower begins', async () => {
    // Only `Date` is faked. Real timers keep running, which `until` may need.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 21, 23, 55) })
    await configure(units)
    const page = await open()
    await shoot(page, 0)
    vi.setSystemTime(new Date(2026, 11, 22, 0, 5))
    await page.qiandao()
    await shoot(await open({ id: 'l-qd-006' }), 0)
    // The first row is the check-in photo; the second is the photo of the way. Its file must
    // survive when the next tower begins its own list of waiting photos.
    const [, { filepath }] = await visitFiles.all()
    expect([...client.files.keys()]).toContain(filepath)
  })

  test.each<[string, Partial<OfflineTarget>, number]>([
    ['a task has one visit', { workIdForDay: 'task-1' }, 1],
    ['a tower nearby can be visited again after the check-out', {}, 2],
  ])('a row that has not heard of the check-in leads to that visit: %s', async (_case, row, inTheEnd) => {
    // The row has no `opid`, neither here nor at the next opening, as in a list that was read
    // before the check-in. The second check-in must find the open visit and add none.
    await (await open(row)).qiandao()
    const again = await open(row)
    await again.qiandao()
    await again.out.run()
    expect(await visits.all()).toMatchObject([{ opstatus: '2' }])
    // After the check-out the same stale row is used once more: for a task it still leads to the
    // one visit, without a task it begins a second.
    await (await open(row)).qiandao()
    expect(await visits.count()).toBe(inTheEnd)
  })

  test('a full phone loses nothing: the check-in is written whole or not at all, a photo with the next step', async () => {
    await configure(units)
    const page = await open()
    await shoot(page, 0)
    // The trigger fails inserts into the file table alone, while the visit table still takes rows.
    // A count of 0 visits therefore proves that the check-in leaves no visit behind without its
    // photo.
    const full = () =>
      qavdb.run("CREATE TRIGGER no_room BEFORE INSERT ON olvu_job_opfile BEGIN SELECT raise(ABORT, 'full'); END")
    await full()
    await expect(page.qiandao()).rejects.toThrow('full')
    expect(await visits.count()).toBe(0)
    // The photo of the way is still waiting, so the repeated check-in can take it along.
    expect(storedList('yupaizhaoList')).toHaveLength(1)
    await qavdb.run('DROP TRIGGER no_room')
    await page.qiandao()

    await full()
    await expect(shoot(page, 1)).rejects.toThrow('full')
    // The photo stays on the page marked as unsaved, and the check-out writes it: '1' is the last
    // of the three rows.
    expect(page.units.state(page.units.units[1].photoList[0])).toBe('unsaved')
    await qavdb.run('DROP TRIGGER no_room')
    await page.out.run()
    expect((await visitFiles.all()).map(row => row.type_id)).toEqual([undefined, '2', '1'])
  })

  test('a second press waits 4 s for a camera that does not answer, and two that answer make one visit', async () => {
    const page = await open()
    vi.useFakeTimers({ toFake: ['Date'] })
    // Collects the pending shots, so the test decides when each camera answers.
    const shutters: (() => void)[] = []
    client.script['Camera takePicture'] = () => new Promise(resolve => shutters.push(() => resolve(localFile('a.jpg'))))
    const presses = [page.qiandao(), page.qiandao()]
    await until(() => shutters.length)
    // The second press came while the first camera was pending and opened no other.
    expect(shutters).toHaveLength(1)
    vi.setSystemTime(Date.now() + 4000)
    presses.push(page.qiandao())
    await until(() => shutters.length > 1)
    // Both cameras answer now, the late one too, and still only one visit with one photo may
    // result.
    for (const shutter of shutters) shutter()
    await Promise.all(presses)
    expect(await visits.count()).toBe(1)
    expect(await visitFiles.count()).toBe(1)
  })

  test('a camera that is left writes nothing, at the check-in and at the check-out', async () => {
    await configure({ patrol_app_out: '' })
    const page = await open({ richang_type: 2 })
    expect(page.units.units).toMatchObject([{ label: '拍照', value: '1', required: '0' }])
    client.script['Camera takePicture'] = ''
    await page.qiandao()
    expect(await visits.count()).toBe(0)
    // Puts the answering camera back, so that this check-in succeeds and the check-out can be
    // tried.
    cameras()
    await page.qiandao()
    client.script['Camera takePicture'] = ''
    await page.out.run()
    expect(await visits.all()).toMatchObject([{ opstatus: '1', sspflag: '1', major: '2', day_task_id: '' }])
  })

  // A unit holds up the check-out only through `olvu_xunshi_bf`. Named in both settings it appears
  // twice, and the check-out is refused until it has a photo.
  test.each([
    ['after the check-in holds nobody back', { olvu_xunshi_zy: '1' }, undefined],
    [
      'on the way does, and is listed twice',
      { olvu_xunshi_bf: '1', olvu_xunshi_zy: '1' },
      '塔全貌必须拍摄一张以上照片！',
    ],
  ])('a required unit %s', async (_case, items, refusal) => {
    await configure(items)
    const page = await open()
    await page.qiandao()
    await page.out.run()
    expect(question()?.text).toEqual(refusal)
    expect((await visits.one())?.opstatus).toEqual(refusal ? '1' : '2')
    expect(page.units.units).toHaveLength(refusal ? 2 : 1)
  })

  test('stored photos are marked and deleted; their files stay', async () => {
    await configure(units)
    const page = await open()
    await shoot(page, 0)
    await act(page, 0, '删除图片')
    expect(storedList('yupaizhaoList')).toEqual([])
    await page.qiandao()
    await shoot(page, 1)
    const row = () => visitFiles.one({ type_id: '1' })
    await act(page, 1, '异常', '通道内有异物')
    expect(await row()).toMatchObject({ isdanger: '1', buiid: 'pc-3', filedesc: '通道内有异物' })
    await act(page, 1, '正常')
    expect(await row()).toMatchObject({ isdanger: '0', filedesc: '正常' })
    // Marking the photo as normal must also clear the id of the problem, or the row would
    // contradict itself.
    expect((await row())?.buiid).toBeUndefined()
    await act(page, 1, '删除图片')
    expect(photos(page)).toEqual([[], [], []])
    expect(await visitFiles.count()).toBe(1)
    // Three shots were taken: on the way, at the check-in and after it. Two were deleted from the
    // lists, leaving one row, but all three files remain.
    expect(client.files.size).toBe(3)
  })

  test('the companions of the last time are ticked, and those chosen are written', async () => {
    const team = ['甲', '乙', '丙'].map((empName, index) => ({ id: `u${index}`, empName }))
    saveSetting('setting_peitongren', '1')
    saveSetting('users_banzu', team)
    saveSetting('peitongrenyuanHis', [{ id: 'u1' }])
    saveSetting('peitongrenyuanHis_of', account())
    const page = await open()
    await page.qiandao()
    const done = page.out.run()
    await until(() => feedback.popups.length)
    const [{ props, done: confirm }] = feedback.popups
    expect(props.chosen).toEqual([team[1]])
    // Confirmed in the order 丙, 甲, yet written in the order of the team: 'u0,u2,' with a closing
    // comma, the names without one.
    confirm([props.rows[2], props.rows[0]])
    await done
    expect(await visits.one()).toMatchObject({ buiid: 'u0,u2,', isoperated: '甲、丙' })
    expect(setting('peitongrenyuanHis')).toEqual([{ id: 'u0' }, { id: 'u2' }])
  })

  test("the other circuits of the structure are named, and another user's visit is not opened", async () => {
    await Promise.all([download.towers(), download.towerGroups()])
    const page = await open()
    await page.qiandao()
    expect(page.circuits.value).toHaveLength(2)
    signIn('wangfang')
    // The visit's id alone is not enough to open it; it must also belong to the signed-in user.
    expect((await open({ opid: page.state.visit!.opid })).state.visit).toBeUndefined()
  })
})

describe('at a point of a channel', () => {
  async function openChannel(opid?: string) {
    const { ctrl } = openScreen(() => qianDao_tdkh_offlineCtrl({ qianDaoTowerParams: { ...tower, opid } }))
    await until(() => ctrl.visit.loading.ready)
    return { ...ctrl, ...ctrl.visit }
  }

  test('the check-in within 1200 m finishes the visit; photos and clips are added until it has gone up', async () => {
    // Has no effect at a channel point. If it counted, 1200.5 m would be well within range.
    await configure({ patrol_app_diatance: '5000' })
    let page = await openChannel()
    standAway(1200.5)
    await page.qiandao()
    // Unlike at a tower, the distance is shown with its decimals.
    expect(question()?.text).toMatch(/^签到条件不满足，请保持与签到点1200米以内，目前距离签到点1200\.\d+米！$/)
    standAway(1199)
    // the tower's own patrol of today is another
    patrolOfToday(tower.id).change({ ended: true })
    await page.qiandao()
    const visit = (await visits.one())!
    // The check-in alone sets opstatus '2', and no time of leaving is written.
    expect(visit).toMatchObject({ opstatus: '2', sspflag: 'tdfile', op_type: '1' })
    expect(visit.outtime).toBeUndefined()
    const head = document.createElement('div')
    createApp(VisitHead, { visit: page }).mount(head)
    expect(head.textContent, 'nobody looks for a button to check out').toContain('已签到，无需签退')

    await page.takePhoto()
    client.script['Camera recordVideo'] = { fullPath: localFile('v.mp4'), name: 'v.mp4', picPath: localFile('v.jpg') }
    const filmed = page.units.video()
    await settled()
    await tapSheet('高清录像(最长录制30秒)')
    await filmed
    const rows = await visitFiles.all()
    // The check-in photo has no `type_id`. The clip is a row of type '8' whose `sltid` holds the
    // path of its still picture.
    expect(
      rows.map(({ type, tableid, type_id, user_id, sltid }) => ({ type, tableid, type_id, user_id, sltid })),
    ).toEqual([
      { type: '1', tableid: 'tdfile', user_id: 'u-liwei' },
      { type: '1', tableid: 'tdfile', type_id: '', user_id: 'u-liwei' },
      { type: '8', sltid: 'file:///data/v.jpg' },
    ])
    expect(watermarks()).toEqual(['泉东线5号(签到)<br/>', '泉东线5号<br/>'])

    page = await openChannel(visit.opid)
    // p1.jpg was the check-in photo and belongs to no unit; clips are kept apart from the photos.
    expect(photos(page)).toEqual([['p2.jpg']])
    expect(page.units.clips).toHaveLength(1)
    expect(page.readonly()).toBe(false)
    // Remark '1' marks the visit as sent. Until then it can be added to, even though it counts as
    // finished.
    await qavdb.transaction([visits.update({}, { remark: '1' })])
    expect((await openChannel(visit.opid)).readonly()).toBe(true)
  })

  test('its report names no tower', async () => {
    await (await openChannel()).report()
    expect(shownScreen()).toMatchObject({ name: 'defectsReport_offline' })
    expect(shownScreen()?.params.item).toEqual({})
  })
})
