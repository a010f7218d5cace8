/*
 * Tests a visit within a day plan from check-in to check-out, with the photos, clips and remark
 * between them. The helpers walk the user's way: the tower list opens the nearest tower, its
 * params open the visit page, and leaving or showing again imitates moving between screens. Time
 * is faked, and the phone's camera and the server's answers are scripted, so delays and lost
 * signals can be played out exactly. The expectations look at three places: what the page shows,
 * which requests went out, and what the simulated server has stored.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { getNowFormatDate } from '@/core/dates'
import { outbox, sendWaiting } from '@/core/outbox'
import { goto, reconnections } from '@/core/screens'
import { answers } from '../../../../demo'
import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import { openProblems } from '../../../../demo/risk/openProblems'
import { baseData } from '../../../../demo/offline/baseData'
import { rules, visits } from '../../../../demo/patrol/patrol'
import {
  answer,
  asked,
  askedAll,
  client,
  localFile,
  loseAnswers,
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
} from '../../../../test/client'
import { qianDaoCtrl } from '../../patrol/visit/qianDao'
import { manualPatrolQianDaoCtrl } from './manualPatrolQianDao'
import { towerPatrolCtrl } from './towerPatrol'

const distanceUrl = 'GET /xunshi/checkDistanceFromTower'
const inUrl = 'POST /xunshi/towerSignIn'
const outUrl = 'POST /xunshi/towerSignOut'
const photoUrl = 'POST /image/uploadImageForNewURL'
const clipUrl = 'POST /xunshi/videoUpload'
const [towerBody, corridor] = ['dp-1', 'dp-2']
/**
 * Counts on through all the tests, so no two files share a name, and the newest file can be found
 * by the current number.
 */
let shots = 0
const shoot = () => localFile(`shot-${++shots}.jpg`)

beforeEach(() => {
  // Starts on a whole second, so that no fraction shifts the countdown texts expected below.
  vi.useFakeTimers({ now: new Date().setMilliseconds(0) })
  rules.seconds = 0
  signIn('liwei')
  client.world.settings.qiantui_show_ptr = { value: '0' }
  // Both stays are zero, so a check-out is not held back unless a test sets a longer one.
  configure({ qiantui_show_time: '0', qiantui_langdao_show_time: '0' })
  // The answer to '10' holds one photo for each code found in the request: two codes give two
  // entries, joined by a comma.
  Object.assign(client.script, {
    'Camera takePicture': shoot,
    'Camera recordVideo': () => ({ fullPath: localFile(`clip-${++shots}.mp4`), picPath: shoot() }),
    takePhoto: shoot,
    '10': (units: string) =>
      [...units.matchAll(/code:'([^']*)'/g)].map(([, code]) => `{code:'${code}',filePath:'${shoot()}'}`).join(','),
  })
})
function configure(values: Record<string, string>) {
  const data = baseData(client.world)
  const set = Object.entries(values).map(([code, value]) => ({ id: code, code, value }))
  // Old entries with the same codes are dropped first, so a code set twice does not stand in the
  // list twice.
  data.cList = [...data.cList.filter(one => !(String(one.code) in values)), ...set]
}
const pass = async (ms: number) => {
  await vi.advanceTimersByTimeAsync(ms)
  await settled()
}
/** Opens the plan's nearest tower from its list. */
async function visit(id: string) {
  const plan = { id, planType: dayPlan(client.world, id)!.planType, planTowerNums: 4, cTowerNums: 0 }
  goto('towerPatrol', { item: plan })
  const towers = openScreen(() => towerPatrolCtrl({ item: plan }))
  await settled()
  await towers.ctrl.open(towers.ctrl.rows[0])
  const screen = openScreen(() => manualPatrolQianDaoCtrl(shownScreen()!.params as never))
  // A failed load is swallowed, so that a test can go on with the page as it then stands.
  await screen.ctrl.loading.again().catch(() => {})
  await settled()
  return { ...screen, ...screen.ctrl, towers }
}
async function checkedIn(id: string) {
  const page = await visit(id)
  await page.qiandao()
  await settled()
  return page
}
/** Starts something that ends in an alert, and reads that. */
async function said(work: Promise<unknown>) {
  // The work cannot be awaited first: it goes on only after the alert is closed. So the alert is
  // read and tapped while the work is still pending.
  await settled()
  const { title, text } = question()!
  await tapQuestion('确定')
  await work
  return `${title}: ${text}`
}

