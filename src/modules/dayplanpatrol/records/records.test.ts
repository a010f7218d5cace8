/*
 * Runs the upload lists of offline visits and fault patrols against a simulated server and checks
 * three things together: what the server holds, which rows stay on the phone, and which messages
 * the user sees. A test puts rows on the phone with `waiting`, starts an upload with `send` or by
 * tapping in a list, and gets the texts shown from `through`. `answer`, `silence` and
 * `loseAnswers` change how a request ends, and `answer` with the request alone brings back the
 * normal reply. Many tests therefore upload twice: the first run is cut, and the second must
 * finish without doubling or losing anything.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { getNowDate } from '@/core/dates'
import { http } from '@/core/http'
import { keepFile, outbox } from '@/core/outbox'
import { goto, stack } from '@/core/screens'
import { dangerRecords } from '@/domain/local/dangers'
import { faultFiles, faultTowers, patrolPhotos, savePatrol } from '@/domain/local/faults'
import { dayTasks, planTowers } from '@/domain/local/plans'
import { checkIn, visits } from '@/domain/local/visits'
import { keptVisit, visitToBegin } from '@/domain/visit/keptVisit'
import { files } from '@/plugins/files'
import { phone, PhoneFault } from '@/plugins/phone'
import { answers } from '../../../../demo'
import { Reply } from '../../../../demo/answers'
import { faultOrders } from '../../../../demo/dayplanpatrol/faults'
import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import { openProblems } from '../../../../demo/risk/openProblems'
import { visits as visitsOf } from '../../../../demo/patrol/patrol'
import { dangers, recordFiles } from '../../../../demo/risk/dangers'
import {
  answer,
  asked,
  askedAll,
  client,
  localFile,
  loseAnswers,
  shownScreen,
  signIn,
  silence,
} from '../../../../test/client'
import { download } from '../../../../test/downloads'
import { faultList, photo, send, through, visitList, waiting } from '../../../../test/waiting'
import { phoneStore } from '../fault/phoneStore'

// Only `setTimeout` and `clearTimeout` are faked. `Date` keeps running, so a test that needs an
// earlier check-in moves the server's `startedAt` back itself.
beforeEach(async () => {
  signIn('liwei')
  await qavdb.ready()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
/**
 * Requests are named by method and path. These strings are the keys with which `answer`, `asked`
 * and `askedAll` find them.
 */
const [post, photos] = ['POST /manualPatrol/addOlvuJobOP', 'POST /manualPatrol/uploadImageForNewURL']
/**
 * The text is the dialog's title and its message. A reason given by the server follows on a new
 * line, which the tests append.
 */
const notTaken = '数据上传: 上传失败，请稍后尝试重新上传'
const inPlan = { day_task_id: 'dp-3' }
/**
 * Gives the plan's row in short, or nothing once the row has left the phone.
 */
const plan = async () => {
  const row = await dayTasks.one({ id: 'dp-3' })
  return row && { status: row.status, done: row.c_tower_num, towers: row.plan_tower_num }
}

