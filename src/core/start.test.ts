/*
 * The tests here run the client's start and its life afterwards against made-up server answers and
 * a made-up phone. The phone's callbacks are caught in one shared object, so a test plays the
 * phone itself: it starts the client, changes the network, the answers or the stored settings,
 * fires an event and looks at screens, questions, toasts and requests. The clock is fake, so
 * whatever waits on a timer happens when a test moves the time on. Order matters throughout: an
 * event can be fired once the client has been started, and the list of requests is emptied just
 * before the step whose requests are to be seen.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  answer,
  asked,
  askedAll,
  client,
  holdAnswers,
  localFile,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../test/client'
import { computed } from 'vue'
import { spokenTime } from '@/kit/dates/format'
import { type Fix, phone } from '@/plugins/phone'
import { context } from './context'
import { loadProgram, saveProgram } from './deployments'
import { feedback } from './feedback'
import { locals, saveSetting, setting, type Settings } from './locals'
import { centerOffLine, quitOffLine } from './offlineMode'
import { outbox, sendFile } from './outbox'
import { onMoved } from './position'
import { back, gotoNamed as goto, onResumed, screen, stack } from './screens'
import { replaceTable } from './screenTable'
import { exitVpnLogin, isLogin } from './session'
import { onComeBack, gotoIndex, start } from './start'
import { unexpected } from './unexpected'

/** What the phone reports by itself. */
const events = {} as { resume(): void; network(online: boolean): void; fix(at: Fix): void }
beforeEach(() => {
  // This also makes the date fake, so the tests can move the day and the age of a login as well as
  // the timers.
  vi.useFakeTimers()
  phone.onResume = tell => void (events.resume = tell)
  phone.onNetwork = tell => void (events.network = tell)
  // The comma expression keeps the callback and then gives back a function that does nothing, so
  // the caller gets one as the result of its watch.
  phone.watchFix = tell => ((events.fix = tell), () => {})
  saveProgram({ _title: '泉城', address: [{ _type: 'production', _ip: 'demo.test', _port: '80', _name: 'qav' }] })
})
/** The client as it stands after a restart with a remembered user. */
async function restart(name = 'liwei') {
  // The token comes from the session that was added last, so the sign-in has to come first.
  signIn(name)
  locals.set('LOCAL_TOKEN_KEY', [...client.world.sessions.keys()].at(-1)!)
  // Memory is emptied but the storage is not: what the context holds after the start was brought
  // back by the start itself.
  context.serverUrl = ''
  context.user = {} as typeof context.user
  await start()
  await settled()
}
/** A start with nobody logged in. */
async function startAnew() {
  // The start is not awaited: with a fake clock, waiting for something that needs a timer would
  // never end. 50 ms are moved on by hand instead.
  void start()
  await vi.advanceTimersByTimeAsync(50)
}
/**
 * The key begins with the user's id, so this choice counts for liwei alone. The whole object is
 * written, and any other setting in it is replaced.
 */
const offline = (isOffLine: boolean) => locals.setObject('u-liwei_settings', { isOffLine })

// The first upload gets no answer and its rejection is swallowed, so the file stays in the outbox.
// A working answer is put in place before the restart, which then has to send the file and delete
// the local copy.
test('a remembered user goes on after a restart, with the files that were left', async () => {
  // No start has run yet in this test, so the deployment is loaded and the user signed in by hand
  // before anything can be sent.
  await loadProgram('production')
  signIn()
  answer('POST /image/upload', silence)
  await sendFile({ file: localFile('a.jpg'), url: '/image/upload', fields: {}, owner: 'r1' }).catch(() => {})
  answer('POST /image/upload', () => 'pic-1')
  await restart()
  expect(shownScreen()?.name).toBe('index')
  expect(context).toMatchObject({ user: { empName: '李伟' }, serverStaticUrl: 'http://demo.test/static' })
  expect(context.dangerRecordProcessId).toBe('p-danger')
  expect(context.photo.dangerOptions.quality).toBe('90')
  expect({ waiting: outbox.entries.length, files: client.files.size }).toEqual({ waiting: 0, files: 0 })
})

