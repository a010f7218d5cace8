import { beforeEach, describe, expect, test, vi } from 'vitest'
import { no } from '../../../../demo/answers'
import { faultOrders as onServer } from '../../../../demo/dayplanpatrol/faults'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  loseAnswers,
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
import { labels, tapButton } from '../../../../test/lists'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import {
  closedOnServer,
  ordersToPatrol,
  ordersToUpload,
  patrolPhotos,
  savePatrol,
  storeFaults,
} from '@/domain/local/faults'
import { storeTowers } from '@/domain/local/towers'
import { recordsBegun } from '@/domain/local/waiting'
import { hasDraft } from '@/kit/saving'
import { looksAfterLoss } from '@/kit/saving/saving'
import { enter, fill, visible } from '@/kit/form/fields'
import { rowChoice } from '@/kit/pick/rowChoice'
import { offineFaultPatrolRecordCtrl } from '../records/faultPatrolRecord_offline'
import { faultPatrolCtrl } from './faultPatrol'
import { type FaultParams, faultPatrolDetailCtrl } from './faultPatrolDetail'
import { faultPatrolListCtrl } from './faultPatrolList'
import { offineFaultPatrolListCtrl } from './faultPatrolList_offline'
import { foundFacts } from './orderLook'
import { asOrder, storedSections } from './phoneStore'
import { searchDraft } from './records'
import type { LineTower } from './sections'

const [list, upload, save] = [
  'GET /faultPatrol/getPatrolList',
  'POST /faultPatrol/upload',
  'POST /faultPatrol/saveDate',
]
const minute = expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d$/)
const order = (id = 'fp-1') => onServer(client.world).find(one => one.id === id)!
const ids = (rows: { id: string }[]) => rows.map(row => row.id)

beforeEach(() => void signIn('liwei'))

async function openForm(params: FaultParams = { item: order() }) {
  const { ctrl, leave } = openScreen(() => faultPatrolCtrl(params))
  await ctrl.state.again().catch(() => {})
  const { draft } = ctrl
  const { photos } = draft
  return {
    ...ctrl,
    photos,
    leave: () => settled().then(leave),
    names: () => photos.photos.map(photos.caption),
    async shoot(count: number) {
      while (count--) await photos.add()
    },
    /** Opens the picker, does something in it, taps these towers and confirms. */
    async choose(numbers: string[], before?: (sheet: ReturnType<typeof rowChoice<LineTower>>) => unknown) {
      const filled = fill(visible(ctrl.chosenFields, draft.form)[1], draft.form)
      const { props, done } = feedback.popups.at(-1)!
      const sheet = openScreen(() => rowChoice<LineTower>(props as never, done)).ctrl
      await vi.waitFor(() => expect(sheet.list.loaded).toBe(true))
      await before?.(sheet)
      for (const { row } of sheet.list.rows) if (numbers.includes(row.towerNo)) sheet.tap(row)
      sheet.confirm()
      await filled
    },
  }
}
const search = (text: string) => (sheet: ReturnType<typeof rowChoice<LineTower>>) => {
  sheet.text.value = text
  return sheet.list.refresh()
}