test("a visit goes up files first, with the user's own problems of its tower", async () => {
  // This photo has both the type of a tower check and the `tdfile` table. The type is looked at
  // first, so it goes out as `gtjy` and with the position of the check-in.
  const check = photo('check', { type: '99', tableid: 'tdfile', buiid: 'l-qd-002', itemid: 'entry' })
  const unit = photo('unit', { id: 'f1', tableid: '1', type_id: 'u1', isdanger: '1', filedesc: '破损' })
  const more = { daota: '1', from_opid: '2', in_jd_baidu: '117.1', in_wd_baidu: '36.6' }
  await waiting.visit('002', [check, unit, photo('td', { tableid: 'tdfile' })], more)
  await waiting.problem('p1', '002', ['p1.m4a'], { SBBJ: 'b', SBBJSTR: '伞裙' })
  // Of these three problems only `p1` goes up with the visit: this one differs by its
  // `danger_sources`, the next one by its tower. Both must still be on the phone at the end.
  await waiting.problem('acceptance', '002', ['a.jpg'], { danger_sources: '1' })
  await waiting.problem('elsewhere', '003')

  expect(await through(send.visits())).toEqual(['数据上传: 确定进行上传吗？', '巡视记录: 巡视记录上传成功'])
  // The request skipped here comes before the files: `joined` asks whether the server already has
  // a visit open at this tower.
  const [, first, second, third, voice, record, ...rest] = client.requests.map(seen => seen.params)
  const position = { longitudeBaidu: '117.1', latitudeBaidu: '36.6' }
  expect(first).toMatchObject({ type: 'gtjy', ...position, buiid: 'l-qd-002', towerId: 'entry' })
  // `toEqual` fixes the whole set of fields, so a field added to or dropped from a photo's upload
  // fails here. `towerId` is '0' because the photo has no `itemid`.
  expect(second).toEqual({
    type: 'olvu',
    userid: 'u-liwei',
    groupid: 'o-1',
    opid: 'v002',
    towerId: '0',
    id: 'f1',
    filedesc: '破损',
    typeId: 'u1',
    newPzFlag: '1',
    isdanger: '1',
    lxxs: '1',
    fileremarkname: 'Tamsel',
    scsj: expect.any(String),
  })
  expect(third).toMatchObject({ type: 'tdfile', isdanger: '0', filedesc: '' })
  expect(voice).toMatchObject({ recordId: 'p1', type: '2', voiceLength: '3', partname: '伞裙', towerNo: '002' })
  // The visit's `daota` '1' and `from_opid` '2' arrive as `uavRecordGroup` and `uavChannenl`,
  // while their own names go out empty. `sdss` was never filled in and must arrive as an empty
  // string, not be left out.
  expect(record).toMatchObject({
    opid: 'v002',
    tdFlag: '0',
    uavRecordGroup: '1',
    uavChannenl: '2',
    daota: '',
    fromOpid: '',
    dayTaskId: '',
    'uavDangerRecordList[0][id]': 'p1',
    'uavDangerRecordList[0][sbbjstr]': '伞裙',
    'uavDangerRecordList[0][sdss]': '',
  })
  expect(Object.keys(record).filter(name => name.includes('[1]'))).toEqual([])
  // the visit has only a few columns of the problem
  expect(rest.at(-1)).toMatchObject({ id: 'p1', sbbjStr: '伞裙' })
  expect((await dangerRecords.all()).map(row => row.id)).toEqual(['acceptance', 'elsewhere'])
  // A closed visit keeps its row and gets '1' as its `remark`. Other tests count the rows with a
  // null `remark` to see that none is left open.
  expect((await visits.one())!.remark).toBe('1')
})

test.each([false, true])('a visit that was begun with signal stays one (answer of its end lost: %s)', async lost => {
  // Inside this test `checkIn` is the name of a request and hides the imported function.
  const [checkIn, checkOut] = ['POST /xunshi/towerSignIn', 'POST /xunshi/towerSignOut']
  const ofServer = visitsOf(client.world)
  // Empties the server's own array in place, so that `ofServer` goes on showing what later
  // requests add.
  ofServer.length = 0
  // its answer gets lost in the valley, and he begins anew without signal
  await http({
    method: 'post',
    url: '/xunshi/towerSignIn',
    params: { opobjid: 'l-qd-002', userid: 'u-liwei', major: '1', dayTaskId: 'dp-3' },
  })
  // One hour back, in milliseconds. The upload takes the open visit for the same one only if it
  // was begun no later than the check-out on the phone.
  ofServer[0].startedAt -= 3_600_000
  visitToBegin('l-qd-002', getNowDate()).change({ remark: '塔基有积水', dayTaskId: 'dp-3' })
  const { intime, outtime } = await waiting.visit('002', [photo('unit')])
  await waiting.visit('003')
  await waiting.problem('p1', '002', ['p1.jpg'])
  // The server carries out the check-out, but the phone does not learn of it. The second upload
  // has to find this out by looking the visit up.
  if (lost) {
    loseAnswers(checkOut)
    const list = await visitList()
    list.ticks!.tapAll()
    await through(list.tickActions()[0].tap())
    answer(checkOut)
    // By now the first visit goes by the server's `opid`. Its tick survives because ticks are
    // keyed by tower and check-in time, which the renaming leaves alone.
    expect(list.ticks!.chosen.map(({ opobjid }) => opobjid)).toEqual(['l-qd-002', 'l-qd-003'])
  }
  await through(send.visits())
  // Two visits on the phone end as two on the server: the first closes the one begun with signal
  // instead of adding a third. Its one photo arrives once, also after the lost answer.
  expect(ofServer.map(({ towerId, opstatus, photos }) => [towerId, opstatus, photos.length])).toEqual([
    ['l-qd-002', '2', 1],
    ['l-qd-003', '2', 0],
  ])
  // The note typed with signal comes first, then the times from the phone, because the server's
  // own clock knows only the time of the upload.
  expect(ofServer[0].remark).toBe(`塔基有积水；离线签到 ${intime}，签退 ${outtime}`)
  // his next visit there begins without it
  expect(visitToBegin('l-qd-002', getNowDate()).read().remark).toBeUndefined()
  expect(dayPlan(client.world, 'dp-3')!.towers[0].done).toBe(true)
  // One check-out also where its answer was lost: the second run sees that the visit has ended and
  // sends nothing again.
  expect([askedAll(checkIn), askedAll(checkOut)].map(({ length }) => length)).toEqual([1, 1])
  expect(dangers(client.world).filter(({ id }) => id === 'p1')).toHaveLength(1)
  expect(await visits.count({ remark: null })).toBe(0)
})