test('who has come to another team since his login works for that one after a restart, with its rights', async () => {
  const key = 'GET /sys/updateUser'
  const office = { id: 'o-2', name: '输电运维二班' }
  // a server may leave out what the login has told
  answer(key, ({ id }) => ({ status: '0', t: { id, office } }))
  // The roles differ from those of the login, so finding them stored later proves that they were
  // fetched anew for the new team.
  answer('GET /user/getRoleList', () => ({ status: '0', t: [{ enname: 'banzuzhang' }] }))
  await restart()
  // The start itself does not wait for the user's record: no request for it has gone out when the
  // home is already shown. It follows within the next five seconds.
  expect({ screen: shownScreen()?.name, asked: asked(key) }).toEqual({ screen: 'index', asked: undefined })
  await vi.advanceTimersByTimeAsync(5000)
  await settled()
  expect(isLogin()).toBe(true)
  expect(context.user).toMatchObject({ empName: '李伟', office })
  expect(setting('user_roleList')).toEqual([{ enname: 'banzuzhang' }])
  // The argument is evaluated first, so the event fires and what it sets off is then waited for.
  // The record has been renewed already, so the count of requests stays at one.
  await settled(events.network(true))
  expect(askedAll(key)).toHaveLength(1)
})

test('on a slow line the roles are renewed later, without a word', async () => {
  const key = 'GET /user/getRoleList'
  await restart()
  // The silence begins after the restart, so it hits the later renewal and not the login. That
  // renewal fails unseen, and the next report of a network makes up for it.
  answer(key, silence)
  await vi.advanceTimersByTimeAsync(5000)
  await settled()
  expect({ asked: !!asked(key), toasts: toasts() }).toEqual({ asked: true, toasts: [] })
  answer(key, () => ({ status: '0', t: [{ enname: 'banzuzhang' }] }))
  await settled(events.network(true))
  expect(setting('user_roleList')).toEqual([{ enname: 'banzuzhang' }])
})

// The function in each row runs between the restart and the five seconds after which the record is
// asked for. A refusal is an answer, so the network's return does not repeat the question; after a
// logout it is not asked at all.
test.each([
  ['refused', 1, () => {}],
  ['of a user who has logged out', 0, exitVpnLogin],
])("a user's record that is %s is asked for so often: %i", async (_case, times, before) => {
  const key = 'GET /sys/updateUser'
  answer(key, () => ({ status: '1' }))
  await restart()
  before()
  await vi.advanceTimersByTimeAsync(5000)
  await settled()
  await settled(events.network(true))
  expect(askedAll(key)).toHaveLength(times)
})

// The home hangs on an answer that takes 500 ms, and the tap comes while it is still on its way.
// The tapped screen must end up above the home, neither below it nor replaced by it.
test('a tapped notification that starts the client opens above the home, however long that takes', async () => {
  answer('GET /getAppSetting', async () => {
    await new Promise(resolve => setTimeout(resolve, 500))
    return { t: { value: 'index' } }
  })
  void restart()
  context.openNotification = () => goto('signList')
  ;(window as any).plugins.mPushPlugin.openNotificationInAndroidCallback('{}')
  await vi.advanceTimersByTimeAsync(1000)
  expect(stack.map(open => open.name)).toEqual(['index', 'signList'])
})

test('without a user the login comes first', async () => {
  await startAnew()
  expect(shownScreen()?.name).toBe('login')
})

test('who went offline is offline after a restart', async () => {
  offline(true)
  await restart()
  expect(shownScreen()?.name).toBe('offlineIndex')
})

