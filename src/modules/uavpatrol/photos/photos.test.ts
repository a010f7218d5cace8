import { describe, expect, test } from 'vitest'
import { context } from '@/core/context'
import { uavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { saveSetting } from '@/core/locals'
import { ask, back, gotoNamed, stack } from '@/core/screens'
import { assignParts } from '@/domain/flight/assignParts'
import { deletable } from '@/domain/flight/removal'
import { formsBegun } from '@/domain/local/waiting'
import { flightDangerFiles, flightDangers, flightPhotos, myFlights } from '@/domain/local/flights'
import { fill } from '@/kit/form/fields'
import { tapChoice } from '../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  client,
  opened,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import type { Flown } from '../../../../test/flightRows'
import { putFlights } from '../../../../test/flights'
import { tapUnsent } from '../../../../test/forms'
import { uavRecordCtrl } from '../records/uavRecord'
import { flightReocedDetailCtrl, type PartPhotos, patrolFinishDetailCtrl, uavDetailCtrl } from './partPhotos'
import { uavReportCtrl } from './uavReport'

async function flown(flight: Partial<Flown> = {}) {
  signIn('chenfei')
  await putFlights({ id: 'a', ...flight })
  return (await myFlights())[0]
}
/** The ids of the photos, part by part. */
const shown = ({ parts }: PartPhotos) => parts.value.map(part => part.images.map(photo => photo.id))
const said = () => feedback.overlays.at(-1)?.text
async function tapped(work: unknown, button: string) {
  await settled()
  await tapSheet(button)
  await work
}

describe('photos by part', () => {
  test("stand by time for a plan's record, and by number where defects are entered", async () => {
    const uavRecordItem = await flown({ parts: ['10', '2', '10', '1'] })
    const listed = (opType: string) => opened(() => flightReocedDetailCtrl({ uavRecordItem: { id: 'a', opType } }))
    expect(shown(await listed('2'))).toEqual([['a-0', 'a-2'], ['a-1'], ['a-3']])
    expect(await listed('3')).toMatchObject({ parts: { value: [] }, empty: '照片还在飞手的手机上，上传后可查看' })
    expect((await listed('2')).parts.value[0].images[1].thumbnail).toBe('file:///data/a-2-small.jpg')

    const screen = await opened(() => uavDetailCtrl({ uavRecordItem, onRoute: false }))
    void screen.report.dangerReport()
    expect(shown(screen)).toEqual([['a-3'], ['a-1'], ['a-0', 'a-2']])
    expect(said()).toBe('请选择缺陷图片...')
    for (const id of ['a-2', 'a-1']) screen.report.ticked.add(id)
    void screen.report.dangerReport()
    expect(shownScreen()).toMatchObject({ name: 'uavReport', params: { item: 'a-1,a-2', flightType: '1' } })
    // without a defect he has only come back for another photo
    back()
    await settled()
    expect([...screen.report.ticked]).toEqual(['a-2', 'a-1'])
    void screen.report.dangerReport()
    ;(shownScreen()!.params.answer as (isWritten: true) => void)(true)
    await settled()
    expect([...screen.report.ticked]).toEqual([])
  })
  test("on a route the circuit is chosen first, and the other's photos are not reported", async () => {
    const uavRecordItem = await flown({ tower: 5, ttshFlag: '1', parts: ['1', '2', '4'] })
    const screen = await opened(() => uavDetailCtrl({ uavRecordItem, onRoute: true }))
    for (const id of ['a-0', 'a-1']) screen.report.ticked.add(id)
    const asking = screen.report.dangerReport()
    await settled()
    const [, other, last] = sheet()!
    await tapped(asking, other)
    expect(toasts()).toEqual(['请先选择杆塔'])
    expect(last).toBe('全部')
    expect(shown(screen)).toEqual([['a-0'], ['a-2']])
    void screen.report.dangerReport()
    expect(shownScreen()).toMatchObject({ name: 'uavAutoFlightDanger', params: { item: 'a-0', towerName: other } })
    await tapped(screen.circuit!.selectTower(), '全部')
    expect(shown(screen)).toHaveLength(3)
  })
  test.each([
    [false, 'http://s/1.jpg'],
    [true, '/1.jpg'],
  ])("of the server's record, province %s", async (province, address) => {
    signIn('gaolin')
    context.provincial = '1'
    const t = ['A', 'B', 'A'].map((typeId, id) => ({
      id,
      typeId,
      currentUrl: 'http://s',
      filepath: `/${id}.jpg`,
      towerName: 'T',
    }))
    answer(`GET ${province ? '/plantask/app' : ''}/patrolRecord/getPatrolDetail`, () => ({ t }))
    const patrolDetailItem = { opid: 'x', opobjname: 'listed', intime: '2024-05-11 09:00:00' }
    const screen = await opened(() => patrolFinishDetailCtrl({ patrolDetailItem, province }))
    expect(shown(screen)).toEqual([[0, 2], [1]])
    expect(screen.parts.value[1].images[0].thumbnail).toEqual(address)
    expect(screen.head).toMatchObject({ opobjname: 'T', intime: patrolDetailItem.intime })
  })
})

describe('a defect from photos', () => {
  async function form(depth: string) {
    await flown()
    saveSetting('danger_tier', depth as never)
    return opened(() => uavReportCtrl({ towerId: 'l-qd-001', towerName: 'T', item: 'a-2,gone,a-0', flightType: '1' }))
  }
  test.each([
    ['1', '请选择详细分类...'],
    ['2', '请选择部件...'],
  ])('at depth %s first lacks %s', async (depth, text) => {
    await (await form(depth)).next()
    expect(said()).toEqual(text)
    expect(await flightDangers.count()).toBe(0)
  })
  test('marks the levels that it demands', async () => {
    const marked = (await form('3')).chain.rows().filter(row => row.required)
    expect(marked.map(row => row.label)).toEqual(['部件', '部位'])
  })
  test('is written with its photos, or not at all', async () => {
    const screen = await form('1')
    await settled(fill(screen.fields[0], screen.form))
    await tapChoice(sheet()![0])
    Object.assign(screen.form, { dangerScale: '2', recordRemarks: '破损' })
    await uavdb.run('ALTER TABLE olvu_flight_dangerFile RENAME TO aside')
    await expect(screen.next()).rejects.toThrow()
    expect(await flightDangers.count()).toBe(0)

    await uavdb.run('ALTER TABLE aside RENAME TO olvu_flight_dangerFile')
    expect(toasts()).toEqual([])
    await screen.next()
    expect(toasts()).toEqual(['缺陷已保存，随巡视记录上传'])
    const [danger] = await flightDangers.all()
    expect(danger).toMatchObject({ dangerRecordType: '2', recordTower: 'l-qd-001', sblxstr: '', flightType: '1' })
    expect(danger).not.toHaveProperty('sblx')
    const copies = await flightDangerFiles.all({ opid: danger.id })
    expect(copies.map(copy => [copy.opfileId, copy.partname])).toEqual([
      ['a-2', '绝缘子串'],
      ['a-0', '塔全貌'],
    ])
  })
})

describe('giving photos their parts', () => {
  const library = 'GET /patrolRecord/findPartLibrary'
  async function assign(flight: Partial<Flown>, edition: { province?: boolean; offline?: boolean } = {}) {
    const record = await flown(flight)
    await uavdb.transaction([flightPhotos.update({ id: 'a-1' }, { save_flag: '1' })])
    return opened(() => assignParts(record, { province: false, offline: false, ...edition }))
  }
  test.each([
    [{}, false, '', '请先选中图片!'],
    [{}, false, 'a-1', '当前选中图片已上传，不能进行操作!'],
    [{ upload_flag: '1' }, false, 'a-1', '记录已上传不能进行操作!'],
    [{ upload_flag: '1' }, true, 'a-1', undefined],
    [{}, false, 'a-0', undefined],
  ])('%o, offline %s, photo "%s": %s', async (flight, offline, id, refusal) => {
    const screen = await assign(flight, { offline })
    screen.state.selected = id
    await screen.getPartMessage({ id: '9', partName: '塔头' })
    const given = await flightPhotos.all({ partcode: '9', partname: '塔头' })
    expect(toasts()[0]).toEqual(refusal)
    expect(given.map(photo => photo.id)).toEqual(refusal ? [] : [id])
  })
  test('further pages go on with what was searched, not with what has been typed since', async () => {
    const screen = await assign({})
    screen.state.search = '挂点'
    await screen.loadDataNew()
    screen.state.search = '塔'
    await screen.loadMore()
    expect(asked(library)).toEqual({ pageIndex: '2', partName: '挂点', towerId: 'l-qd-001' })
    expect(screen.library.rows).toHaveLength(4)
  })
  test('a deleted photo leaves its files, and is not reported', async () => {
    const screen = await assign({})
    screen.state.selected = 'a-0'
    void screen.deleteImages()
    await tapQuestion('是')
    await screen.dangerReport()
    expect(screen.photos.value).toHaveLength(2)
    expect(client.files.size).toBe(6)
    expect(said()).toBe('请选择缺陷图片...')
  })
  test('a province shows and reports from the card', async () => {
    client.script['888888'] = '/card'
    const screen = await assign({ onDrone: 1 }, { province: true })
    screen.state.selected = 'a-2'
    expect(screen.photos.value[2].thumbnail).toBe('file:///card/a-2.JPG')
    await tapped(screen.dangerReport(), '隐患')
    const params = { item: { id: 'l-qd-001', towerNo: '001', sdCardPath: '/card' }, imgItem: 'a-2,', flightType: '1' }
    expect(shownScreen()).toMatchObject({ name: 'provinceDangerReport', params })
  })
  test('without a network the library waits for a retry, and nothing is reported', async () => {
    client.network = 'none'
    const screen = await assign({}, { offline: true })
    screen.state.selected = 'a-0'
    await screen.dangerReport()
    expect(screen.library.failed).toBe(true)
    expect(askedAll(library)).toEqual([])
    expect(toasts()).toEqual(['请检查一下网络是否连接!'])
    client.network = 'wifi'
    await screen.retry()
    expect(screen.library.rows).toHaveLength(8)
  })
})

test.each(['uavReport', 'uavAutoFlightDanger'] as const)(
  'a flight stays on the phone while a defect of its photos is only begun: %s',
  async state => {
    signIn('chenfei')
    await putFlights({ id: 'begun', parts: ['1', '2'] }, { id: 'done', parts: ['1'] })
    const params = { towerId: 'l-qd-001', towerName: 'T', item: 'begun-0,begun-1', flightType: '1' }
    void ask(state, params)
    const { form } = await opened(() => uavReportCtrl(params), stack.at(-1)!.life)
    const left = async () => (await deletable(await myFlights())).map(({ id }) => id).sort()
    expect(await left()).toEqual(['begun', 'done'])
    form.recordRemarks = '绝缘子自爆'
    await settled()
    expect(await left()).toEqual(['done'])
    gotoNamed('index')
    await tapUnsent(formsBegun(), '继续填写')
    expect(shownScreen()).toMatchObject({ name: state, params })

    const [flight] = (await myFlights()).filter(({ id }) => id === 'begun')
    const photos = await opened(() => uavDetailCtrl({ uavRecordItem: flight, onRoute: false }))
    expect(photos.parts.value.flatMap(part => part.images.map(photo => photo.begun))).toEqual([true, true])
    const { list } = await opened(uavRecordCtrl)
    await settled(
      list
        .actions(flight)
        .find(({ label }) => label === '删除')!
        .tap(),
    )
    expect(question()?.emphasis).toBe('有未提交的上报，删除后将无法继续填写！')
    expect(formsBegun()).toHaveLength(1)
    await tapQuestion(question()!.ok)
    expect(formsBegun()).toEqual([])
  },
)