describe('the check-in', () => {
  test.each([
    [towerBody, undefined],
    [corridor, '3'],
  ])('of %s tests its distance with planTourType %s', async (id, planTourType) => {
    client.world.settings.auto_sign_flag = { value: '1' }
    await visit(id)
    // Within these 12 seconds the page asks for the distance twice and checks in once, without a
    // tap by the user.
    await pass(12_000)
    expect(askedAll(distanceUrl).map(({ params }) => ({ ofPlan: params.planTourType, major: params.major }))).toEqual([
      { ofPlan: planTourType, major: '1' },
      { ofPlan: planTourType, major: '1' },
    ])
    expect(askedAll(inUrl)).toMatchObject([{ params: { dayTaskId: id, opobjid: 'l-qd-001' }, files: [] }])
  })

  test('can be tried again after a refusal', async () => {
    const page = await visit(towerBody)
    answer(inUrl, () => ({ status: '1', flag: '计划未开始' }))
    expect(await said(page.qiandao())).toBe('巡视: 计划未开始')
    // Without a function the scripted refusal is taken away and the server answers as usual again.
    answer(inUrl)
    await page.qiandao()
    expect(page.tower.opId).toBeTruthy()
  })
})

test("a visit for another plan is not taken for this one's, whatever a refusal says", async () => {
  await checkedIn(towerBody)
  const page = await visit(corridor)
  // Starts without a visit id, so that an id wrongly taken over from the other plan's visit would
  // show.
  delete page.tower.opId
  answer(inUrl, () => ({ status: '1', flag: '该杆塔正在巡视中' }))
  expect(await said(page.qiandao())).toBe('巡视: 该杆塔正在巡视中')
  expect(page.tower.opId).toBeUndefined()
})