// Each row gives the stored settings, the page the server names and the home expected. A stored
// page wins over the province's, that one over the server's, and the usual one comes last. A name
// that is not in the table is passed over: with "gone" stored and "indexForDishi" named by the
// server, the home is "indexForDishi".
test.each([
  ['the one of the last time', { app_index_page: 'indexForDishi', pleader_person: true }, 'x', 'indexForDishi'],
  ["the province's", { pleader_person: true }, 'x', 'indexForShengji'],
  ['the one the server names', {}, 'indexForDishi', 'indexForDishi'],
  ['the usual one when the server names none', {}, undefined, 'index'],
  ['the usual one when the server names one that does not exist', {}, 'gone', 'index'],
  ['another one when the last has gone', { app_index_page: 'gone' }, 'indexForDishi', 'indexForDishi'],
])('the home is %s', async (_case, stored, named, home) => {
  // Loading a component fails on purpose: these tests look at the names of the open screens, which
  // are known without drawing anything.
  const page = () => Promise.reject(new Error('not drawn'))
  replaceTable({ index: screen(page), indexForDishi: screen(page), indexForShengji: screen(page) })
  for (const [key, value] of Object.entries(stored)) saveSetting(key as keyof Settings, value)
  answer('GET /getAppSetting', () => ({ t: { value: named } }))
  await gotoIndex()
  expect(shownScreen()?.name).toBe(home)
})
// The fallback must not be stored. A stored page wins over the server's, so keeping "index" here
// would fix the home for good after one silent moment.
test('a silent server does not keep the user from the home, and is asked again the next time', async () => {
  answer('GET /getAppSetting', silence)
  await gotoIndex()
  expect({ screen: shownScreen()?.name, app_index_page: setting('app_index_page') }).toEqual({
    screen: 'index',
    app_index_page: undefined,
  })
})

test.each([
  ['wifi', false, undefined, []],
  ['2g', false, '网络状态差，请进入离线模式', []],
  ['2g', true, undefined, []],
  ['none', false, '网络已经断开，是否进入离线模式', ['请检查一下网络连接!']],
  ['none', true, undefined, []],
])('a change of screen on %s, offline mode %s', async (network, isOffLine, text, said) => {
  await restart()
  offline(isOffLine)
  // The network changes without an event, so it is the change of screen that has to notice it.
  client.network = network
  goto('signList')
  // The screen opens in every row, as the question stands above it and does not hold it back. On
  // "2g" there is a question alone, on "none" a toast as well, and in offline mode neither.
  expect({ screen: shownScreen()?.name, question: question()?.text, toasts: toasts() }).toEqual({
    screen: 'signList',
    question: text,
    toasts: said,
  })
  // Rows without a question end here. In the others a yes must both open the offline home and
  // store the choice, or the next restart would be online again.
  if (!text) return
  await tapQuestion('进入')
  expect({ screen: shownScreen()?.name, settings: locals.getObject('u-liwei_settings') }).toEqual({
    screen: 'offlineIndex',
    settings: { isOffLine: true },
  })
})

// Without a network, the first three changes each have an offline screen at one end, as the one
// left or the one opened. The last goes between online screens, and there the flag alone keeps the
// question away.
test('leaving or opening an offline screen, or offline by choice, asks nothing', async () => {
  await restart()
  const page = () => Promise.reject(new Error('not drawn'))
  const [offline, online] = [screen(page, {}, { offline: true }), screen(page)]
  replaceTable({ offlineIndex: offline, qianDao_offline: offline, index: online, signList: online })
  goto('qianDao_offline')
  client.network = 'none'
  goto('signList')
  goto('offlineIndex')
  goto('signList')
  context.alreadyClickOffline = true
  goto('signList')
  expect({ question: question(), toasts: toasts() }).toEqual({ question: undefined, toasts: [] })
})

// Screens marked open can be seen without a login. The user is removed while signList is in front,
// so going back would reach the home; the login takes the place of the whole stack instead. From
// there signList stays shut, while modifyPassword opens.
test('nobody sees a screen without a login, not even on the way back or without a network', async () => {
  const page = () => Promise.reject(new Error('not drawn'))
  replaceTable({
    index: screen(page),
    signList: screen(page),
    login: screen(page, {}, { root: true, open: true }),
    modifyPassword: screen(page, {}, { open: true }),
  })
  await restart()
  goto('signList')
  locals.empty('user')
  client.network = 'none'
  back()
  expect({ screens: stack.map(open => open.name), question: question(), toasts: toasts() }).toEqual({
    screens: ['login'],
    question: undefined,
    toasts: ['请检查一下网络连接!'],
  })
  goto('signList')
  goto('modifyPassword')
  expect(stack.map(open => open.name)).toEqual(['login', 'modifyPassword'])
})