describe('the orders', () => {
  const openList = () => opened(faultPatrolListCtrl)

  test('come by tab, and the list opens on the tab that was shown last', async () => {
    const first = await openList()
    expect(asked(list)).toEqual({ pageNo: '1', pageSize: '12', operator: 'u-liwei', appStatus: '0' })
    expect(ids(first.rows)).toEqual(['fp-1', 'fp-2'])
    await first.show('2')
    expect(ids((await openList()).rows)).toEqual(['fp-3'])
  })

  test("signing says the server's word either way, reloads only when it was taken, and holds without signal", async () => {
    await storeFaults([], [{ id: 'fp-1', faultId: 'f-1', status: '0' }])
    const ctrl = await openList()
    for (let round = 0; round < 2; round++) {
      await tapButton(ctrl.actions(ctrl.rows[0]), '签到', '确定')
    }
    expect(toasts()).toEqual(['签到成功', '已经签到过了'])
    // once it opens, before each signing, and after the first
    expect(askedAll(list)).toHaveLength(4)
    expect(await ordersToPatrol()).toMatchObject([{ sign_time: minute }])
  })

  test('an order whose signing got no answer is found signed, and does not ask for it again', async () => {
    looksAfterLoss.waits = [0]
    const sign = 'POST /faultPatrol/sign'
    loseAnswers(sign)
    const ctrl = await openList()
    const mainOf = () => ctrl.actions(ctrl.rows[0]).find(({ look }) => look === 'main')?.label
    expect(mainOf()).toBe('签到')
    await tapButton(ctrl.actions(ctrl.rows[0]), '签到', '确定')
    await vi.waitFor(() => expect(mainOf()).toBe('巡视'))
    expect({ sent: askedAll(sign).length, toasts: toasts() }).toEqual({ sent: 1, toasts: ['签到成功！'] })
  })

  test('a signing that got lost does not pass for done where the server writes its status as a code', async () => {
    order('fp-1').patrolStatus = '0'
    answer('POST /faultPatrol/sign', failure)
    const ctrl = await openList()
    await tapButton(ctrl.actions(ctrl.rows[0]), '签到', '确定')
    await tapButton(ctrl.actions(ctrl.rows[0]), '签到', '确定')
    expect(askedAll('POST /faultPatrol/sign')).toHaveLength(2)
    expect(toasts()).not.toContain('签到成功！')
  })

  test('an order that is closed cannot be closed again', async () => {
    order('fp-3').patrolStatus = '已消单'
    const ctrl = await openList()
    await ctrl.show('2')
    expect(ctrl.actions(ctrl.rows[0])).toEqual([])
  })

  test.each([
    [{ status: '1' }, ['清单成功!'], 4],
    [no('不能消单'), [], 3],
  ])('an order is closed when the server says so; answered %j', async (reply, said, loads) => {
    answer('POST /faultPatrol/detailed', () => reply)
    const ctrl = await openList()
    await ctrl.show('2')
    await tapButton(ctrl.actions(ctrl.rows[0]), '消单', '确认')
    expect(asked('POST /faultPatrol/detailed')).toEqual({ id: 'fp-3' })
    expect({ toasts: toasts(), loads: askedAll(list).length, tab: ctrl.tab }).toEqual({ toasts: said, loads, tab: '2' })
  })

  test("a detail turns the first backslash of a photo's path", async () => {
    order('fp-3').fList[0].filePath = 'a\\b\\c.jpg'
    const { ctrl } = openScreen(() => faultPatrolDetailCtrl({ item: order('fp-3') }))
    await ctrl.state.again()
    expect(ctrl.photos.photos.map(photo => photo.preview)).toEqual(['http://demo.test/static/a/b\\c.jpg'])
  })
})