// An empty plan on either side still counts as the same visit. Two different plans, `dp-1` and
// `dp-3`, make two visits, and the one on the phone is then added as a new one.
test.each([
  { begun: 'task', ended: '', visits: 1 },
  { begun: '', ended: 'dp-3', visits: 1 },
  { begun: 'dp-1', ended: 'dp-3', visits: 2 },
])('a visit begun with signal for $begun, ended without it for $ended: $visits', async ({ begun, ended, visits }) => {
  const ofServer = visitsOf(client.world)
  ofServer.length = 0
  const params = { opobjid: 'l-qd-002', userid: 'u-liwei', major: '1', dayTaskId: begun }
  await http({ method: 'post', url: '/xunshi/towerSignIn', params })
  ofServer[0].startedAt -= 3_600_000
  const marked = { imageURI: 'a.jpg', typeId: '1', isdanger: 1, contentId: 'pc-1' } as const
  const { opid } = ofServer[0]
  keptVisit(opid).change({ dayTaskId: begun, photos: [marked] })
  const fields = { opid, contentId: 'pc-1' }
  // The marked photo waits in the outbox under the `opid` of the visit begun with signal, not
  // among the files of the offline visit.
  keepFile({ file: localFile('a.jpg'), url: '/image/uploadImageForNewURL', owner: opid, fields })
  await waiting.visit('002', [photo('unit')], { day_task_id: ended })
  // The photo gets no answer, and the user chooses to check out later. `sendVisit` then stops
  // before the check-out, so the visit stays on the phone for the next run.
  answer('POST /image/uploadImageForNewURL', silence)
  await through(send.visits(), '稍后签退')
  expect(asked('POST /xunshi/towerSignOut'), 'it waits for the marked photo').toBeUndefined()
  answer('POST /image/uploadImageForNewURL')
  await through(send.visits())
  expect(ofServer).toHaveLength(visits)
  // With two visits the offline one has gone up as a record of its own, so there is no check-out
  // to look at.
  if (visits === 2) return
  // The check-out names whichever plan is known, the visit's own or the noted one. One marked
  // photo, none left behind and no abnormal offline photo give 1 - 0 + 0 = 1.
  expect(asked('POST /xunshi/towerSignOut')).toMatchObject({ dayTaskId: begun || ended, fenxiancount: '1' })
  expect(outbox.entries, 'the marked photo, of which the server makes a risk record').toEqual([])
})

test('a marked photo that the server refuses does not hold up the upload for ever', async () => {
  visitsOf(client.world).length = 0
  const params = { opobjid: 'l-qd-002', userid: 'u-liwei', major: '1' }
  await http({ method: 'post', url: '/xunshi/towerSignIn', params })
  const [visit] = visitsOf(client.world)
  visit.startedAt -= 3_600_000
  const { opid } = visit
  keptVisit(opid).change({ photos: [{ imageURI: 'a.jpg', typeId: '1', isdanger: 1, contentId: 'pc-1' }] })
  const fields = { opid, contentId: 'pc-1' }
  keepFile({ file: localFile('a.jpg'), url: '/image/uploadImageForNewURL', owner: opid, fields })
  await waiting.visit('002')
  // A refusal is final for this photo, unlike silence, so waiting for it would block the visit.
  // The user is warned that no risk record will come of it, and the check-out goes out.
  answer('POST /image/uploadImageForNewURL', () => new Reply(413))
  const text = '巡视: 1张标为异常的照片还未上传，现在签退不会生成风险记录。'
  expect(await through(send.visits())).toContain(text)
  // The photo that stayed behind is taken off the count: 1 marked - 1 left + 0 = 0.
  expect(asked('POST /xunshi/towerSignOut')).toMatchObject({ fenxiancount: '0' })
  expect(visit.opstatus).toBe('2')
})