test('a return to the app refreshes the session', async () => {
  await restart()
  // The start has asked for some of the same things, so its requests are dropped to leave those of
  // the return.
  client.requests = []
  context.isDaohang = true
  const feature = vi.fn()
  onComeBack(feature)
  await settled(events.resume())
  expect({
    isDaohang: context.isDaohang,
    versionAsked: asked('GET /getAppVersion'),
    deviceAsked: asked('GET /sys/checkImei'),
  }).toEqual({ isDaohang: false, versionAsked: {}, deviceAsked: undefined })
  // The check of the device comes up to a second after the return, while the version is asked for
  // at once. Hence the two looks at the requests, before and after this step.
  await vi.advanceTimersByTimeAsync(1000)
  await settled()
  expect(asked('GET /sys/checkImei')).toEqual({ id: 'u-liwei', imei: 'phone-1' })
  expect(asked('POST /Location/uploadimmediately')).toMatchObject({ userid: 'u-liwei' })
  expect({ feature: feature.mock.calls.length, serverFlag: context.serverFlag }).toEqual({
    feature: 1,
    serverFlag: false,
  })
  expect(isLogin()).toBe(true)
})
test('what a weak signal has cost at the login comes when the user is back, with the photos that waited', async () => {
  const silent = ['POST /image/upload', 'GET /getAppSetting', 'GET /user/getProcessId']
  // The copy keeps the usual answers under their keys, so that they can be put back once silence
  // has taken their place.
  const answers = { ...client.answers }
  for (const key of silent) answer(key, silence)
  await restart()
  for (const name of ['a.jpg', 'b.jpg'])
    await sendFile({ file: localFile(name), url: '/image/upload', fields: {}, owner: name }).catch(() => {})
  // The second photo counts as refused by the server and must stay behind: sending it again on
  // each return would bring the same refusal.
  outbox.entries[1].refused = true
  // This proves that the value found later came with the return and not with the login.
  expect(setting('XUNSHI_MODEL_ALL')).toBeUndefined()
  for (const key of silent) answer(key, answers[key])
  client.requests = []
  await settled(events.resume())
  expect(setting('XUNSHI_MODEL_ALL')).toBe('4')
  expect(context.dangerRecordProcessId).toBe('p-danger')
  // the phone has told of no change of the network
  expect(outbox.entries.map(({ owner }) => owner)).toEqual(['b.jpg'])
})
test('without a network neither version nor face is looked at', async () => {
  await restart()
  client.requests = []
  client.network = 'none'
  await settled(events.resume())
  expect(client.requests).toEqual([])
})
test('nobody logged in: only the screen in front hears of the return to the app', async () => {
  await startAnew()
  client.requests = []
  const [front, covered] = [vi.fn(), vi.fn()]
  // The first screen registers its listener and is then covered by the second, so both listeners
  // exist when the event fires. The two seconds go past the moment at which a logged-in user's
  // device would be checked.
  openScreen(() => onResumed(covered)).cover()
  openScreen(() => onResumed(front))
  events.resume()
  await vi.advanceTimersByTimeAsync(2000)
  expect({ front: front.mock.calls.length, covered: covered.mock.calls.length }).toEqual({ front: 1, covered: 0 })
  expect(client.requests).toEqual([])
})

test('what a screen says to have come "今天" is of "昨天" when it was open over night', async () => {
  await startAnew()
  vi.setSystemTime('2026-12-30T17:00')
  events.resume()
  // A computed value is kept until something reactive that it has read changes, and the clock is
  // not reactive. Moving the time alone would leave "今天" standing; the second return to the app is
  // what makes it be worked out again.
  const above = computed(() => spokenTime('2026-12-30 16:40'))
  expect(above.value).toBe('今天 16:40')
  vi.setSystemTime('2026-12-31T07:00')
  events.resume()
  expect(above.value).toBe('昨天 16:40')
})

test('without signal nothing is said over the photo that has just been taken on an offline screen', async () => {
  offline(true)
  client.network = 'none'
  await restart()
  answer('GET /sys/checkImei', silence)
  events.resume()
  await vi.advanceTimersByTimeAsync(1000)
  await settled()
  // The request is checked together with the toasts: without it, the quiet would prove nothing
  // about a failed check.
  expect({ asked: !!asked('GET /sys/checkImei'), toasts: toasts() }).toEqual({ asked: true, toasts: [] })
})