describe('the form', () => {
  test('is checked in order, sends its named photos and then itself', async () => {
    const form = await openForm()
    const steps: [string, () => unknown][] = [
      ['请拍摄照片！', () => form.shoot(2)],
      ['请选择故障所在位置！', () => form.choose(['003', '012', '013'], sheet => sheet.list.loadMore())],
      ['请填写现场天气情况！', () => (form.draft.entered.spotWeather = '晴')],
      ['请填写排查情况简述！', () => (form.draft.entered.profile = '有放电痕迹')],
    ]
    for (const [said, mend] of steps) {
      await form.next('2')
      expect(feedback.overlays.at(-1)?.text).toBe(said)
      await mend()
    }
    expect(form.draft.form.towerNoStr).toBe('003,012-013')
    await form.next('2')

    const sent = client.requests.filter(({ key }) => key === upload || key === save).map(({ params }) => params)
    const photo = { faultId: 'fp-1', patrolNo: 'GZXS-0101', patrolStatus: '待签到' }
    expect(sent).toEqual([
      { ...photo, imgName: '巡视图片一' },
      { ...photo, imgName: '巡视图片二' },
      {
        id: 'fp-1',
        startTimeStr: minute,
        faultFound: '1',
        spotWeather: '晴',
        profile: '有放电痕迹',
        towers: 'l-qd-003_1,l-qd-012_2,l-qd-013_2',
        saveType: '2',
      },
    ])
    expect(shownScreen()?.name).toBe('faultPatrolList')
    expect(client.files.size).toBe(0)
    expect((await openForm()).draft.resumed).toBe(false)
  })

  test('who has found nothing names the stretch that he has searched', async () => {
    const { chosenFields, draft } = await openForm()
    const labels = () => visible(chosenFields, draft.form).map(field => field.label)
    expect(labels()).toEqual(['是否发现故障', '故障位置'])
    draft.entered.faultFound = '0'
    expect(labels()).toEqual(['是否发现故障', '排查区段'])
    expect(foundFacts({ order: order(), place: draft.form, photos: [] })[1][0]).toBe('故障位置')
    expect(foundFacts({ order: { id: '', faultFound: '0' }, place: draft.form, photos: [] })[1][0]).toBe('排查区段')
  })

  test('a saved patrol comes back whole, and a deleted photo passes its number on', async () => {
    const first = await openForm()
    await first.shoot(3)
    await first.choose(['001', '002'])
    Object.assign(first.draft.entered, { faultFound: '0', spotWeather: '阴' })
    await first.next('1')
    await first.leave()

    const again = await openForm()
    await again.shoot(1)
    await again.photos.drop(again.photos.photos[1])
    await again.next('1')
    expect(asked(save)).toMatchObject({ faultFound: '0', spotWeather: '阴', towers: 'l-qd-001_1,l-qd-002_1' })
    expect(order().fList.map(photo => photo.fileName)).toEqual(['巡视图片一', '巡视图片三', '巡视图片三'])
  })

  test('towers that are not listed drop out, and those found side by side are one section', async () => {
    const form = await openForm()
    await form.choose(['003'])
    await form.choose(['007', '017'], search('7'))
    expect(form.draft.form.towerNoStr).toBe('007-017')
    await form.choose([], search('支1'))
    expect(asked('POST /faultPatrol/getTowerList')).toMatchObject({ towerNo: '%E6%94%AF1', lineId: 'l-qd' })
    expect(form.draft.form.towers).toEqual([])
  })

  test('the search began when the form was first filled, however often it is left', async () => {
    vi.setSystemTime(new Date('2027-01-05T13:04:00'))
    const first = await openForm()
    first.draft.entered.profile = '001-004塔正常'
    await first.leave()
    vi.setSystemTime('2027-01-06T08:10:00')
    const again = await openForm()
    await again.next('1')
    expect(asked(save)).toMatchObject({ profile: '001-004塔正常', startTimeStr: '2027-01-05 13:04' })
  })

  test('what a colleague has found meanwhile is read before it is replaced', async () => {
    const form = await openForm()
    enter(form.textFields[1], form.draft.form, '005-007塔正常')
    order().profile = '008塔B相闪络'
    await settled(form.next('1'))
    expect(feedback.sheets[0].title).toBe('“排查情况”已改写为：008塔B相闪络')
    await tapSheet('两段都保留')
    expect(order().profile).toBe('008塔B相闪络\n005-007塔正常')
  })

  test('who submits a search reads first what a colleague has found; who saves it is not asked', async () => {
    const form = await openForm()
    await form.shoot(1)
    await form.choose(['003'])
    for (const field of form.textFields) enter(field, form.draft.form, '晴')
    order().faultFound = '0'
    await form.next('2')
    expect([question()?.text, askedAll(save)]).toEqual(['该记录刚被修改（是否发现故障），请核对后重新提交', []])
    order().faultFound = '1'
    await form.next('1')
    expect(asked(save)).toMatchObject({ faultFound: '1' })
  })

  test("a search that was submitted from the user's other phone is not saved over", async () => {
    const form = await openForm()
    enter(form.textFields[0], form.draft.form, '阴')
    Object.assign(order(), { status: '3', spotWeather: '晴' })
    await form.next('1')
    expect([question()?.text, askedAll(save)]).toEqual(['该巡视单已提交，您的修改没有保存。', []])
  })

  test('a save that breaks off keeps all, and no photo goes up or shows twice', async () => {
    const taking = client.answers[upload]
    answer(upload, (...call) => ((client.network = 'none'), taking(...call)))
    const first = await openForm()
    await first.shoot(3)
    await first.next('1')
    client.network = 'wifi'
    answer(upload, taking)
    expect(toasts()).toContain('上传失败，请检查网络是否连接！')
    expect(askedAll(upload)).toHaveLength(2)
    expect(asked(save)).toBeUndefined()
    expect(feedback.overlays).toEqual([])
    await first.leave()

    const again = await openForm()
    expect(again.names()).toEqual(['巡视图片一', '巡视图片二', '巡视图片三'])
    await again.next('1')
    expect(order().fList.map(photo => photo.fileName)).toEqual(['巡视图片一', '巡视图片二', '巡视图片三'])
  })

  test('a photo whose answer got lost is not sent twice, also after a restart', async () => {
    const taking = client.answers[upload]
    answer(upload, (...call) => {
      taking(...call)
      answer(upload, taking)
      return silence()
    })
    const first = await openForm()
    await first.shoot(2)
    await first.next('1')
    await first.leave()
    const again = await openForm()
    expect(again.names()).toEqual(['巡视图片一', '巡视图片二'])
    await again.next('1')
    expect({ photos: askedAll(upload).length, filesLeft: client.files.size }).toEqual({ photos: 2, filesLeft: 0 })
    expect(order().fList.map(photo => photo.fileName)).toEqual(['巡视图片一', '巡视图片二'])
  })

  test('a photo whose answer got lost and which is then deleted goes from the server too', async () => {
    loseAnswers(upload)
    const form = await openForm()
    await form.shoot(1)
    await form.next('1')
    expect(order().fList).toHaveLength(1)
    client.network = 'none'
    await expect(form.photos.drop(form.photos.photos[0])).rejects.toThrow()
    expect(form.names()).toEqual(['巡视图片一'])
    client.network = 'wifi'
    await form.photos.drop(form.photos.photos[0])
    expect({ stored: order().fList, shown: form.names(), filesLeft: client.files.size }).toEqual({
      stored: [],
      shown: [],
      filesLeft: 0,
    })
  })

  test('an order that the server will not show has no form whose blanks could be saved over it', async () => {
    answer('GET /faultPatrol/getDetail', () => ({ status: '9', flag: '系统繁忙' }))
    const { state } = await openForm()
    expect({ said: toasts().at(-1), ready: state.ready, mayTryAgain: state.failed }).toEqual({
      said: '系统繁忙',
      ready: false,
      mayTryAgain: true,
    })
  })

  test('a refused save says why and stays; its photos count for the next', async () => {
    answer(save, () => no('单据已撤回'))
    const form = await openForm()
    await form.shoot(1)
    await form.next('1')
    await form.next('1')
    expect(toasts()).toEqual(['单据已撤回'])
    expect(shownScreen()).toBeUndefined()
    expect(askedAll(upload)).toHaveLength(1)
    expect(form.names()).toEqual(['巡视图片一'])
  })

  test('what was begun waits for its own order and user, also through an opening without signal', async () => {
    const first = await openForm()
    await first.shoot(1)
    await first.leave()
    expect((await openForm({ item: order('fp-2') })).names()).toEqual([])
    signIn('wangfang')
    expect((await openForm()).names()).toEqual([])

    signIn('liwei')
    client.network = 'none'
    const cut = await openForm()
    expect(cut.state).toMatchObject({ ready: false, failed: true })
    client.network = 'wifi'
    await cut.state.again()
    expect({ names: cut.names(), filesLeft: client.files.size }).toEqual({ names: ['巡视图片一'], filesLeft: 1 })
  })
})