// After a refusal the next run gives the visit a new id and adds it as its own, so the server has
// two. Where the visit has ended meanwhile, one run is enough and no second visit appears.
test.each([
  { what: 'refuses to end', uploads: 2, visits: 2 },
  { what: 'has ended meanwhile', uploads: 1, visits: 1 },
])('a visit begun with signal that the server $what does not hold up the upload', async ({ what, uploads, visits }) => {
  const ofServer = visitsOf(client.world)
  ofServer.length = 0
  const params = { opobjid: 'l-qd-002', userid: 'u-liwei', major: '1' }
  await http({ method: 'post', url: '/xunshi/towerSignIn', params })
  const isEnded = what.startsWith('has')
  await waiting.visit('002', [photo('unit')])
  // Ends the visit on the server while its photo is going up, that is, after `joined` found it
  // open and before the check-out. The photo itself gets the normal answer.
  answer(photos, (...call) => {
    if (isEnded) ofServer[0].opstatus = '2'
    return answers.main[photos](...call)
  })
  answer('POST /xunshi/towerSignOut', () => ({ status: '1', flag: '巡视记录异常' }))
  // Runs `uploads - 1` times: once for the visit that the server refuses to end, not at all for
  // the one that has ended.
  for (let upload = 1; upload < uploads; upload++)
    expect(await through(send.visits())).toContain(`${notTaken}\n巡视记录异常`)
  expect(await through(send.visits())).toContain('巡视记录: 巡视记录上传成功')
  expect(ofServer).toHaveLength(visits)
  // `[{}]` matches an array of exactly one element, so the photo must belong to the last visit
  // also where that has a new id.
  expect(ofServer.at(-1)).toMatchObject({ opstatus: '2', photos: [{}] })
})

const own = 'POST /offline/addDangerRecord'
/** The connection breaks right after the visit: its problems, of which that has told a part, wait for their own upload. */
async function sendVisitAlone() {
  // While `own` is silent, the visit is accepted but the problem's whole upload after it fails.
  // The normal reply is back before the caller goes on.
  answer(own, silence)
  await through(send.visits())
  answer(own)
  expect((await visits.one())!.remark).toBe('1')
  expect(await dangerRecords.count()).toBe(1)
}

// `next` is the list from which the user tries again. After a lost visit that is the visits; after
// a lost problem the visit is closed already, and only the problem's own list still has it.
test.each([
  { lost: 'no answer', next: undefined },
  { lost: "the visit's answer", next: send.visits },
  { lost: "the problem's answer", next: send.dangers },
])('a problem goes up whole with its visit, once ($lost lost)', async ({ lost, next }) => {
  // These columns are not among the few that a visit carries, so they reach the server only by the
  // problem's own request.
  const whole = { dangerRecordType: '1', dangerRange: '3', FXLX: 'type', FXBX: 'symptom', recordJdGps: '117.05' }
  await waiting.visit('002')
  await waiting.problem('p1', '002', ['p1.jpg'], whole)
  if (next) {
    const request = lost.includes('visit') ? post : own
    loseAnswers(request)
    await through(send.visits())
    answer(request)
  }
  await through((next ?? send.visits)())
  expect(askedAll(own).at(-1)?.params).toMatchObject({ id: 'p1', ...whole, fxlx: 'type' })
  expect(dangers(client.world).filter(({ id }) => id === 'p1')).toMatchObject([{ FXBX: 'symptom' }])
  // the visit has not told its grade: 危急, which is 一级 in the register
  const atTower = openProblems(client.world).hazards.filter(({ id }) => id === 'p1')
  expect(atTower).toMatchObject([{ hazardLevel: '1' }])
  expect(recordFiles(client.world).filter(file => file.opid === 'p1')).toHaveLength(1)
  expect([await visits.count({ remark: null }), await dangerRecords.count()]).toEqual([0, 0])
  // Once the problem and its photo are on the server, the phone must not keep the file either.
  expect(client.files.size).toBe(0)
})

