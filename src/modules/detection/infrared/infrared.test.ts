import { beforeEach, expect, test, vi } from 'vitest'
import { no, yes } from '../../../../demo/answers'
import { problems } from '../../../../demo/detection/problems'
import { detectionsOf } from '../../../../demo/detection/store'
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
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
} from '../../../../test/client'
import { labels, tapButton } from '../../../../test/lists'
import { choose, notices, openForm } from '../../../../test/standardForms'
import { account } from '@/core/context'
import { saveSetting } from '@/core/locals'
import { enterInto } from '@/kit/form/entries'
import { firstFailure } from '@/kit/form/checks'
import { change } from '@/kit/form/fields'
import { infrared, type Spot, type SpotKind, xRay } from './kinds'
import { addInfraredCtrl, addXRryCtrl } from './spotForm'
import { infraredListCtrl, xRayListCtrl } from './spotList'

const tower = { lineId: 'l-qd', lineName: '220kV泉东线', towerId: 'l-qd-005', towerNo: '005' }
const spot = {
  sizeSide: '1',
  phase: '01',
  detectPart: '1',
  subConductor: '1',
  implementationUnit: '一班5%',
  remarks: '5%',
}
const heat = { environmentTemp: '20', normalTemperature: '30', detectTemp: '60', radiationCoefficient: '0.9' }

beforeEach(() => void signIn('liwei'))

test('an infrared record goes out with its ratio, its people, and the other circuit of its tower', async () => {
  const form = await openForm(() => addInfraredCtrl({ hwItem: tower }))
  Object.assign(form.record, spot, { conclusion: '1', canyurenIds: 'u-wangfang' })
  form.type(heat)
  await form.save()
  expect(asked('POST /detect/saveInfrared')).toEqual({
    ...heat,
    companyId: 'c-jn',
    officeId: 'o-1',
    lineId: 'l-qd',
    towerId: 'l-qd-005',
    lineTtId: 'l-tq',
    towerTtId: 'l-tq-247',
    sizeSide: '1',
    phase: '01',
    detectPart: '1',
    conclusion: '1',
    tempDiff: '30.0',
    relativeTempDiff: '0.75',
    implementationUnit: `${encodeURI('一班5')}%2525`,
    remarks: '5%2525',
    detectUserId: 'u-liwei,u-wangfang',
  })
  const next = await openForm(() => addInfraredCtrl({}))
  expect(next.record).toMatchObject({ implementationUnit: '一班5%', officeId: 'o-1' })
  expect(next.record.towerId).toBeUndefined()
  // on a phone that is handed on
  signIn('malin')
  expect((await openForm(() => addInfraredCtrl({}))).record.implementationUnit).toBeUndefined()
})

test('a detection that waits keeps its unit, whoever carries out the next ones', async () => {
  const key = 'POST /detect/saveInfrared'
  const open = () => openForm(() => addInfraredCtrl({ hwItem: tower }))
  saveSetting(`detectionUnit_${account()}`, '一班')
  const first = await open()
  const { implementationUnit: _, ...found } = spot
  enterInto(first.record, { ...found, conclusion: '1' })
  first.type(heat)
  client.network = 'none'
  await first.save()
  first.leave()
  client.network = 'wifi'
  saveSetting(`detectionUnit_${account()}`, '二班')
  await (await open()).save()
  expect(askedAll(key).map(({ params }) => decodeURI(params.implementationUnit))).toEqual(['一班', '一班'])
})

test.each([
  [addInfraredCtrl, 'Infrared', 'HWJC'],
  [addXRryCtrl, 'XRay', 'XGJC'],
] as const)(
  '%o: a record that goes out only the next day says when it was made, also where its answer gets lost',
  async (ctrl, family, code) => {
    const key = `POST /detect/save${family}`
    const open = () => openForm(() => ctrl({ hwItem: tower, xgItem: tower }))
    vi.setSystemTime('2026-12-07 09:00:00')
    const first = await open()
    enterInto(first.record, { ...spot, ...heat, remarks: '起雾', conclusion: '3' })
    client.network = 'none'
    await first.save()
    first.leave()
    client.network = 'wifi'
    vi.setSystemTime('2026-12-08 08:00:00')
    loseAnswers(key, failure)
    const form = await open()
    await form.save()
    answer(key)
    await tapSheet('再查一次')
    const [{ record }] = detectionsOf<Spot>(client.world, code)
    expect([record.remarks, askedAll(key).length]).toEqual(['起雾；首次提交于 2026-12-07 09:00:00', 3])
    // it has failed
    expect(sheet()).toContain('提交检测并加入问题库')
  },
)

test('the other circuit of a tower that was chosen without signal is asked for once more at the save', async () => {
  const form = await openForm(() => addInfraredCtrl({}))
  const key = 'GET /detect/getTsshInfo'
  answer(key, silence)
  change(form.field('towerId'), form.record, tower)
  await settled()
  expect(form.field('lineTtName').computed!(form.record)).toBe('')
  answer(key)
  Object.assign(form.record, spot, heat, { conclusion: '1' })
  await form.save()
  expect(asked('POST /detect/saveInfrared')).toMatchObject({ towerId: 'l-qd-005', towerTtId: 'l-tq-247' })
})