describe('without signal', () => {
  const download = () => storeFaults([{ id: 'f', lineId: 'l' }], [{ id: 'o', faultId: 'f', status: '0' }])
  const line = Array.from({ length: 12 }, (_, at) => ({ id: `t${at + 1}`, towerNo: `${at + 1}`, lineId: 'l' }))
  const openLocal = async () => openForm({ item: asOrder((await ordersToPatrol())[0]), offline: true })
  beforeEach(async () => {
    await download()
    await storeTowers('o-1', [...line, { id: 'other', towerNo: '13', lineId: 'm' }])
    await storeTowers('o-2', line.slice(0, 1))
    client.network = 'none'
  })

  test('a patrol is saved, mended and submitted, and keeps its towers in the order of the line', async () => {
    const first = await openLocal()
    await first.shoot(3)
    await first.choose(['1', '8', '9', '10', '11', '12', '13'])
    Object.assign(first.draft.entered, { spotWeather: '雨', profile: '断股' })
    await first.next('1')
    await first.leave()
    await download()

    const again = await openLocal()
    expect(again.draft.form).toMatchObject({ towerNoStr: '1,8-12', spotWeather: '雨', faultFound: '1' })
    await again.shoot(1)
    await again.photos.drop(again.photos.photos[1])
    await again.next('2')
    expect(await patrolPhotos('o')).toMatchObject([
      { order_num: 0, file_name: '巡视图片一', file_path: 'file:///data/shot-1.jpg' },
      { order_num: 1, file_name: '巡视图片二', file_path: 'file:///data/shot-3.jpg' },
      { order_num: 2, file_name: '巡视图片三', file_path: 'file:///data/shot-4.jpg' },
    ])
    expect(client.files.size).toBe(3)
    expect(client.requests).toEqual([])
    expect(await ordersToPatrol()).toEqual([])
    expect(await ordersToUpload()).toMatchObject([{ profile: '断股', start_time: minute, sign_time: minute }])

    // he remembers one more tower
    const records = await opened(offineFaultPatrolRecordCtrl)
    await tapButton(records.actions(records.rows[0]), '修改')
    const params = shownScreen()!.params as unknown as FaultParams
    const looked = await openForm(params)
    await looked.leave()
    expect([await ordersToUpload(), hasDraft(searchDraft('o', true))]).toMatchObject([{ length: 1 }, false])
    const begun = await openForm(params)
    await begun.choose(['2'])
    await begun.leave()
    records.ticks!.tapAll()
    void records.tickActions()[0].tap()
    await settled(tapQuestion('确定'))
    expect(await tapQuestion('确定')).toMatch('有修改还未提交')
    const changed = await openForm(params)
    await changed.next('1')
    expect(await ordersToUpload()).toEqual([])
    await (await openForm(params)).next('2')
    const [submitted] = await ordersToUpload()
    expect([submitted.profile, await storedSections('o')]).toMatchObject(['断股', { length: 7 }])
    expect(await patrolPhotos('o')).toHaveLength(3)

    // the order has been given to somebody else as well
    signIn('zhaolei')
    await download()
    const other = await openLocal()
    expect(other.names()).toEqual([])
    expect(other.draft.form.towerNoStr).toBe('')
    expect(await ordersToUpload()).toEqual([])
  })

  test('a save that the database refuses loses nothing', async () => {
    const first = await openLocal()
    await first.shoot(1)
    vi.spyOn(qavdb, 'transaction').mockRejectedValueOnce(new Error('disk is full'))
    await expect(first.next('1')).rejects.toThrow()
    await first.leave()
    expect((await openLocal()).names()).toEqual(['巡视图片一'])
    expect(client.files.size).toBe(1)
  })

  test('an order is signed for once, and a new download does not undo it', async () => {
    const { ctrl } = openScreen(offineFaultPatrolListCtrl)
    await ctrl.restart()
    await tapButton(ctrl.actions(ctrl.rows[0]), '签到', '确定')
    await download()
    await ctrl.restart()
    expect(labels(ctrl.actions(ctrl.rows[0]))).toEqual(['巡视'])

    // he has searched and submitted with signal: nothing is left to be done here
    await storeFaults([], [])
    expect(await ordersToPatrol()).toEqual([])
  })
})