test.each(['upload of its own', 'next visit'])(
  'a problem that its leader has reviewed is not reported anew by its %s',
  async way => {
    await waiting.visit('002')
    await waiting.problem('p1', '002', [], { dangerRange: '2' })
    await sendVisitAlone()
    // Keeps the server's object itself, because `toBe` below compares identity: a record put in
    // its place would fail even with equal values.
    const reported = dangers(client.world).find(one => one.id === 'p1')!
    Object.assign(reported, { taskDefinitionKey: 'sbzrcl_simple', dangerRange: '3' })

    // The closed visit still has its row under `v002`, so the second one at this tower needs
    // another `opid`.
    if (way === 'next visit') await waiting.visit('002', [], { opid: 'v002-again' })
    await through(way === 'next visit' ? send.visits() : send.dangers())
    expect(dangers(client.world).find(one => one.id === 'p1')).toBe(reported)
    expect(reported).toMatchObject({ taskDefinitionKey: 'sbzrcl_simple', dangerRange: '3' })
    expect(await dangerRecords.count()).toBe(0)
  },
)

// Unlike in the test before, the leader has only corrected the record and its `taskDefinitionKey`
// is unchanged. The upload may go on, but the phone's older values must not overwrite his.
test.each(['upload of its own', 'next visit'])('what its leader has corrected outlasts the %s', async way => {
  await waiting.visit('002')
  await waiting.problem('p1', '002', [], { dangerRange: '2' })
  await sendVisitAlone()
  const reported = () => dangers(client.world).find(one => one.id === 'p1')!
  // the visit has carried the problem without its grade
  expect(reported().dangerRange).toBe('4')
  // The phone still holds '2' and the server had set '4' for want of a grade. The '3' given here
  // must outlast both.
  const corrected = { recordRemarks: 'B腿锈蚀', dangerRange: '3' }
  Object.assign(reported(), corrected)

  if (way === 'next visit') await waiting.visit('002', [], { opid: 'v002-again' })
  await through(way === 'next visit' ? send.visits() : send.dangers())
  expect(reported()).toMatchObject(corrected)
})

test('a problem is not reported anew while nobody can say whether its leader has reviewed it', async () => {
  await waiting.visit('002')
  await waiting.problem('p1', '002')
  await sendVisitAlone()
  const reported = dangers(client.world).find(one => one.id === 'p1')!
  reported.taskDefinitionKey = 'sbzrcl_simple'

  // Without this answer the upload cannot tell whether the problem was reviewed. It then leaves
  // the server's record alone and keeps the problem on the phone for a later try.
  answer('GET /user/getDangerDetail', silence)
  await through(send.dangers())
  expect(dangers(client.world).find(one => one.id === 'p1')).toBe(reported)
  expect(await dangerRecords.count()).toBe(1)
})

test('the way from a visit to its problems leads back to the data centre, where that lies below', async () => {
  await waiting.visit('002')
  // A problem at another tower stays behind after the upload, and so the success message offers
  // the way to the data centre.
  await waiting.problem('elsewhere', '003')
  goto('offLine')
  goto('rgMyXunshiRecord_offline')
  await through(send.visits())
  // The success dialog is not awaited by the upload, and timers are faked, so time has to be moved
  // on before the screens are looked at.
  await vi.advanceTimersByTimeAsync(1)
  // Exactly one: the app goes back to the screen below instead of opening it a second time.
  expect(stack.filter(({ name }) => name === 'offLine')).toHaveLength(1)
  expect(shownScreen()?.name).toBe('offLine')
})

test('the list has the finished visits by their time, and they go up as they were ticked', async () => {
  await waiting.visit('001', [], { intime: '2020-01-02 08:00:00' })
  await waiting.visit('002', [], { intime: '2020-01-01 08:00:00' })
  await waiting.visit('003', [], { intime: '2020-01-03 08:00:00' })
  // A visit that is only checked in is not finished and must not show up in the list.
  await checkIn({ opid: 'open' }, { latitude: 1, lontitude: 1 })
  const list = await visitList()
  expect(list.rows.map(row => row.opid)).toEqual(['v002', 'v001', 'v003'])
  // Ticks the third row before the first. The requests follow this order, not that of the list.
  for (const at of [2, 0]) list.ticks!.tap(list.rows[at])
  await through(list.tickActions()[0].tap())
  expect(askedAll(post).map(seen => seen.params.opid)).toEqual(['v003', 'v002'])
  // however old it is, what was never sent stays
  expect(list.rows.map(row => row.opid)).toEqual(['v001'])
})

