import { beforeEach, describe, expect, test, vi } from 'vitest'
import { measured } from '../../../demo/acceptance/measurements'
import {
  answer,
  asked,
  client,
  question,
  settled,
  sheet,
  signIn,
  silence,
  tapSheet,
  toasts,
} from '../../../test/client'
import { downloadNewLine, openMeasure } from '../../../test/measuring'
import { notices } from '../../../test/standardForms'
import { readDate } from '@/core/dates'
import { goto, gotoNamed, stack } from '@/core/screens'
import { formsBegun } from '@/domain/local/waiting'
import { openDraft } from '@/kit/saving/keptDraft'
import { enterInto } from '@/kit/form/entries'
import { isReadonly } from '@/kit/form/fields'
import { earthing } from '@/domain/measure/kinds/earthing'
import { foundation } from '@/domain/measure/kinds/foundation'
import { slant } from '@/domain/measure/kinds/slant'
import { subSpans } from '@/domain/measure/kinds/subSpans'
import { measureForm } from './measureForm'

// What slant, earthing and sub-spans do beyond the frame.

const line = '110kV东山线'
const at = (towerNo: string) => ({ id: `l-ds-${towerNo}`, towerNo, lineId: 'l-ds', lineName: line })
const last = (guage: string) => measured(client.world, guage).at(-1)!
beforeEach(() => void signIn('yangfan'))

const offsets = { lrDirection: '1', sizeDirection: '1', lateralOffset: '0', isPour: '2' }
const legs = { gaugedb: '4', gaugedc: '4', gaugedd: '4' }
test.each([
  ['slant', 'addTowerSlant', () => measureForm(slant, {}), '2', offsets, 'forntOffset'],
  ['earthing', 'addLineResistance', () => measureForm(earthing, {}), '1', legs, 'gaugeda'],
  ['foundation', 'editBasicInspect', () => measureForm(foundation, {}), 'F', {}, 'centerOffseta'],
] as const)(
  'two towers whose %s was measured without any signal are both on the server in the evening',
  async (_kind, state, ctrl, guage, common, key) => {
    await downloadNewLine()
    const openTop = () => openMeasure<object>(ctrl, stack.at(-1)!.life)
    const measurements = [
      { towerNo: '011', [key]: '5', inspectionDate: '2030-05-06 09:10:00' },
      { towerNo: '012', [key]: '7', inspectionDate: '2030-05-06 10:40:00' },
    ]
    goto('index')
    client.network = 'none'
    for (const { towerNo, inspectionDate, ...reading } of measurements) {
      vi.setSystemTime(new Date(inspectionDate))
      gotoNamed(state)
      const form = await openTop()
      await form.choose('lineId', line)
      await form.choose('towerId', towerNo)
      enterInto(form.ctrl.record, common)
      form.type(reading)
      await form.tap()
      await tapSheet('先做别的')
      form.leave()
    }
    client.network = 'wifi'
    vi.setSystemTime(new Date('2030-05-06 18:00:00'))
    for (const draft of formsBegun()) {
      openDraft(draft)
      const form = await openTop()
      await form.save()
      form.leave()
    }
    const sent = measured(client.world, guage).filter(({ record }) => record.inspectionDate > '2030-05-06')
    expect(sent.map(({ record }) => record)).toMatchObject(measurements)
  },
)

test('a reading that was forgotten is asked for at the tower, also where there is no signal for its design', async () => {
  const form = await openMeasure(() => measureForm(slant, { type: '5', tower: at('003') }))
  answer('POST /olvuTowerSlant/getTowerData', silence)
  await form.choose('towerId', '004')
  for (const [key, text] of Object.entries({ ...offsets, lateralOffset: '' }))
    enterInto(form.ctrl.record, { [key]: text })
  form.type({ forntOffset: '5' })
  expect(await form.tap()).toBe('请输入侧面偏移量！')
  expect(sheet()).toBeUndefined()
})