describe('the check-out', () => {
  test("counts for the plan, and wants the plan's photos, where the visit is ended from a list of nearby towers", async () => {
    const { leave, tower } = await checkedIn(towerBody)
    leave()
    const { id, towerName, opId } = tower
    // These params name no plan. The page has to find out by itself which plan the visit belongs
    // to.
    const ctrl = await opened(() => qianDaoCtrl({ qianDaoTowerParams: { id, towerName, opId, opstatus: '1' } }))
    expect(await said(ctrl.out.run())).toBe('巡视: 通道必须拍摄一张以上照片！')
    for (const unit of ctrl.units.units) await ctrl.units.takeUnitPhoto(unit)
    await ctrl.out.run()
    expect(asked(outUrl)).toMatchObject({ dayTaskId: towerBody })
    expect(dayPlan(client.world, towerBody)!.towers[0].done).toBe(true)
  })

  test('of a corridor wants no photo of the tower, also where the visit is ended from a list of nearby towers', async () => {
    const { leave, tower } = await checkedIn(corridor)
    leave()
    const { id, towerName, opId } = tower
    const ctrl = await opened(() => qianDaoCtrl({ qianDaoTowerParams: { id, towerName, opId, opstatus: '1' } }))
    await ctrl.out.run()
    expect([question(), ctrl.finished()]).toEqual([undefined, true])
  })

  test('counts for the plan also where the answer of the check-in got lost, and the phone then ended the client', async () => {
    const page = await visit(towerBody)
    // The check-in reaches the server and only its answer is lost: the visit exists there while
    // the page has no opId.
    loseAnswers(inUrl)
    await said(page.qiandao())
    const { id, towerName, opId } = page.tower
    expect(opId).toBeUndefined()
    page.leave()
    const [{ opid }] = visits(client.world)
    // The id comes from the server's visit, since the page that checked in never learned it.
    const found = { id, towerName, opId: opid, opstatus: '1' }
    const ctrl = await opened(() => qianDaoCtrl({ qianDaoTowerParams: found }))
    expect(await said(ctrl.out.run())).toBe('巡视: 通道必须拍摄一张以上照片！')
    for (const unit of ctrl.units.units) await ctrl.units.takeUnitPhoto(unit)
    await ctrl.out.run()
    expect(dayPlan(client.world, towerBody)!.towers[0].done).toBe(true)
  })

  test("of a tower's body wants a photo of every unit, and moves the tower to the patrolled ones", async () => {
    const page = await checkedIn(towerBody)
    await page.units.gotoTakePhoto()
    expect(await said(page.out.run())).toBe('温馨提示: 您还有部件未进行拍照！')
    // The round of photos has left a unit out, hence the refusal; this single one completes the
    // four.
    await page.units.takeUnitPhoto(page.units.units[0])
    expect(askedAll(photoUrl).map(({ params }) => params.filedesc)).toEqual(['塔全貌', '基础', '绝缘子串', '通道'])
    // Two taps at once and one after the end must still make a single request. The array of one
    // element below also tests that number.
    await Promise.all([page.out.run(), page.out.run()])
    await page.out.run()
    const fields = { dayTaskId: towerBody, opType: '1', major: '1', intime: page.tower.intime, fenxiancount: '0' }
    expect(askedAll(outUrl)).toMatchObject([{ params: fields, files: [] }])
    expect(shownScreen()!.name).toBe('towerPatrol')

    const { ctrl: list, show } = page.towers
    // The list is shown again after the visit, and its 4 towers have become 3 left and 1 done.
    await settled(show())
    expect(list.badge('1')).toBe('3')
    expect(list.badge('2')).toBe('1')
    expect(list.rows).toHaveLength(3)
    await list.show('2')
    expect(list.rows.map(tower => tower.id)).toEqual(['l-qd-001'])
  })

  test.each([
    [towerBody, 0],
    [corridor, 1],
  ])('of %s without the list of units is sent %i times', async (id, times) => {
    answer('POST /xunshi/getPzlistForSimple', () => ({ flag: '查询失败' }))
    // Not awaited, because the run may stop at a message that is never tapped here. Without its
    // units a tower's body cannot be shown to be complete, so nothing is sent; a corridor goes out
    // all the same.
    void (await checkedIn(id)).out.run()
    await pass(100)
    expect(askedAll(outUrl)).toHaveLength(times)
  })

  test("waits for the plan's stay, under other screens and when the page is opened again", async () => {
    // The two stays differ so that a mix-up shows: of the corridor's 30 minutes, 20 are left after
    // 10, while the other stay of 5 would be over.
    configure({ qiantui_show_time: '5', qiantui_langdao_show_time: '30' })
    const first = await checkedIn(corridor)
    first.cover()
    await pass(600_000)
    expect(first.stay.text).toBe('距离签退还有20分0秒')
    first.leave()
    const page = await visit(corridor)
    expect(await said(page.out.run())).toBe('巡视: 距离签退还有20分0秒')
    // Another 20 minutes complete the 30, although the page was left and opened again in between.
    await pass(1_200_000)
    await page.out.run()
    expect(toasts()).toContain('签退成功！')
  })

  test("counts the stay by the phone's own clock when the page is opened again, where the server's is ahead", async () => {
    configure({ qiantui_langdao_show_time: '30' })
    const first = await checkedIn(corridor)
    first.leave()
    // The server's time of arrival lies 10 minutes ahead. After 5 minutes the phone's own clock
    // leaves 30 - 5 = 25; counted from the server's time it would be 35.
    visits(client.world)[0].intime = getNowFormatDate(new Date(Date.now() + 600_000))
    await pass(300_000)
    expect((await visit(corridor)).stay.text).toBe('距离签退还有25分0秒')
  })

  test('that came too early counts the seconds down, and can be sent again meanwhile', async () => {
    rules.seconds = 95
    const page = await checkedIn(corridor)
    expect(await said(page.out.run())).toContain('95秒')
    await pass(3000)
    expect(page.out.secondsLeft).toBe(92)
    // The server would accept now, while the page still counts down from 92. The countdown only
    // informs and must not block a new attempt.
    rules.seconds = 0
    await page.out.run()
    expect(visits(client.world)[0].opstatus).toBe('2')
  })

  test('with a photo sends nothing without one, and says when it got lost', async () => {
    client.world.settings.patrol_app_out = { value: '1' }
    const page = await checkedIn(corridor)
    // The camera gives no picture, and a check-out that needs one must then not be sent at all.
    client.script.takePhoto = () => 'error'
    await page.out.run()
    expect(askedAll(outUrl)).toEqual([])

    client.script.takePhoto = shoot
    answer(outUrl, silence)
    expect(await said(page.out.run())).toBe('巡视: 网络不稳定，请重新签退!')
    // it goes with the next attempt
    const taken = shots
    answer(outUrl)
    await page.out.run()
    expect(String(client.native.findLast(([, , [type]]) => type === 'takePhoto'))).toContain('001号杆塔(签退)<br/>')
    expect(askedAll(outUrl)[1]).toMatchObject({ params: { paizhaoFlag: '1', dayTaskId: corridor }, files: [{}] })
    expect(toasts().at(-1)).toBe('签退成功！')
    // The number of shots has not risen, so the second attempt used the photo already taken; after
    // its arrival the file is gone from the phone.
    expect([shots, client.files.has(`file:///data/shot-${taken}.jpg`)]).toEqual([taken, false])
  })

  test('with a photo that has arrived without its answer ends once he has read that it failed', async () => {
    client.world.settings.patrol_app_out = { value: '1' }
    const page = await checkedIn(corridor)
    loseAnswers(outUrl)
    await settled(page.out.run())
    // The server has already ended the visit, but the page may not close under a message that the
    // user is still reading.
    expect(page.finished()).toBe(false)
    expect(await tapQuestion('确定')).toBe('网络不稳定，请重新签退!')
    await settled()
    expect([page.finished(), toasts().at(-1), question()]).toEqual([true, '签退成功！', undefined])
  })

  test('counts once, however often the signal comes back while the user reads what is missing', async () => {
    const page = await checkedIn(corridor)
    const list = 'GET /xunshi/getOlvuJobOpList'
    // The list falls silent only once the check-out has arrived, so the page cannot look up right
    // away whether it counted.
    loseAnswers(outUrl, () => (answer(list, silence), silence()))
    await settled(page.out.run().catch(() => {}))
    answer(list)
    page.state.remark = '塔基有积水'
    // The signal returns twice while the message is still open. The plan must end with 1 tower
    // done, not 2.
    for (let times = 0; times < 2; times++) await settled(reconnections.tell())
    expect(await tapQuestion('确定')).toContain('不含此后修改的备注')
    await settled()
    expect(shownScreen()!.params.item).toMatchObject({ id: corridor, cTowerNums: 1 })
  })

  test('does not go without its photo when the setting cannot be had', async () => {
    const getSetting = answers.main['GET /getAppSetting']
    // Only this one setting stays unanswered; the others come as usual, so that nothing else can
    // be the reason for the failure.
    answer('GET /getAppSetting', (...call) => (call[0].code === 'patrol_app_out' ? silence() : getSetting(...call)))
    const page = await checkedIn(corridor)
    await expect(page.out.run()).rejects.toThrow()
    expect(askedAll(outUrl)).toEqual([])
  })
})