test('an abnormal photo of a spot visit is reported as a problem also from here; without a place the others go up', async () => {
  await waiting.visit('001', [photo('bad', { isdanger: '1' })], { sspflag: '1' })
  await waiting.visit('002')
  // Fails for the first upload only. The spot visit then makes no job, `v002` still goes up, and
  // no success is announced because a ticked visit stayed behind.
  const fix = vi.spyOn(phone, 'fix').mockRejectedValueOnce(new Error('定位失败'))
  expect(await through(send.visits())).not.toContain('巡视记录: 巡视记录上传成功')
  expect(fix).toHaveBeenCalledOnce()
  expect(askedAll(post).map(seen => seen.params.opid)).toEqual(['v002'])

  expect(await through(send.visits())).toContain('巡视记录: 巡视记录上传成功')
  expect(askedAll('POST /offline/autoUploadDangerFromXunShi').map(seen => seen.params.opids)).toEqual(['v001'])
  expect(dangers(client.world).filter(({ recordTower }) => recordTower === 'l-qd-001')).toContainEqual(
    expect.objectContaining({ recordUserId: 'u-liwei' }),
  )
})

test('an uploaded tower leaves its plan, the last one with the plan; a task stays', async () => {
  await download.dayPlan('dp-3')
  await qavdb.transaction([dayTasks.insert({ id: 'task', user_id: 'u-liwei' })])
  await waiting.visit('002', [], inPlan)
  await waiting.visit('009', [], { day_task_id: 'task' })
  await through(send.visits())
  // The plan came with two towers. The uploaded one is taken off the phone's plan, which leaves
  // one tower and none done, while the server's plan keeps both and marks the first as done.
  expect(await plan()).toEqual({ status: '0', done: 0, towers: 1 })
  expect(dayPlan(client.world, 'dp-3')!.towers.map(tower => tower.done)).toEqual([true, false])

  await waiting.visit('003', [], inPlan)
  await through(send.visits())
  expect((await dayTasks.all()).map(row => row.id)).toEqual(['task'])
  expect(await planTowers.count()).toBe(0)
})

test('a deleted visit opens its tower and its plan again; without a plan it just goes', async () => {
  await download.dayPlan('dp-3')
  await waiting.visit('002', [photo('a')], inPlan)
  await waiting.visit('003', [], inPlan)
  await waiting.visit('009')
  expect(await plan()).toEqual({ status: '2', done: 2, towers: 2 })
  const list = await visitList()
  // Deletes the row at this place, counted in the list as it is at that moment, and gives the
  // texts that were shown.
  const remove = (at: number) => through(list.actions(list.rows[at])[0].tap())
  expect(await remove(0)).toEqual(['记录删除: 确定要删除此记录重新巡视吗？', '删除成功!'])
  // One of two towers is open again, so the plan falls back from status '2' to '1'.
  expect(await plan()).toEqual({ status: '1', done: 1, towers: 2 })
  expect((await planTowers.all()).map(tower => tower.status)).toEqual([undefined, '2'])
  // After the first deletion the rows are `v003` and `v009`, so this removes `v009`. It has no
  // plan on the phone, so only the question is shown and no success is promised.
  expect(await remove(1)).toHaveLength(1)
  expect(list.rows.map(row => row.opid)).toEqual(['v003'])
  expect(client.files.size).toBe(1)
})

test.each([
  ['visits', '请选择需要上传的巡视记录？'],
  ['faults', '请选择需要上传的记录'],
] as const)('%s: nothing starts without a network or without a tick', async (list, none) => {
  expect(await through(send[list]())).toEqual([`数据上传: ${none}`])
  // Still nothing is ticked, yet only the network is named: it is checked first.
  context.internetStatus = false
  expect(await through(send[list]())).toEqual(['网络异常: 网络连接已经断开,无法上传!'])
})

test('a refused visit ends the run; the one before it is closed', async () => {
  for (const no of ['001', '002', '003']) await waiting.visit(no)
  answer(post, ({ opid }) => ({ status: opid === 'v002' ? '0' : '1', flag: '该杆塔已停运' }))
  const list = await visitList()
  list.ticks!.tapAll()
  // The question before the upload is cut off with `slice(1)`. `v001` is accepted, `v002` refused,
  // and `v003` is never tried.
  expect((await through(list.tickActions()[0].tap())).slice(1)).toEqual([`${notTaken}\n该杆塔已停运`])
  expect(askedAll(post)).toHaveLength(2)
  expect(list.rows.map(row => row.opid)).toEqual(['v002', 'v003'])
})