test('a server that cannot say whether there is another circuit does not keep the record back', async () => {
  answer('GET /detect/getTsshInfo', failure)
  const form = await openForm(() => addInfraredCtrl({ hwItem: tower }))
  Object.assign(form.record, spot, heat, { conclusion: '1' })
  await form.save()
  expect(asked('POST /detect/saveInfrared')?.towerId).toBe('l-qd-005')
})

test('an X-ray record escapes "%" everywhere but in its remarks; another line takes tower and partner away', async () => {
  const form = await openForm(() => addXRryCtrl({ xgItem: tower }))
  await form.choose('lineId', '110kV东山线')
  expect(form.record).toMatchObject({ towerId: '', lineTtId: '', towerTtId: '' })
  await form.choose('towerId', '007')
  Object.assign(form.record, spot, { conclusion: '1', abnormalDescription: '5%' })
  await form.save()
  const sent = asked('POST /detect/saveXRay')
  expect(sent).toMatchObject({ towerId: 'l-ds-007', abnormalDescription: '5%2525', remarks: '5%25', userId: 'u-liwei' })
  expect(sent).not.toHaveProperty('lineTtId')
})

test.each([
  [addInfraredCtrl, '1', undefined, 'infraredList'],
  [addInfraredCtrl, '3', '1', 'infraredList'],
  [addInfraredCtrl, '3', undefined, 'menu'],
  [addXRryCtrl, '1', undefined, 'menu'],
  [addXRryCtrl, '2', '1', 'xRayList'],
])('%o with the conclusion %s and params %s ends at %s', async (ctrl, conclusion, params, end) => {
  for (const family of ['Infrared', 'XRay'])
    answer(`POST /detect/save${family}`, () => ({ ...yes('n-1', '1'), params }))
  const form = await openForm(() => ctrl({}))
  Object.assign(form.record, tower, spot, heat, { conclusion })
  await form.save()
  expect(sheet() ? 'menu' : shownScreen()?.name).toBe(end)
})

test.each<[SpotKind, Spot, string]>([
  [infrared, { remarks: '长'.repeat(85), implementationUnit: '' }, '备注文本过长，请酌情减少！'],
  [infrared, { implementationUnit: '', towerId: '' }, '请填写实施单位'],
  [infrared, { normalTemperature: '-', detectTemp: '' }, '请填写正常温度'],
  [infrared, { remarks: '长'.repeat(84), implementationUnit: '长'.repeat(49) }, '请选择检测结果'],
  [xRay, { implementationUnit: '长'.repeat(50), remarks: '长'.repeat(85) }, '实施单位文本过长，请酌情减少！'],
  [xRay, { subConductor: '' }, '请选择子导线号'],
])('case %# is refused', (kind, changes, text) => {
  expect(firstFailure(kind.checks({ ...tower, ...spot, ...heat, ...changes }))).toBe(text)
})

test('a spot is placed by the codes of a server that has them, and else in words', async () => {
  client.world.dictionaries.jc_size_side = [{ value: '02', label: '大号侧' }]
  const form = await openForm(() => addInfraredCtrl({}))
  await form.choose('sizeSide', '大号侧')
  await form.choose('detectPart', '引流板')
  expect(form.record).toMatchObject({ sizeSide: '02', detectPart: '引流板' })
  // at the next clamp there is no signal
  answer('GET /user/getDictByType', silence)
  await form.choose('detectPart', '耐张线夹')
  expect(form.record.detectPart).toBe('耐张线夹')
  // the server has the choices after all: it was busy before
  answer('GET /user/getDictByType', () => yes([{ value: '07', label: '引流板' }]))
  await form.choose('detectPart', '引流板')
  expect(form.record.detectPart).toBe('07')
})

test('a temperature is capped at 100, and a text is cut between two characters, but not one that is stored', async () => {
  const form = await openForm(() => addInfraredCtrl({}))
  form.type({ environmentTemp: '-15', normalTemperature: '100', detectTemp: '150', remarks: `${'长'.repeat(83)}😀` })
  expect(form.record).toMatchObject({
    environmentTemp: '-15',
    normalTemperature: '100',
    detectTemp: '100',
    remarks: '长'.repeat(83),
  })
  expect(notices()).toEqual(['检测温度请小于100℃！', '备注文本输入过长，请酌情减少！'])
  expect(['environmentTemp', 'normalTemperature', 'detectTemp'].map(key => form.field(key).signed)).toEqual(
    Array(3).fill(true),
  )

  form.record.remarks = '长'.repeat(90)
  form.type({ remarks: '长'.repeat(89) })
  expect(form.record.remarks).toHaveLength(89)

  for (const detectTemp of ['65.2', '765.2', '5.2', '75.2']) form.type({ detectTemp })
  expect(form.record.detectTemp).toBe('75.2')
})