describe('slant', () => {
  async function leaning() {
    const form = await openMeasure(() => measureForm(slant, { type: '5', tower: at('003') }))
    await form.choose('lrDirection', '右')
    await form.choose('sizeDirection', '大')
    form.type({ forntOffset: '120', lateralOffset: '90' })
    await form.choose('isPour', '否')
    return form
  }

  test('is judged by the tower that is chosen now, and raises a defect', async () => {
    const form = await leaning()
    expect(form.shows('pylonHeight', 'offsetRate')).toEqual(['47', '3.2'])
    expect(form.verdict()).toBe('不合格')
    await form.choose('towerId', '004')
    expect(form.verdict()).toBe('合格')
    await form.choose('lineId', line)
    expect(form.shows('towerId', 'pylonHeight', 'offsetRate')).toEqual(['', '', ''])
    expect(form.verdict()).toBeUndefined()
    await form.choose('towerId', '003')
    await form.save()
    expect(last('2')).toMatchObject({
      defectId: expect.any(String),
      record: { towerNo: '003', totalOffset: '150.00', offsetRate: '3.2', isPour: '2', result: '2' },
    })
  })

  test('a height that was typed for want of one in the ledger can be corrected', async () => {
    answer('POST /olvuTowerSlant/getTowerData', () => ({ t: { bCTower: { towerProp: '1' } } }))
    const item = { ...last('2').record, pylonHeight: '4.5' }
    const form = await openMeasure(() => measureForm(slant, { item, type: '2' }))
    expect(form.shows('pylonHeight')).toEqual(['4.5'])
    expect(isReadonly(form.field('pylonHeight'), form.ctrl.record)).toBe(false)
  })

  test('of a tower that the server knows nothing of, structure and height are asked for', async () => {
    answer('POST /olvuTowerSlant/getTowerData', () => ({ t: {} }))
    const form = await leaning()
    expect(await form.tap()).toBe('请选择杆塔类型！')
    await form.choose('towerType', '耐张')
    expect(form.verdict()).toBe('合格')
    await settled()
    form.leave()
    const again = await openMeasure(() => measureForm(slant, { type: '5', tower: at('003') }))
    expect(again.verdict()).toBe('合格')
    await again.save()
    const { record: item } = last('2')
    const stored = await openMeasure(() => measureForm(slant, { item, type: '2' }))
    expect(stored.ctrl.record.towerType).toBe('2')
    answer('POST /olvuTowerSlant/getTowerData', () => ({ t: { bCTower: { towerProp: '1' } } }))
    const known = await openMeasure(() => measureForm(slant, { item: { ...item, towerTypeStr: '耐张' }, type: '2' }))
    expect(known.ctrl.record).toMatchObject({ towerType: '1', towerTypeStr: '' })
  })

  test('that failed by a wrong height is checked again by the one that the ledger has now', async () => {
    const item = { ...last('2').record, pylonHeight: '30', dangerId: 'd-1' }
    answer('POST /olvuTowerSlant/getTowerData', () => ({ t: { bCTower: { towerProp: '1', pylonHeight: 60 } } }))
    const height = async (type: '2' | '4') =>
      (await openMeasure(() => measureForm(slant, { item, type }))).shows('pylonHeight')
    expect([await height('4'), await height('2')]).toEqual([['60'], ['30']])
  })

  test("is not saved by the last tower's data when the next one's do not come", async () => {
    const form = await leaning()
    const design = 'POST /olvuTowerSlant/getTowerData'
    answer(design, silence)
    await form.choose('towerId', '004')
    expect(form.verdict()).toBeUndefined()
    expect(await form.tap()).toBeUndefined()
    answer(design)
    expect(await form.tap()).toBe('测量记录为合格，确定提交吗？')
  })
})