test('for a user of position "2" a missing file is passed over, but not a storage that cannot be opened', async () => {
  context.user.userPosition = '2'
  await waiting.visit('001', [photo('there'), { filepath: 'file:///data/gone.jpg' }])
  // The first read fails although the file may be there. That counts as a fault of the storage,
  // not as a missing file, so the run stops even for this user.
  vi.spyOn(files, 'read').mockRejectedValueOnce(new PhoneFault())
  expect((await through(send.visits())).slice(1)).toEqual(['图片上传: 上传出错了，请联系管理员？'])
  expect(asked('POST /patrolRecord/uploadErrorRecord')).toMatchObject({ errorCode: '1', httpStatus: '400' })
  expect((await through(send.visits())).slice(1)).toEqual(['巡视记录: 巡视记录上传成功'])
  // One photo request over both runs: the first run stopped before sending, and the second sent
  // only the file that exists.
  expect(askedAll(photos)).toHaveLength(1)
})

test('a failed transfer ends the run, is reported, and leaves the ticks', async () => {
  await waiting.visit('001', [photo('a', { scsj: '08:00', type_id: 'u1' })])
  // A gateway error says nothing about the file itself, so the run stops and the visit's record is
  // not sent. A 413 would let it go on.
  answer(photos, () => new Reply(502, 'gateway'))
  const list = await visitList()
  list.ticks!.tapAll()
  expect(await through(list.tickActions()[0].tap())).toContain('上传失败！')
  expect(asked('POST /patrolRecord/uploadErrorRecord')).toMatchObject({
    errorBody: "'opid:v001;\n上报时间：08:00;\n图片路径：file:///data/a.jpg;\n部件id：u1';",
    errorType: '1',
    userName: '李伟',
    httpStatus: '502',
    errorSource: 'file:///data/a.jpg',
  })
  expect({ posts: askedAll(post).length, ticked: list.ticks!.chosen.length }).toEqual({ posts: 0, ticked: 1 })
})

test('a fault patrol goes up photos first, its towers in the order chosen', async () => {
  await waiting.fault(1, ['f.jpg'])
  // saved with signal before, and the server writes the same in its own way: nothing is asked
  faultOrders(client.world).find(({ id }) => id === 'fp-1')!.profile = '有闪络\r\n痕迹'
  expect(await through(send.faults())).toEqual([expect.any(String), '上传成功'])
  const time = '2026-12-01 08:00'
  // Each tower goes out as its id, an underscore and its section, in the order chosen on the
  // phone.
  const found = {
    faultFound: '1',
    spotWeather: '晴',
    profile: '有闪络痕迹',
    towers: 'l-qd-009_1,l-qd-010_1,l-qd-012_2',
  }
  const file = { imgName: '图0', filePath: 'file:///data/f.jpg', fileName: 'f.jpg' }
  // The order of the requests matters: first the state on the server is read, then the photo goes
  // up, and the findings come last.
  expect(client.requests.map(seen => seen.params)).toEqual([
    { id: 'fp-1' },
    { id: expect.any(String), faultId: 'fp-1', patrolNo: 'GZXS-0101', ...file },
    { id: 'fp-1', startTimeStr: time, signTimeStr: time, ...found, saveType: '2' },
  ])
})

test.each([
  ['submitted', '3', '提交'],
  ['saved', '0', '保存'],
])(
  'a fault patrol replaces findings that were %s with signal only where the user wants it',
  async (_, status, done) => {
    await waiting.fault(1, ['f.jpg'])
    const order = faultOrders(client.world).find(({ id }) => id === 'fp-1')!
    // begun in the same minute
    Object.assign(order, { status, profile: '005号塔有放电痕迹', startTimeStr: '2026-12-01 08:00' })
    // Declining leaves both sides as they were: the server keeps the findings sent with signal,
    // and the patrol stays in the phone's list.
    const said = await through(send.faults(), '不上传')
    expect(said).toContainEqual(expect.stringContaining(`已在线${done}过，排查情况：005号塔有放电痕迹`))
    expect(order).toMatchObject({ profile: '005号塔有放电痕迹', fList: [] })
    expect((await faultList()).rows.map(row => row.id)).toEqual(['fp-1'])

    // Without that choice `through` agrees, and the phone's findings and photo replace what the
    // server had.
    await through(send.faults())
    expect(order).toMatchObject({ profile: '有闪络痕迹', fList: [{}] })
  },
)