test('the daily check of the face waits until a home is in front, and does not open over the form of a photo', async () => {
  await restart()
  locals.set('loginType', '1')
  // The login is moved two days back, 172,800,000 ms, so that the daily check is due. On signList
  // it is held back although due, and the same event brings it once the home is in front.
  context.user.loginTime = Date.now() - 2 * 24 * 60 * 60 * 1000
  goto('signList')
  await settled(events.resume())
  expect(context.faceCheckStatus).toBeUndefined()
  back()
  await settled(events.resume())
  expect(context.faceCheckStatus).toBe('1')
})

test('a user whose phone is bound to somebody else is logged out with the reason', async () => {
  await restart()
  // The reason shown to the user is the server's own text, so a changed wording there needs no
  // change in the client.
  answer('GET /sys/checkImei', () => ({ status: 1, flag: '该手机已绑定其他用户' }))
  events.resume()
  await vi.advanceTimersByTimeAsync(1000)
  await settled()
  expect(question()).toMatchObject({ title: '用户绑定', text: '该手机已绑定其他用户' })
  expect({ loggedIn: isLogin(), screen: shownScreen()?.name }).toEqual({ loggedIn: false, screen: 'login' })
})

// Three things are needed for this offer: a stored choice of false, no network, and no other
// question open. The restart without a network raises the guard's question, which is why that is
// answered before the minute runs.
test('when nobody has answered for a while, offline mode is offered once', async () => {
  offline(false)
  client.network = 'none'
  await restart()
  feedbackGone()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(question()).toMatchObject({
    title: '系统提示',
    text: '貌似没有信号了，是否进入离线模式(注意当前登录人是李伟)？',
    cancel: '退出',
  })
  // With the list emptied, the last check shows that logging out without a network tries no
  // request.
  client.requests = []
  await tapQuestion('退出')
  expect({ loggedIn: isLogin(), screen: shownScreen()?.name, requests: client.requests }).toEqual({
    loggedIn: false,
    screen: 'login',
    requests: [],
  })
})
// The first row clears the guard's question and waits a minute for the later offer. The second
// leaves the guard's question standing, so no time needs to pass. The titles tell the two apart.
test.each([
  ['at the start', 60_000, '系统提示'],
  ['on the way', 0, '离线模式'],
])('offline mode that was offered %s is not offered any more when the signal is back', async (_case, time, title) => {
  offline(false)
  client.network = 'none'
  await restart()
  if (time) feedbackGone()
  await vi.advanceTimersByTimeAsync(time)
  expect(question()?.title).toBe(title)
  await settled(events.network(false))
  await settled(events.network(true))
  // The question must be withdrawn and not answered for the user: "退出" on the later offer logs
  // out, so a user who is still logged in shows that it was not taken for him.
  expect({ question: question(), loggedIn: isLogin() }).toEqual({ question: undefined, loggedIn: true })
})
test('who is being asked something else is not asked that too', async () => {
  offline(false)
  client.network = 'none'
  await restart()
  expect(question()?.text).toBe('网络已经断开，是否进入离线模式')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(feedback.questions).toHaveLength(1)
})
// The offer comes on "none" with a stored false. Each row changes just one of the two, so each
// condition is tested by itself.
test.each([
  ['has been answered', 'wifi', { isOffLine: false }],
  ['has never stored a choice', 'none', {}],
  ['is offline', 'none', { isOffLine: true }],
])('a user who %s is not asked', async (_case, network, settings) => {
  locals.setObject('u-liwei_settings', settings)
  client.network = network
  await restart()
  feedbackGone()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(question()).toBeUndefined()
})
/** Questions of the guard, answered with no. */
function feedbackGone() {
  // The question is looked up anew on each pass, as another may come up when one has been
  // answered.
  while (question()) question()!.answer(false)
}

