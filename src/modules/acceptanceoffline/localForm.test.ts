import { beforeEach, expect, test, vi } from 'vitest'
import { hoursAgo, measured, measurements } from '../../../demo/acceptance/measurements'
import { Reply } from '../../../demo/answers'
import {
  answer,
  askedAll,
  client,
  failure,
  loseAnswers,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../test/client'
import { choices, tapChoice } from '../../../test/choices'
import { tapButton } from '../../../test/lists'
import { downloadNewLine, openList, openMeasure } from '../../../test/measuring'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { resumes } from '@/core/screens'
import { spans } from '@/domain/local/spans'
import { towers } from '@/domain/local/towers'
import { itemsOf, shownText } from '@/kit/form/fields'
import { measurementsWaiting } from '@/domain/measure/definitions'
import { earthing } from '@/domain/measure/kinds/earthing'
import { slant } from '@/domain/measure/kinds/slant'
import { spanReals, subSpans } from '@/domain/measure/kinds/subSpans'
import { localDetail } from './localDetail'
import { localForm } from './localForm'
import { localList } from './localList'

const upload = 'POST /olvuTowerSlant/uploadTowerSlantRecord'
const line = '110kV东山线'
beforeEach(async () => {
  signIn('yangfan')
  await downloadNewLine()
})

async function slantAt(towerNo: string, forntOffset: string) {
  const form = await openMeasure(() => localForm(slant))
  await form.choose('lineId', line)
  await form.choose('towerId', towerNo)
  await form.choose('lrDirection', '左')
  await form.choose('sizeDirection', '小')
  form.type({ forntOffset, lateralOffset: '0' })
  await form.choose('isPour', '否')
  return form
}
/** The newer of the two has failed. */
async function twoSlants() {
  await (await slantAt('011', '60')).save()
  await (await slantAt('012', '160')).save()
  return openList(() => localList(slant))
}
const uploaded = () => measured(client.world, '2').filter(one => one.record.towerNo > '010')

test('a slant is judged and kept on the phone, for its user alone', async () => {
  const empty = await openMeasure(() => localForm(slant))
  expect(await empty.tap()).toBe('请选择杆塔！')
  const form = await slantAt('012', '160')
  await form.choose('lineId', line)
  expect(form.shows('towerTypeStr', 'pylonHeight', 'totalOffset', 'offsetRate')).toEqual([
    '直线',
    '38',
    '160.00',
    '4.2',
  ])
  expect(await form.save()).toBe('测量结果为不合格确定提交吗?')
  expect(toasts()).toEqual(expect.arrayContaining(['保存成功！']))
  expect(shownScreen()?.name).toBe('offline_towerSlantList')

  const list = await openList(() => localList(slant))
  expect(list.look(list.rows[0])).toMatchObject({ title: `${line} 012`, tone: 'bad' })
  const detail = await openMeasure(() => localDetail(slant, list.rows[0]))
  expect(detail.shows('pylonHeight', 'lrDirection', 'sizeDirection')).toEqual(['38', '左', '小'])
  const isPour = detail.field('isPour')
  expect(shownText(isPour, detail.ctrl.record, await itemsOf(isPour))).toBe('否')
  expect((await measurementsWaiting()).offline_towerSlantList).toBe(1)
  signIn('wangfang')
  expect((await openList(() => localList(slant))).rows).toEqual([])
  expect((await measurementsWaiting()).offline_towerSlantList).toBe(0)
})

test('a straight tower without a height is not saved without a verdict: the height is asked for', async () => {
  await qavdb.transaction([towers.update({ id: 'l-ds-012' }, { pylon_height: '' })])
  const form = await slantAt('012', '160')
  expect(form.verdict()).toBeUndefined()
  expect(await form.tap()).toBe('请输入杆塔全高！')
  form.type({ pylonHeight: '60' })
  expect(form.verdict()).toBe('合格')
})

test('a measurement that is finished days later keeps its time, one that was hardly begun or is read anew does not', async () => {
  vi.setSystemTime(new Date(2026, 4, 6, 9))
  const begun = await openMeasure(() => localForm(slant))
  begun.type({ remarks: '下雨，改天测' })
  await settled()
  begun.leave()
  vi.setSystemTime(new Date(2026, 4, 8, 9))
  ;(await slantAt('012', '60')).leave()
  vi.setSystemTime(new Date(2026, 4, 9, 9))
  const { ctrl, save } = await openMeasure(() => localForm(slant))
  expect(ctrl.record).toMatchObject({ remarks: '下雨，改天测', inspectionDate: '2026-05-08 09:00:00' })
  await save()
  const filed = async () => (await openList(() => localList(slant))).rows.map(row => row.createDate)
  expect(await filed()).toEqual(['2026-05-08 09:00:00'])
  ;(await slantAt('012', '60')).leave()
  vi.setSystemTime(new Date(2026, 4, 10, 9))
  const other = await openMeasure(() => localForm(slant))
  other.type({ forntOffset: '61' })
  await other.save()
  expect(await filed()).toEqual(['2026-05-10 09:00:00', '2026-05-08 09:00:00'])

  ;(await slantAt('012', '60')).leave()
  vi.setSystemTime(new Date(2026, 4, 11, 9))
  const elsewhere = await openMeasure(() => localForm(slant))
  await elsewhere.choose('towerId', '013')
  elsewhere.type({ forntOffset: '61' })
  await elsewhere.save()
  expect((await filed())[0]).toBe('2026-05-11 09:00:00')
})

test('a measurement that was left open overnight keeps its time too', async () => {
  vi.setSystemTime(new Date(2026, 4, 6, 17))
  const form = await slantAt('012', '60')
  await settled()
  vi.setSystemTime(new Date(2026, 4, 7, 8))
  resumes.tell()
  await form.save()
  const { rows } = await openList(() => localList(slant))
  expect(rows.map(row => row.createDate)).toEqual(['2026-05-06 17:00:00'])
})

test('also when its tower is put right since, and that stays open for another night', async () => {
  vi.setSystemTime(new Date(2026, 4, 6, 17))
  const form = await slantAt('012', '60')
  await settled()
  vi.setSystemTime(new Date(2026, 4, 7, 8))
  resumes.tell()
  await form.choose('towerId', '013')
  await settled()
  vi.setSystemTime(new Date(2026, 4, 8, 8))
  resumes.tell()
  await form.save()
  const { rows } = await openList(() => localList(slant))
  expect(rows.map(row => row.createDate)).toEqual(['2026-05-06 17:00:00'])
})

test('the form shows the time of its latest reading, and its row has that of the save', async () => {
  vi.setSystemTime(new Date(2026, 4, 6, 11, 18))
  const form = await slantAt('012', '60')
  vi.setSystemTime(new Date(2026, 4, 6, 12, 34))
  form.type({ forntOffset: '61' })
  await settled()
  expect(form.ctrl.record.inspectionDate).toBe('2026-05-06 12:34:00')
  vi.setSystemTime(new Date(2026, 4, 6, 12, 50))
  await form.save()
  expect((await openList(() => localList(slant))).rows[0].createDate).toBe('2026-05-06 12:50:00')
})

test('an earthing that was begun on Monday goes up with the time at which it was measured at another tower', async () => {
  vi.setSystemTime(new Date(2026, 4, 4, 9))
  const begun = await openMeasure(() => localForm(earthing))
  await begun.choose('lineId', line)
  await begun.choose('towerId', '004')
  begun.type({ gaugeda: '7', gaugedb: '7', gaugedc: '7', gaugedd: '7' })
  await settled()
  begun.leave()
  vi.setSystemTime(new Date(2026, 4, 7, 9))
  const form = await openMeasure(() => localForm(earthing))
  await form.choose('towerId', '012')
  form.type({ gaugeda: '8' })
  await form.save()
  const [row] = await qavdb.all('SELECT * FROM olvu_detection_clresistance')
  expect([row.tower_no, row.examine_time]).toEqual(['012', '2026-05-07 09:00:00'])
})

test('a draft of April is judged in July by the design of July', async () => {
  const form = await openMeasure(() => localForm(earthing))
  await form.choose('lineId', line)
  await form.choose('towerId', '004')
  form.type({ gaugeda: '7', gaugedb: '7', gaugedc: '7', gaugedd: '7' })
  expect(form.verdict()).toBe('合格')
  await settled()
  form.leave()
  await qavdb.transaction([towers.update({ id: 'l-ds-004' }, { jd_dz: '5' })])
  const again = await openMeasure(() => localForm(earthing))
  expect(again.shows('towerId', 'design', 'gaugeda')).toEqual(['004', '5', '7'])
  expect(again.verdict()).toBe('不合格')
})

test('the upload wants a network and ticks, warns of defects, and takes just the ticked rows off the phone', async () => {
  const list = await twoSlants()
  context.internetStatus = false
  expect(await list.upload()).toBe('网络连接已经断开,无法上传!')
  context.internetStatus = undefined
  expect(await list.upload()).toBe('请选择需要上传的记录？')

  const [failed, passed] = list.rows
  list.ticks!.tap(passed)
  expect(await list.upload()).toBe('确定进行上传吗？')
  expect(askedAll(upload)[0].json.towerSlantList).toEqual([
    {
      id: passed.id,
      line_name: line,
      tower_no: '011',
      lineId: 'l-ds',
      towerId: 'l-ds-011',
      user_id: 'u-yangfan',
      forntOffsetStr: '60',
      lateralOffsetStr: '0',
      totalOffsetStr: '60.00',
      offsetRateStr: '1.1',
      lrDirection: '1',
      sizeDirection: '2',
      isPour: '2',
      result: '1',
      remarks: '',
      createDateStr: passed.createDate,
      dangerColor: '#FFCC00',
    },
  ])
  expect(list.rows).toEqual([failed])
  expect(list.ticks!.chosen).toEqual([])
  expect(toasts().at(-1)).toBe('上传成功')

  list.ticks!.tapAll()
  expect(await list.upload()).toBe('包含不合格数据，上传后将会自动生成对应的缺陷记录，确定进行上传吗？')
  expect(askedAll(upload)[1].json.towerSlantList).toMatchObject([{ dangerColor: '#FF0000', selected: true }])
  expect(list.rows).toEqual([])
  expect(uploaded().map(one => one.failed)).toEqual([false, true])
})

test.each([
  [() => ({ res: 0 }), '上传失败，请联系管理员处理！'],
  [failure, '网络异常，请稍后尝试重新上传'],
  [silence, '网络异常，请稍后尝试重新上传'],
  [() => new Reply(401), expect.stringContaining('密码')],
])('an upload that is not accepted leaves rows and ticks (%#)', async (reply, text) => {
  const list = await twoSlants()
  answer(upload, reply)
  list.ticks!.tapAll()
  await list.upload()
  expect(question()?.text).toEqual(text)
  expect(list.rows.length).toBe(2)
  expect(list.ticks!.all).toBe(true)
})

test('what arrived without an answer is not sent again, whatever is ticked the next time', async () => {
  const list = await twoSlants()
  loseAnswers(upload)
  list.ticks!.tap(list.rows[1])
  await list.upload()
  await tapQuestion('确定')
  answer(upload)
  list.ticks!.tapAll()
  await list.upload()
  expect(uploaded().map(one => one.record.towerNo)).toEqual(['011', '012'])
  expect(list.rows).toEqual([])
})

test('what arrived without an answer is found behind a page of later measurements', async () => {
  const list = await twoSlants()
  loseAnswers(upload)
  list.ticks!.tapAll()
  await list.upload()
  await tapQuestion('确定')
  const [sent] = uploaded()
  const later = (at: number) => ({ ...sent.record, id: `later-${at}`, inspectionDate: hoursAgo(-1) })
  measurements(client.world).push(...Array.from({ length: 201 }, (_, at) => ({ ...sent, record: later(at) })))
  await list.upload()
  expect(askedAll(upload)).toHaveLength(1)
  expect(list.rows).toEqual([])
})

test('deleting one row leaves nothing ticked', async () => {
  const list = await twoSlants()
  list.ticks!.tapAll()
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(list.rows.map(row => row.towerNo)).toEqual(['011'])
  expect(list.ticks!.chosen).toEqual([])
  expect(toasts().at(-1)).toBe('删除成功')
})

test('who deletes a row whose upload got no answer is told that it may be on the server', async () => {
  const list = await twoSlants()
  loseAnswers(upload)
  list.ticks!.tap(list.rows[1])
  await list.upload()
  await tapQuestion('确定')
  await tapButton(list.actions(list.rows[1]), '删除', '确定')
  expect(await tapQuestion('取消')).toContain('服务器可能已有这条记录')
  expect(list.rows.map(row => row.towerNo)).toEqual(['012', '011'])
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(list.rows.map(row => row.towerNo)).toEqual(['011'])
})

test.each([
  ['earthing', () => localForm(earthing)],
  ['slant', () => localForm(slant)],
])('the tower at which the user stands is the first of those near him, also a colleague’s: %s', async (...row) => {
  const [, controller] = row
  const put = (id: string, longitude_gps: string, latitude_gps: string) =>
    towers.update({ id: `l-ds-${id}` }, { longitude_gps, latitude_gps })
  await qavdb.transaction([
    // the user stands at 36.59998
    put('001', '117.0523', '36.60004'),
    put('002', '117.0523', '36.5966'),
    put('003', '117.2', '36.7'),
    towers.update({ id: 'l-ds-001' }, { user_id: 'u-wangfang' }),
  ])
  client.fix = { ...client.fix, longitude: 117.0523, latitude: 36.59998 }
  const form = await openMeasure<object>(controller as never)
  await settled(form.ctrl.chooseNearTower!())
  expect(choices()?.slice(0, 2)).toEqual(['001', '002'])
  expect(choices()).not.toContain('003')
  await tapChoice('001')
  const place = [line, '001', '直线']
  expect(form.shows('lineId', 'towerId', 'towerTypeStr')).toEqual(place)
  form.leave()
  const again = await openMeasure<object>(controller as never)
  expect(again.shows('lineId', 'towerId', 'towerTypeStr')).toEqual(place)
})

test("earthing takes the tower's design, and goes up under the server's names", async () => {
  const form = await openMeasure(() => localForm(earthing))
  await form.choose('lineId', line)
  await form.choose('towerId', '004')
  expect(form.shows('towerTypeStr', 'design', 'jjxs')).toEqual(['耐张', '15', '1.4'])
  form.type({ gaugeda: '7.1', gaugedb: '11', gaugedc: '7' })
  expect(await form.tap()).toBe('请填写接地电阻值D！')
  form.type({ gaugedd: '7' })
  expect(await form.save()).toBe('测量记录为不合格，确定提交吗？')
  expect((await qavdb.all('SELECT * FROM olvu_detection_clresistance'))[0]).toMatchObject({
    voltage_grade: '110',
    office_id: 'o-2',
    user_id: 'u-yangfan',
  })

  const list = await openList(() => localList(earthing))
  list.ticks!.tap(list.rows[0])
  await list.upload()
  expect(askedAll('POST /olvuLineResistance/uploadResisRecord')[0].json.olvuDetectionClresistanceList).toMatchObject([
    {
      supperLineName: line,
      isSameTowerName: `${line}004号杆塔`,
      deptId: 'o-2',
      towerType: '2',
      gaugeda2: '9.940',
      gaugedb2: '15.400',
      gaugeflag: '1',
      gaugeflagStr: '不合格',
      dangerColor: '#FF0000',
    },
  ])
  expect(list.rows).toEqual([])
})

test('the rows of a span are one measurement, apart from that of another span in the same second', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const [span, real2] of [
    ['001 -- 002', '112'],
    ['002 -- 003', '130.2'],
  ]) {
    const form = await openMeasure(() => localForm(subSpans))
    await form.choose('lineId', line)
    await form.choose('towerId', span)
    const [real0, real1, , real3] = form.ctrl.record.subSpans!.map(row => row.sDistance!)
    form.type({ real0, real1, real2, real3 })
    await form.save()
  }
  await qavdb.transaction([spans.remove({ id: 'span-l-ds-002' })])
  const list = await openList(() => localList(subSpans))
  expect(list.rows.map(row => list.look(row).right)).toEqual(['合格', '不合格'])
  const detail = await openMeasure(() => localDetail(subSpans, list.rows[1]))
  expect(['real1', 'real2'].map(key => detail.field(key).warns!(detail.ctrl.record))).toEqual([false, true])

  const key = 'POST /olvuTimeSpan/uploadCdjRecord'
  loseAnswers(key)
  list.ticks!.tap(list.rows[0])
  await list.upload()
  await tapQuestion('确定')
  await list.upload()
  const sent = askedAll(key).flatMap(one => one.json.recordRealList)
  expect(sent.map(row => row.sName)).toEqual(['1', '2', '3', '4'])
  expect(sent[2]).toEqual({
    id: expect.any(String),
    timeSpanId: 'span-l-ds-002',
    sDistanceRealStr: '130.2',
    sName: '3',
    result: '1',
    createDateStr: list.rows[0].createDate,
    remarks: '',
  })
  expect(await spanReals.count()).toBe(4)
  expect(await spanReals.count({ time_span_id: 'span-l-ds-001' })).toBe(4)
})