describe('earthing', () => {
  async function open() {
    const form = await openMeasure(() => measureForm(earthing, { type: '0' }))
    async function near(towerNo: string, t?: object) {
      answer('GET /olvuDetectionJcky/getTTSHMsg', () => ({ t }))
      await settled(form.ctrl.chooseNearTower!())
      await tapSheet(`${line}${towerNo}号杆塔`)
    }
    return { ...form, near }
  }
  const major = { ttFlag: 'Major', supperTowerId: 't', supperTowerNo: '7', supperLineId: 'l', supperLineName: '副线' }

  test('takes design and coefficient with the tower, and loses them and the verdict with the line', async () => {
    const form = await open()
    await form.choose('lineId', line)
    await form.choose('towerId', '004')
    form.type({ gaugeda: '7.1', gaugedb: '8', gaugedc: '9', gaugedd: '10' })
    expect(form.shows('towerType', 'design', 'jjxs')).toEqual(['2', '15', '1.4'])
    expect(form.verdict()).toBe('合格')
    await form.choose('lineId', line)
    expect(form.shows('towerType', 'design', 'jjxs')).toEqual(['', '', '0.0'])
    expect(form.verdict()).toBeUndefined()

    answer('GET /olvuLineResistance/getDsjBytowerId', silence)
    answer('POST /olvuTowerSlant/getTowerData', silence)
    await form.choose('towerId', '005')
    expect(toasts()).toContain('设计值和季节系数获取失败，请手动填写')
    await form.tap()
    await tapSheet('修改这条')
    // the drawing has the design value, but not the coefficient: the record still waits for that
    form.type({ design: '10' })
    expect(await form.tap()).toBeUndefined()
    answer('GET /olvuLineResistance/getDsjBytowerId', () => ({ jdDz: '15' }))
    answer('POST /olvuTowerSlant/getTowerData')
    expect(await form.tap()).toBe('该杆塔没有季节系数，请先用加减按钮设置')
    expect(form.shows('towerType', 'design')).toEqual(['1', '10'])
    form.type({ jjxs: '0.15' })
    expect(await form.tap()).toBe('季节系数不应小于1')
    form.type({ jjxs: '1.05' })
    await form.save()
    expect(last('1').record).toMatchObject({ towerNo: '005', gaugeda2: '7.455', gaugedd2: '10.500', gaugeflag: '1' })
  })

  test('a tower whose values break off on their way has them all the same', async () => {
    const design = 'GET /olvuLineResistance/getDsjBytowerId'
    answer(design, () => (answer(design), silence()))
    const form = await open()
    await form.choose('lineId', line)
    await form.choose('towerId', '004')
    expect([form.shows('design', 'jjxs'), toasts()]).toEqual([['15', '1.4'], []])
  })

  test.each([
    ['its design and coefficient', {}, '15'],
    ['its coefficient, beside a design that was typed', { design: '12' }, '12'],
  ])('a tower that was chosen without signal gets %s when the form is opened again', async (_, typed, designed) => {
    const design = 'GET /olvuLineResistance/getDsjBytowerId'
    const form = await open()
    await form.choose('lineId', line)
    answer(design, silence)
    await form.choose('towerId', '004')
    form.type({ gaugeda: '7.1', ...typed })
    await settled()
    form.leave()
    answer(design)
    const again = await open()
    expect(again.shows('towerType', 'design', 'jjxs', 'gaugeda')).toEqual(['2', designed, '1.4', '7.1'])
  })

  test('a tower around the user keeps its second circuit when the form is opened again', async () => {
    const form = await open()
    await form.near('002', major)
    form.type({ gaugeda: '7.1' })
    await settled()
    form.leave()
    expect((await open()).ctrl.record).toMatchObject({ towerNo: '002', isSameTower: '1', supperTowerId: 't' })
  })

  test.each([
    ['3', undefined],
    ['4', '该杆塔没有季节系数，请先用加减按钮设置'],
  ] as const)('without a coefficient, in mode %s the form asks for %s', async (type, text) => {
    answer('GET /olvuLineResistance/getDsjBytowerId', () => '')
    const item = { ...last('1').record, jjxs: '', dangerId: 'd-1' }
    const form = await openMeasure(() => measureForm(earthing, { item, type }))
    expect(form.field('jjxs').fault!(form.ctrl.record)).toBe(text)
  })

  test('a stored one that has lost its coefficient is not converted anew by that of today', async () => {
    const item = { ...last('1').record, jjxs: '' }
    const form = await openMeasure(() => measureForm(earthing, { item, type: '2' }))
    form.type({ remarks: '已复核' })
    expect(await form.tap()).toBe('该杆塔没有季节系数，请先用加减按钮设置')
  })

  test('a re-check is converted and judged by what holds today', async () => {
    const item = { ...last('1').record, design: '9', jjxs: '1.1', dangerId: 'd-1' }
    const open = () => openMeasure(() => measureForm(earthing, { item, type: '4' }))
    expect((await open()).shows('design', 'jjxs')).toEqual(['15', '1.4'])
    answer('GET /olvuLineResistance/getDsjBytowerId', () => '')
    expect((await open()).shows('design', 'jjxs')).toEqual(['9', '1.1'])
  })

  test('a stored record says in words whether its tower is shared', async () => {
    const item = { ...last('1').record, isSameTower: '0' }
    expect((await openMeasure(() => measureForm(earthing, { item, type: '3' }))).shows('isSameTower')).toEqual(['否'])
  })

  test('a near tower brings its partner, which goes with it; one that is refused changes nothing', async () => {
    answer('GET /olvuLineResistance/getDsjBytowerId', ({ towerId }) => ({ jdDz: towerId.at(-1), jjxs: 1.2 }))
    const form = await open()
    await form.near('002', major)
    const taken = { lineName: line, towerNo: '002', design: '2', towerType: '1', isSameTower: '1', supperTowerNo: '7' }
    expect(form.ctrl.record).toMatchObject(taken)
    await form.near('003')
    await form.near('003', { ttFlag: 'Supple', LineName: '主线' })
    expect(question()?.text).toBe('该杆塔号存在同塔双回，是主线【主线】对应的辅线杆塔，不允许添加！')
    expect(form.ctrl.record).toMatchObject(taken)

    await form.choose('towerId', '005')
    expect(form.ctrl.record).toMatchObject({ design: '5', isSameTower: '', supperTowerId: '' })
    await form.near('002', major)
    await form.near('001', { ttFlag: 'None' })
    expect(form.ctrl.record).toMatchObject({ design: '1', isSameTowerName: '否', supperLineName: '' })

    answer('GET /sys/chooseTowerByDistance', () => ({ status: '0', t: [] }))
    await form.ctrl.chooseNearTower!()
    expect(notices().at(-1)).toBe('附近没有杆塔！')
  })
})