test('a new position reaches the screen that follows the user', async () => {
  await restart()
  const follow = vi.fn()
  client.requests = []
  events.fix({ latitude: 36.6, longitude: 117, altitude: null })
  // With no screen following, a position is kept but not completed by the server, so walking about
  // costs no requests. The missing altitude changes from null to undefined on the way.
  expect({ lastPosition: context.lastPosition, requests: client.requests }).toEqual({
    lastPosition: { latitude: 36.6, lontitude: 117, altitude: undefined, dwfs: '1', dwjk: '1' },
    requests: [],
  })
  openScreen(() => onMoved(follow))
  await settled(events.fix({ latitude: 36.7, longitude: 117, altitude: null }))
  // The listener gets the position as completed by the server: the latitude is a string there and
  // the city is added, while the kept position holds numbers.
  expect(follow).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ latitude: '36.7', city: '泉城市' }))
  // a server that cannot complete it must not put a question before the user at every step
  answer('GET /Location/getPosition', () => ({ status: '1' }))
  await settled(events.fix({ latitude: 36.8, longitude: 117, altitude: null }))
  expect({ follow: follow.mock.calls.length, question: question() }).toEqual({ follow: 1, question: undefined })
  // a photo that is taken there has its place all the same
  expect(context.lastPosition?.latitude).toBe(36.8)
})

// The fix is 20 seconds old at the first return and 20 minutes and 20 seconds at the second. A
// photo taken in between must not lose its place, but one taken after a drive must not get the old
// one.
test('the place where the phone was put away counts no longer after a drive, but still after a photo', async () => {
  await restart()
  events.fix({ latitude: 36.6, longitude: 117, altitude: null })
  await vi.advanceTimersByTimeAsync(20_000)
  events.resume()
  expect(context.lastPosition?.latitude).toBe(36.6)
  await vi.advanceTimersByTimeAsync(20 * 60_000)
  events.resume()
  expect(context.lastPosition).toBeUndefined()
})

test('positions are completed one at a time, the latest next; a rough one moves nobody', async () => {
  await restart()
  const follow = vi.fn()
  openScreen(() => onMoved(follow))
  const key = 'GET /Location/getPosition'
  const arrive = holdAnswers(key)
  client.requests = []
  // The first position sets off a request that is held. 36.7 and 36.8 arrive meanwhile, and the
  // later takes the place of the earlier, so 36.7 is never completed. 36.9 has an accuracy of 800
  // and is dropped: it changes neither the queue nor the kept position.
  for (const latitude of [36.6, 36.7, 36.8]) events.fix({ latitude, longitude: 117, altitude: null })
  await settled(events.fix({ latitude: 36.9, longitude: 117, altitude: null, accuracy: 800 }))
  expect(askedAll(key)).toHaveLength(1)
  // The usual answer has to be back before the held one is let go, because the request for 36.8
  // follows at once and would be held too.
  answer(key)
  await settled(arrive())
  expect(follow.mock.calls).toMatchObject([[{ latitude: '36.6' }], [{ latitude: '36.8' }]])
  expect(context.lastPosition?.latitude).toBe(36.8)
})

test.each([
  ['none', false],
  ['2g', true],
])('a client that starts on the network "%s" knows it before any change', async (network, internetStatus) => {
  // The network is set before the start and no event is fired, so the status must come from asking
  // the phone. A slow "2g" still counts as a network.
  client.network = network
  await restart()
  expect(context.internetStatus).toBe(internetStatus)
})

test('the network comes and goes', async () => {
  await restart()
  const close = vi.fn()
  context.confirmPopup = { close }
  client.network = 'none'
  events.network(false)
  expect({ internetStatus: context.internetStatus, toasts: toasts() }).toEqual({
    internetStatus: false,
    toasts: ['网络连接已经断开!'],
  })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(close).toHaveBeenCalled()
  client.network = 'wifi'
  events.network(true)
  // The toast of the loss has gone during the ten seconds, so the list holds the new one alone.
  expect({ internetStatus: context.internetStatus, toasts: toasts() }).toEqual({
    internetStatus: true,
    toasts: ['网络连接已经恢复!'],
  })
})

