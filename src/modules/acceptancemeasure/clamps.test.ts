import { beforeEach, expect, test, vi } from 'vitest'
import { hoursAgo, measured } from '../../../demo/acceptance/measurements'
import { answer, asked, client, opened, settled, sheet, shownScreen, signIn, silence } from '../../../test/client'
import { openMeasure } from '../../../test/measuring'
import { gotoNamed } from '@/core/screens'
import { allSizes, type Clamp, type Fitting } from '@/domain/measure/clamps'
import { conductorClamp, conductorSleeve, groundClamp, groundSleeve } from '@/domain/measure/kinds/clamps'
import type { FormParams } from '@/domain/measure/measurementKinds'
import { measureForm } from './measureForm'
import { measureList } from './measureList'

const save = 'POST /olvuTubeLine/save'
const line = '110kV东山线'
const tower = { id: 'l-ds-006', lineId: 'l-ds', lineName: line }
const kinds = { '1': conductorClamp, '2': conductorSleeve, '3': groundClamp, '4': groundSleeve }
const storedAs = (status: Fitting) =>
  measured(client.world, '4').findLast(one => one.record.status === status)!.record as Clamp
const open = (status: Fitting, params: FormParams<Clamp>) => openMeasure(() => measureForm(kinds[status], params))
beforeEach(() => {
  signIn('yangfan')
  gotoNamed('addTubeLine')
})

const common = 'id status lineId towerId installPhase testingPersonnel inspectionDate remarks'
const judged = `${common} oppositeCrimping isQualified dangerId`
test.each<[Fitting, string, string[], string, string]>([
  ['1', '34.6', ['A相', 'B相', 'C相', '左地线', '右地线'], `${judged} seat ${allSizes.join(' ')}`, ''],
  [
    '2',
    '34.6',
    ['A相', 'B相', 'C相', '左地线', '右地线'],
    `${judged} installLine spacerDistance ${allSizes.join(' ')}`,
    '左线',
  ],
  ['3', '15.7', ['左地线', '右地线'], `${judged} installLine weldingSize`, '大号侧'],
])('fitting %s begins on the span of its tower with an S of %s', async (status, most, phases, members, position) => {
  const form = await open(status, { type: '5', tower })
  expect(form.shows('towerId', 'oppositeCrimping')).toEqual(['006 - 007', most])
  expect(await form.tap()).toBe('请选择安装相别！')
  await form.choose('installPhase')
  expect(sheet()).toEqual(phases)
  await form.choose('installPhase', '左地线')
  expect(await form.tap()).toBe(status === '3' ? '请选择安装位置！' : '请输入压接尺寸！')
  if (position) await form.choose('installLine', position)
  form.type({ weldingSize: `${most}1` })
  expect(await form.save()).toBe('测量记录为不合格，是否生成缺陷记录？')
  expect(Object.keys(asked(save)!).sort()).toEqual(members.split(' ').sort())
  expect(storedAs(status)).toMatchObject({ towerId: 'span-l-ds-006', isQualified: '2', testingPersonnel: 'u-yangfan' })
})

test("a line's voltage lays out the sizes; another line keeps S, and what it does not show is not sent", async () => {
  const lines = [
    { lineId: 'l-ds', lineName: '甲线', voltageGrade: '37' },
    { lineId: 'l-x', lineName: '乙线', voltageGrade: '110kV' },
  ]
  answer('GET /olvuTimeSpan/chooseLine', () => ({ t: lines }))
  client.world.dictionaries.VOLTAGE_GRADE.push({ value: '37', label: '交流500kV' })
  const form = await open('1', { type: '0' })
  await form.choose('lineId', '甲线')
  await form.choose('towerId', '001 - 002')
  await form.choose('installPhase', 'A相')
  await form.choose('lineId', '乙线')
  form.type({ weldingSize: '99' })
  expect(form.shows('oppositeCrimping')).toEqual(['34.6'])
  expect(await form.tap()).toBe('请选择档号！')
  await form.choose('lineId', '甲线')
  await form.choose('towerId', '001 - 002')
  form.type({ weldingLeftu: '34', weldingRigtu: '34', weldingLeftd: '34.6', weldingRigtd: '34' })
  expect(await form.save()).toBe('测量记录为合格，确定提交吗？')
  expect(asked(save)).toMatchObject({ weldingSize: '', weldingLeftd: '34.6', weldingUp: '' })

  const recheck = await open('1', { item: { ...storedAs('1'), dangerId: 'd-1' }, type: '4' })
  expect(recheck.verdict()).toBeUndefined()
  expect(await recheck.tap()).toBe('请输入压接尺寸 (左上)！')
})

test("while a line's grade is not to be had, one size does not pass for its bundle", async () => {
  answer('GET /olvuTimeSpan/chooseLine', silence)
  const form = await open('1', { type: '5', tower })
  await form.choose('installPhase', 'A相')
  expect(form.field('weldingSize')).toBeUndefined()
  answer('GET /olvuTimeSpan/chooseLine', () => ({ t: [{ lineId: 'l-ds', voltageGrade: '510kV' }] }))
  expect(await form.tap()).toBe('请输入压接尺寸 (左上)！')
})

test('a tower at which no span begins leaves the span to be chosen', async () => {
  const form = await open('3', { type: '5', tower: { ...tower, id: 'l-ds-020' } })
  expect(await form.tap()).toBe('请选择档号！')
})

test.each<[Fitting, number, string]>([
  ['3', 24.98, '测量记录为合格，确定提交吗？'],
  ['3', 25, '测量记录超过24时，不允许修改！'],
  ['4', 25, '测量记录超过24时，不允许修改！'],
  ['2', 25, '测量记录为合格，确定提交吗？'],
])('the edit of fitting %s after %s hours meets "%s"', async (status, hours, text) => {
  const form = await open(status, { item: { ...storedAs(status), inspectionDate: hoursAgo(hours) }, type: '2' })
  expect(await form.tap()).toBe(text)
})

test("a ground wire's sleeve has no verdict, and its re-check is an edit", async () => {
  const item = storedAs('4')
  const form = await open('4', { item: { ...item, dangerId: 'd-1' }, type: '4' })
  form.type({ spacerDistance: '' })
  expect(form.ctrl.title).toBe('地线接续管测量记录')
  expect(await form.tap()).toBe('请输距大号侧间隔棒距离！')
  form.type({ spacerDistance: '123456789.129.5' })
  expect(await form.save()).toBe('确定提交吗?')
  expect(Object.keys(asked(save)!).sort()).toEqual(`${common} spacerDistance`.split(' ').sort())
  expect(asked(save)).toMatchObject({ id: item.id, spacerDistance: '12345678.12' })
  expect(shownScreen()?.name).toBe('tubeLinedj')

  const ctrl = await opened(() => measureList(groundSleeve))
  expect(ctrl.rows.map(row => ctrl.look(row).title)).toEqual([`${line} 005 - 006`])
})

test('a clamp that is submitted the next day keeps its time, though its sizes are laid out anew', async () => {
  vi.setSystemTime(new Date(2026, 4, 6, 17))
  const begun = await open('1', { type: '0' })
  await begun.choose('lineId', line)
  await begun.choose('towerId', '001 - 002')
  await begun.choose('installPhase', 'A相')
  begun.type({ weldingSize: '34' })
  await settled()
  begun.leave()
  vi.setSystemTime(new Date(2026, 4, 7, 8))
  await (await open('1', { type: '0' })).save()
  expect(asked(save)?.inspectionDate).toBe('2026-05-06 17:00:00')
})