describe('sub-spans', () => {
  const save = 'POST /olvuTimeSpan/save'

  test("a task's tower brings the span that begins at it; another span takes the typed lengths away", async () => {
    const form = await openMeasure(() => measureForm(subSpans, { type: '5', tower: at('004') }))
    expect(form.shows('towerId', 'towerTypes', 'rodsNumbers')).toEqual(['004 -- 005', '5B1-J2 -- 5B1-ZBC3', '3'])
    form.type({ real0: '80', real1: '120' })
    await form.choose('towerId', '001 -- 002')
    form.type({ real0: '79.4', real2: '119', real3: '81' })
    expect(await form.tap()).toBe('请输入次档距2的实测值！')
    form.type({ real1: '119.1' })
    await form.save()
    expect(asked(save)).toEqual({
      id: 'span-l-ds-001',
      result: '2',
      createById: 'u-yangfan',
      createDateStr: form.ctrl.record.inspectionDate,
      remarks: '',
      reals: '79.4,119.1,119,81',
      realIds: '0,0,0,0',
      dangerId: '',
    })
  })

  test('without a span at the tower, or stretches in the span, nothing is saved', async () => {
    const form = await openMeasure(() => measureForm(subSpans, { type: '5', tower: at('030') }))
    expect(await form.tap()).toBe('请选择档号！')
    answer('GET /olvuTimeSpan/getTimeSpanRecord', () => ({}))
    await form.choose('towerId', '001 -- 002')
    expect(await form.tap()).toBe('没有该档的次档距数据，请重新选择档号！')
  })

  test.each([
    [24 * 60 + 59, '测量记录为合格，确定提交吗？'],
    [25 * 60, '测量记录超过24时，不允许修改！'],
  ])('a change after %i minutes is met with %s', async (minutes, text) => {
    const item = last('3').record
    vi.setSystemTime(Number(readDate(item.createDateStr)) + minutes * 60_000)
    expect(await (await openMeasure(() => measureForm(subSpans, { item, type: '2' }))).tap()).toBe(text)
  })

  test('a change that got no answer does not take the record as it was for its own', async () => {
    const item = { ...last('3').record, realIds: undefined }
    const form = await openMeasure(() => measureForm(subSpans, { item, type: '2' }))
    answer(save, silence)
    form.type({ remarks: '已复核' })
    await form.save()
    answer(save)
    await form.save()
    expect(last('3').record.remarks).toBe('已复核')
  })

  test('a change keeps the ids of the lengths, and a re-check has none of them', async () => {
    const item = last('3').record
    const change = await openMeasure(() => measureForm(subSpans, { item, type: '2' }))
    change.type({ real0: '87' })
    await change.save()
    expect(asked(save)).toMatchObject({ id: item.id, realIds: item.realIds, reals: '87,130.5,130.5,87.1' })

    const again = await openMeasure(() => measureForm(subSpans, { item: { ...item, dangerId: 'd-1' }, type: '4' }))
    expect(await again.tap()).toBe('请输入次档距1的实测值！')
    again.type({ real0: '87', real1: '130', real2: '130', real3: '87' })
    await again.save()
    expect(asked(save)).toMatchObject({ id: item.id, realIds: '0,0,0,0', dangerId: 'd-1' })
  })
})