test.each([
  ['SQLITE_FULL: sqlite3 result code 13: database or disk is full', '手机存储空间不足，记录未保存，请清理后重试!'],
  ['SQLITE_IOERR: sqlite3 result code 10: disk I/O error', '手机存储空间不足，记录未保存，请清理后重试!'],
  [
    "Failed to execute 'setItem' on 'Storage': Setting the value exceeded the quota.",
    '手机存储空间不足，记录未保存，请清理后重试!',
  ],
  ["Cannot read properties of undefined (reading 'list')", '操作未完成，请重试!'],
])('%s is said in plain words', (message, text) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A bare error carries nothing but its message, so the text is all there is to tell a full
  // storage from other failures.
  unexpected(new Error(message))
  expect(toasts()).toEqual([text])
})

test('a start without a network has the settings of the last time, says nothing, and asks again later', async () => {
  answer('GET /sys/getInitSettings', () => ({ status: '1', t: { platform_image: 'http://old', system_app_http: '0' } }))
  await loadProgram('production')
  // The values that loading has just set are overwritten, so that those found after the restart
  // can only come from what was kept.
  Object.assign(context, { serverStaticUrl: '', httpType: 1 })
  offline(true)
  client.network = 'none'
  await restart()
  expect(context).toMatchObject({ serverStaticUrl: 'http://old', httpType: '0' })
  expect({ screens: stack.map(open => open.name), toasts: toasts() }).toEqual({ screens: ['offlineIndex'], toasts: [] })

  answer('GET /sys/getInitSettings', () => ({ status: '1', t: { platform_image: 'http://new' } }))
  client.network = 'wifi'
  // The stored offline mode does not stop this: the settings are fetched again as soon as a
  // network is reported.
  await settled(events.network(true))
  expect(context).toMatchObject({ serverStaticUrl: 'http://new', dangerRecordProcessId: 'p-danger' })
})

test('a cloud whose address did not come at the login is asked for when the network is back', async () => {
  await restart()
  locals.empty('kvd_cloud_overhaul_url')
  await settled(events.network(true))
  expect(setting('kvd_cloud_overhaul_url')).toBe('http://demo.test')
})

test('the kept settings of one deployment are not those of the next', async () => {
  await loadProgram('production')
  context.serverStaticUrl = ''
  client.network = 'none'
  // Both deployments have the same type and differ in their host, so what is kept must be told
  // apart by more than the type. Without a network nothing new can come, and the old address must
  // not fill the gap.
  saveProgram({ _title: '岱东', address: [{ _type: 'production', _ip: 'other.test', _port: '80', _name: 'qav' }] })
  await loadProgram('production')
  expect(context.serverStaticUrl).toBe('')
})

test('entering offline mode brings the kept photo settings; leaving it sends the files that waited', async () => {
  await restart()
  client.network = 'none'
  await sendFile({ file: localFile('a.jpg'), url: '/image/upload', fields: {}, owner: 'r1' }).catch(() => {})
  // The array is emptied in place, as every module that imports it holds the same one. The second
  // restart thus begins with no open screen.
  stack.length = 0
  await restart()
  expect(context.photo.dangerOptions.quality).not.toBe('90')
  await tapQuestion('进入')
  expect(context.photo.dangerOptions.quality).toBe('90')
  centerOffLine()
  expect(stack.map(open => open.name)).toEqual(['index', 'offlineIndex'])

  answer('POST /image/upload', () => 'pic-1')
  // No event tells of the network here, so it is leaving offline mode itself that must send the
  // file.
  client.network = 'wifi'
  await quitOffLine()
  await settled()
  expect(outbox.entries).toEqual([])
})

test('in offline mode the files wait, but not those of a user who has gone back to the online screens', async () => {
  offline(true)
  client.network = 'none'
  await restart()
  await sendFile({ file: localFile('a.jpg'), url: '/image/upload', fields: {}, owner: 'r1' }).catch(() => {})
  answer('POST /image/upload', () => 'pic-1')
  client.network = 'wifi'
  await settled(events.network(true))
  expect(outbox.entries).toHaveLength(1)
  // The same event is fired before and after this change of screen. The file waits the first time
  // and goes the second, so what decides is where the user is, not the network alone.
  goto('index')
  await settled(events.network(true))
  expect(outbox.entries).toEqual([])
})