test('what is still to be done is true with and without signal', async () => {
  const orders = ['fp-1', 'fp-2'].map(id => ({ id, faultId: order(id).faultId, status: '0' }))
  const download = (open = orders) => storeFaults([{ id: 'f-1' }, { id: 'f-2' }], open)
  const finding = { fault_found: '1', spot_weather: '晴', profile: '003塔正常', start_time: '2027-01-05 13:04' }
  const found = { findings: finding, towers: [], newPhotos: [], photoName: () => '' }
  async function submit(id: string) {
    const form = await openForm({ item: order(id) })
    await form.choose(['003'])
    await form.shoot(1)
    Object.assign(form.draft.entered, { spotWeather: '晴', profile: '闪络' })
    await form.next('2')
    await form.leave()
  }
  const here = openScreen(offineFaultPatrolListCtrl).ctrl
  async function rowsHere() {
    await here.restart()
    return here.rows.map(row => [row.id, here.look(row).right])
  }
  await download()
  await savePatrol('fp-1', { ...found, submitted: false })
  const there = await opened(faultPatrolListCtrl)
  expect(there.rows.map(row => there.look(row).right)).toEqual(['离线巡视中', '待签到'])

  // submitted with signal: only what he has found here is left, and he can delete it
  await submit('fp-2')
  expect(await rowsHere()).toEqual([['fp-1', '已保存']])
  await submit('fp-1')
  expect(await rowsHere()).toEqual([['fp-1', closedOnServer]])
  await download([])
  expect(await rowsHere()).toEqual([['fp-1', closedOnServer]])
  await download()
  expect(await rowsHere()).toContainEqual(['fp-1', '已保存'])
  await download([])
  await here.restart()
  await tapButton(here.actions(here.rows[0]), '删除', '确定')
  expect(await rowsHere()).toEqual([])
})

test.each([
  ['leaves nothing behind', '', 0],
  ['keeps what was entered since', '，已拍照', 1],
])('a search that was submitted unanswered %s when its form comes back', async (_, since, left) => {
  const { draft, shoot, choose, next, leave } = await openForm()
  await choose(['003'])
  await shoot(1)
  Object.assign(draft.entered, { spotWeather: '晴', profile: '003塔闪络\n' })
  loseAnswers(save)
  await next('2').catch(() => {})
  await settled()
  // some servers trim a text, and add the seconds to a time
  order().profile = '003塔闪络'
  order().startTimeStr += ':00'
  if (since) draft.entered.profile += since
  await leave()
  expect(recordsBegun()).toBe(1)
  await openForm()
  expect(recordsBegun()).toBe(left)
})