test.each([
  ['text', '005号塔有放电痕迹', 'l-qd-009'],
  ['towers alone', '有闪络痕迹', 'l-qd-005'],
])(
  'a fault patrol whose %s was corrected after its upload got no answer goes up as it is',
  async (_, profile, tower_id) => {
    await waiting.fault(1)
    // The server now holds the first version, but the phone does not know it. The difference found
    // later comes from the user's own upload and must not be taken for somebody else's findings.
    loseAnswers('POST /faultPatrol/saveDate')
    await through(send.faults())
    answer('POST /faultPatrol/saveDate')
    await savePatrol('fp-1', {
      findings: { fault_found: '1', spot_weather: '晴', profile, start_time: '2026-12-01 08:00' },
      towers: [{ tower_id, tower_no: '', section: 1 }],
      newPhotos: [],
      photoName: String,
      submitted: true,
    })
    // nobody else has submitted anything: he is asked no more than whether to upload
    expect(await through(send.faults())).toEqual(['数据上传: 确定进行上传吗？', '上传成功'])
    expect(faultOrders(client.world).find(({ id }) => id === 'fp-1')).toMatchObject({
      profile,
      towers: `${tower_id}_1`,
    })
  },
)

test('a photo that is deleted after its answer got lost does not stand in the fault patrol', async () => {
  await waiting.fault(1, ['wrong.jpg', 'right.jpg'])
  loseAnswers('POST /faultPatrol/uploadYsDangerImages')
  await through(send.faults())
  answer('POST /faultPatrol/uploadYsDangerImages')
  const order = faultOrders(client.world).find(({ id }) => id === 'fp-1')!
  const [wrong] = await patrolPhotos('fp-1')
  // The server already has this photo while the phone counts it as unsent. Deleting it here must
  // also keep it out of the patrol on the server.
  await phoneStore(order).photos.remove!(wrong.id)
  await through(send.faults())
  expect(order.fList).toEqual([expect.objectContaining({ filePath: expect.stringContaining('right.jpg') })])
})

test('a refused fault patrol stays without its tick, and can be looked at and deleted', async () => {
  await waiting.fault(1)
  await waiting.fault(2, ['f.jpg'])
  // Status '1' accepts the first patrol and '0' refuses the second.
  answer('POST /faultPatrol/saveDate', ({ id }) => ({ status: id === 'fp-1' ? '1' : '0' }))
  const list = await faultList()
  list.ticks!.tapAll()
  expect(await through(list.tickActions()[0].tap())).toContain('数据上传: 上传失败，请稍后尝试重新上传')
  expect({ rows: list.rows.map(row => row.id), ticked: list.ticks!.chosen }).toEqual({ rows: ['fp-2'], ticked: [] })

  await list.open(list.rows[0])
  expect(shownScreen()).toMatchObject({ name: 'faultPatrolDetail_offline', params: { item: { id: 'fp-2' } } })
  // Deleting is the last of the row's actions. The patrol's photos and towers must leave their
  // tables along with it.
  expect(await through(list.actions(list.rows[0]).at(-1)!.tap())).toEqual(['数据删除: 确定删除数据吗？'])
  expect(list.rows).toEqual([])
  expect(await faultFiles.count()).toBe(0)
  expect(await faultTowers.count()).toBe(0)
})

test('a spot visit whose photo was cut off stays in the list until the photo has gone up', async () => {
  // For a spot visit the record goes up before its photo, so a cut can leave the visit on the
  // server with the photo still on the phone.
  await waiting.visit('002', [photo('a')], { sspflag: '1', major: '2', op_type: '0' })
  const sendPhoto = 'POST /image/uploadImageForNewURL'
  answer(sendPhoto, silence)
  await through(send.visits())
  const { rows, actions } = await visitList()
  expect(rows.map(row => row.opid)).toEqual(['v002'])
  // Deleting is not offered now, since it would lose the photo while the visit stayed on the
  // server.
  expect(actions(rows[0])).toEqual([])
  answer(sendPhoto)
  await through(send.visits())
  expect((await visitList()).rows).toEqual([])
  // The second run sends only the photo; the visit itself is not added again.
  expect(askedAll('POST /offline/addOlvuJobOP')).toHaveLength(1)
})