describe('at the tower', () => {
  test('a photo that gets lost holds back no other, and goes up later', async () => {
    const page = await checkedIn(towerBody)
    // Only the photo of type 3 is lost. The others pass through to the server's usual answer.
    answer(photoUrl, (...call) => (call[0].typeId === '3' ? silence() : answers.main[photoUrl](...call)))
    expect(await said(page.units.gotoTakePhoto())).toContain('巡视: 网络不稳定，已拍的照片保存在手机上')
    const arrived = () => visits(client.world)[0].photos.map(photo => photo.typeId)
    expect(arrived()).toEqual(['1', '4'])
    answer(photoUrl)
    // Sends what was kept on the phone. The type 3 then stands last, since the server lists the
    // photos as they arrive.
    await sendWaiting()
    expect(arrived()).toEqual(['1', '4', '3'])
  })

  test('a photo can only be deleted, by its id', async () => {
    const { units } = await checkedIn(towerBody)
    await units.takeUnitPhoto(units.units[1])
    const [photo] = units.units[1].photoList
    // Not awaited, because the menu stays open until something is tapped.
    void units.openPhotoMenu('1', photo)
    expect(sheet()).toEqual(['删除图片'])
    await tapSheet('删除图片')
    expect(asked('GET /xunshi/deletePic')).toMatchObject({ id: photo.id, filepath: `/shot-${shots}.jpg` })
  })

  test('a clip needs the check-in, is followed by its cover, and is shown the next time', async () => {
    const page = await visit(corridor)
    expect(await said(page.clips.video())).toBe('巡视: 请先签到再进行操作')
    await page.qiandao()
    await page.clips.video()
    const whose = { userid: 'u-liwei', opid: page.tower.opId }
    expect(asked(clipUrl)).toEqual({ ...whose, type: '1' })
    const videoId = visits(client.world)[0].clips![0].fileid
    expect(asked('POST /image/upload')).toEqual({ ...whose, type: 'xsspfm', videoId })
    // Clip and cover have both arrived, so neither file may be left on the phone.
    expect([...client.files.keys()]).toEqual([])
    expect((await visit(corridor)).clips.list.photos).toMatchObject([
      { poster: expect.stringContaining(`shot-${shots}.jpg`) },
    ])
  })

  test('a clip or a cover that does not arrive is told, and kept', async () => {
    const page = await checkedIn(corridor)
    answer(clipUrl, silence)
    await page.clips.video()
    // not "请重新录像": the clip goes up later
    expect(toasts()).toContain('网络不稳定，请重新上传!')
    answer(clipUrl)
    answer('POST /image/upload', silence)
    expect(await said(page.clips.video())).toBe('上传图片: 网络不稳定，请重新上传!')
    // The script counts up once for the clip and then once for its cover, so the current number
    // names the cover, the newest entry that waits.
    expect(outbox.entries.map(entry => entry.file).at(-1)).toBe(`file:///data/shot-${shots}.jpg`)
  })

  test('the remark is saved, and what was reported is listed on the return', async () => {
    const page = await checkedIn(corridor)
    page.state.remark = '塔基积水'
    await page.xiugaiRemark()
    expect(visits(client.world)[0].remark).toBe('塔基积水')
    void page.gotoDefectsReport()
    await tapSheet('隐患')
    const { hazards } = openProblems(client.world)
    hazards.push({ ...hazards[0], id: 'new', towerId: 'l-qd-001' })
    // Showing the page again stands for the return from the report, and must fetch the tower's
    // problems anew.
    await settled(page.show())
    expect(page.tower.dangers).toMatchObject([{ id: 'new' }])
    // he has not asked for that list: where it does not come, he is not told
    void page.gotoDefectsReport()
    await tapSheet('隐患')
    answer('POST /xunshi/getManualPatrolTower', silence)
    // Taken before the return, so that a message about the failed list would make a difference.
    const told = toasts()
    await settled(page.show())
    expect(toasts()).toEqual(told)
  })
})