test('whoever corrects a failed record so that it passes is led to the problem that still waits', async () => {
  const { record } = detectionsOf<Spot>(client.world, 'HWJC').find(({ failed }) => failed)!
  const form = await openForm(() => addInfraredCtrl({ item: { ...record } }))
  await form.choose('conclusion', '正常')
  await form.save()
  expect(await tapQuestion('去处理')).toBe('该检测已改为合格，但问题库中还有它的问题，是否去忽略？')
  expect(shownScreen()?.name).toBe('olvuDetectionRroblemList')
})

test.each([
  ['HWJC', addInfraredCtrl, '危急缺陷', '正常'],
  ['XGJC', addXRryCtrl, '不合格', '合格'],
] as const)(
  'a failed %s that is corrected, and fails still, does not count as passed',
  async (code, ctrl, bad, good) => {
    const { record } = detectionsOf<Spot & { id: string }>(client.world, code).find(({ failed }) => failed)!
    problems(client.world).find(problem => problem.detectionId === record.id)!.state = '01'
    const item = { ...record, conclusionName: '严重缺陷' }
    const form = await openForm(() => ctrl({ item }))
    await form.choose('conclusion', bad)
    await form.save()
    expect(question()).toBeUndefined()
    const now = detectionsOf<Spot & { id: string }>(client.world, code).find(one => one.record.id === record.id)!
    const again = await openForm(() => ctrl({ item: { ...now.record } }))
    await again.choose('conclusion', good)
    await again.save()
    expect(question()?.text).toContain('该检测已改为合格')
  },
)

test('a record that is only shown names no team where it has none', async () => {
  const form = await openForm(() => addInfraredCtrl({ item: { id: 'n-1', ...tower }, type: '2' }))
  expect(form.record).toMatchObject(tower)
  expect(form.record.officeId).toBeUndefined()
})

test('a stored record is changed under its id, date and people; a refusal keeps the form', async () => {
  const ctrl = await opened(infraredListCtrl)
  expect(labels(ctrl.actions(ctrl.rows[0]))).toEqual(['修改'])
  await tapButton(ctrl.actions(ctrl.rows[0]), '修改')
  const { item } = shownScreen()!.params
  const form = await openForm(() => addInfraredCtrl({ item }))
  // by the list: on a weak signal each reading takes its time
  expect(askedAll('POST /detect/formForInfrared'), 'read once').toHaveLength(1)
  answer('POST /detect/saveInfrared', () => no('不行'))
  await form.save()
  expect(asked('POST /detect/saveInfrared')).toMatchObject({
    id: item.id,
    detectDateStr: item.detectDateStr,
    detectUserId: 'u-liwei,u-wangfang',
  })
  expect(question()?.text).toBe('保失败请联系管理员\n不行')
  expect(shownScreen()?.name).toBe('addInfrared')
})

test('a stored record that is moved to another tower takes the other circuit of that one, and what colleagues wrote', async () => {
  const ctrl = await opened(infraredListCtrl)
  const item = { ...ctrl.rows[0], towerId: 'l-qd-032', lineTtId: '', towerTtId: '' }
  const { record } = detectionsOf<Spot>(client.world, 'HWJC').find(({ id }) => id === item.id)!
  Object.assign(record, { towerId: 'l-qd-032', lineTtId: '', towerTtId: '' })
  const form = await openForm(() => addInfraredCtrl({ item }))
  await form.choose('towerId', '005')
  const key = 'GET /detect/getTsshInfo'
  const real = client.answers[key]
  answer(key, async (...request) => (await new Promise(resolve => setTimeout(resolve)), real(...request)))
  record.implementationUnit = '二班'
  await form.save()
  expect(asked('POST /detect/saveInfrared')).toMatchObject({
    towerId: 'l-qd-005',
    towerTtId: 'l-tq-247',
    implementationUnit: encodeURI('二班'),
  })
})

test.each([
  [infraredListCtrl, 'B相 · 大号侧 · 耐张线夹'],
  [xRayListCtrl, 'B相 · 大号侧 · 子导线1'],
])('%o says where on the tower each spot lies: "%s"', async (list, place) => {
  for (const code of ['HWJC', 'XGJC'] as const) detectionsOf<Spot>(client.world, code)[0].record.phase = '02'
  const ctrl = await opened(list)
  expect(ctrl.look(ctrl.rows[0]).lines).toContain(place)
})

test.each([
  [infraredListCtrl, 'findInfraredsPage', 'detectUserId'],
  [xRayListCtrl, 'findXRaysPage', 'userId'],
])('%o asks %s for a person by %s; a grade narrows the lines and lifts the chosen one', async (list, path, person) => {
  const { conditions, form, search } = openScreen(list).ctrl.filter!
  const pick = (key: string, ...texts: string[]) =>
    choose(
      conditions.find(one => one.key === key)!,
      form,
      ...texts,
    )
  await pick('lineId', '220kV泉东线')
  await pick('towerId', '032')
  await pick('voltageGrade', '110kV')
  await pick('officeId', '输电运维一班')
  await pick('userId', '王芳')
  await search()
  expect(asked(`POST /detect/${path}`)).toMatchObject({
    voltageGrade: '110',
    lineId: '',
    towerId: '',
    [person]: 'u-wangfang',
  })
  await pick('lineId')
  expect(sheet()).toEqual(['全部', '110kV东山线'])
})
