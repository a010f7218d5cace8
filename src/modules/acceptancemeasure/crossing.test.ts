import { beforeEach, expect, test } from 'vitest'
import { measured } from '../../../demo/acceptance/measurements'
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
  silence,
  tapQuestion,
  tapSheet,
} from '../../../test/client'
import { closeChoices } from '../../../test/choices'
import { tapButton } from '../../../test/lists'
import { openMeasure } from '../../../test/measuring'
import { notices } from '../../../test/standardForms'
import { gotoNamed } from '@/core/screens'
import { rangefinder } from '@/domain/measure/kinds/rangefinder'
import { theodolite } from '@/domain/measure/kinds/theodolite'
import type { CrossingForm, StoredCrossing } from '@/domain/measure/crossing/online'
import { measureForm } from './measureForm'
import { measureList } from './measureList'

const [rule, save] = ['GET /detectionJcky/getJckyProtocolConfig', 'POST /detectionJcky/saveRecode']
const line = '110kV东山线'
const tower = { towerId: 'l-ds-009', towerNo: '009', lineId: 'l-ds', lineName: line }
const records = () => measured(client.world, '9').map(one => one.record as StoredCrossing)
const angles = { angle1D: '5', angle1F: '0', angle1M: '0', angle2D: '15', angle2F: '30', angle2M: '0' }
beforeEach(() => {
  signIn('yangfan')
  gotoNamed('addJckyRecord')
})

type Form = Awaited<ReturnType<typeof openMeasure<CrossingForm>>>
async function describeRoad(form: Form) {
  form.type({ kywName: '青银高速' })
  await form.choose('kywMethod', '上跨')
  await form.choose('jckyStatus', '正常')
}
async function overRoad(ddjl: string) {
  const form = await openMeasure(() => measureForm(rangefinder, { type: '5', tower }))
  await form.choose('kywType', '公路', '高速公路')
  await describeRoad(form)
  form.type({ ddjl })
  await settled()
  return form
}

test("a theodolite's verdict follows its readings and its rule, and the record comes back as it was saved", async () => {
  const form = await openMeasure(() => measureForm(theodolite, { type: '0' }))
  await form.choose('lineId')
  await form.choose('kywLevel')
  expect(notices()).toEqual(['请先选择电压等级！', '请先选择跨越物类型！'])
  await form.choose('voltageGrade', '110kV')
  await form.choose('lineId', line)
  await form.choose('towerId', '009')
  await form.choose('kywType', '公路')
  await form.choose('kywLevel', '高速公路')
  await describeRoad(form)
  form.type({ horDistancesm: '050' })
  Object.assign(form.ctrl.record, { ...angles, angle2M: '' })
  expect(await form.tap()).toBe('请输入仪器至被跨物夹角β2秒！')
  expect(askedAll(rule)).toEqual([])
  form.ctrl.record.angle2M = '0'
  await settled()
  expect(form.shows('jcDistance')).toEqual(['9.492'])
  expect(form.verdict()).toBe('合格')

  await form.choose('kywType', '河流')
  expect(form.shows('kywLevel')).toEqual([''])
  expect(form.verdict()).toBeUndefined()
  await form.choose('kywLevel', '不通航河流')
  expect(form.verdict()).toBe('未配置规程数据')
  await form.choose('voltageGrade', '110kV')
  expect(form.shows('lineId', 'towerId')).toEqual(['', '009'])
  await form.choose('lineId', line)
  expect(await form.tap()).toBe('请选择杆塔！')
  await form.choose('towerId', '009')
  await form.save()

  const item = records().at(-1)!
  expect(item.jckyRanging).toMatchObject({ horDistancesm: '50', jcDistance: '9.492', ifhg: '2' })
  const again = await openMeasure(() => measureForm(theodolite, { item, type: '3' }))
  expect(again.shows('kywName', 'jcDistance')).toEqual(['青银高速', '9.492'])
  expect(again.verdict()).toBe('未配置规程数据')
})

test('a crossing that is corrected to another tower leaves the second circuit of the first behind', async () => {
  const item = { ...records()[0], isSameTower: '1', supperTowerId: 't-2', supperLineId: 'l-2' }
  const form = await openMeasure(() => measureForm(theodolite, { item, type: '3' }))
  await form.choose('towerId', '009')
  expect(form.ctrl.record).toMatchObject({ towerNo: '009', isSameTower: '', supperTowerId: '', supperLineId: '' })
})

test('a stored clearance without its readings is judged, and does not reach the re-check', async () => {
  const item = { ...records()[0], jckyRanging: { jcDistance: '6.999' } }
  expect((await openMeasure(() => measureForm(theodolite, { item, type: '3' }))).verdict()).toBe('不合格')
  const recheck = await openMeasure(() => measureForm(theodolite, { item, type: '4' }))
  expect(recheck.shows('jcDistance')).toEqual([''])
  expect(recheck.verdict()).toBeUndefined()
})

test("the rangefinder's choices lead from one to the next, and a second circuit's tower is taken", async () => {
  const form = await openMeasure(() => measureForm(rangefinder, { type: '0' }))
  const partner = { supperTowerId: 't-2', supperTowerNo: '077', supperLineId: 'l-2', supperLineName: '西山线' }
  answer('GET /olvuDetectionJcky/getTTSHMsg', ({ towerId }) => ({
    t: { ttFlag: towerId === 'l-ds-008' ? 'Major' : 'Supple', ...partner },
  }))
  await form.choose('voltageGrade', '110kV', line, '008')
  expect(form.ctrl.record).toMatchObject({ isSameTower: '1', ...partner })
  await form.choose('towerId', '009')
  expect(form.ctrl.record).toMatchObject({ towerNo: '009', isSameTowerName: '否', supperTowerId: '' })
  await form.choose('kywType', '公路', '高速公路')
  await form.choose('kywType', '铁路')
  await closeChoices()
  expect(form.shows('kywLevel')).toEqual([''])
})

test('a rangefinder sends the crossing with its readings; a height that is no number is refused', async () => {
  const form = await overRoad('-')
  form.field('ddjl').onLeave!(form.ctrl.record)
  expect(question()?.text).toBe('导线对地最近距离为数字')
  expect(form.shows('ddjl')).toEqual([''])
  form.type({ ddjl: '12.5', bkywgd: '5.6', surveywd: '18度', remarks: '风大' })
  expect(await form.save()).toBe('测量记录为不合格，是否生成缺陷记录？')
  const readings = {
    id: '',
    jckyid: '',
    remarks: encodeURI('风大'),
    distancesm: '',
    angle: '',
    ddjl: '12.5',
    bkywgd: '5.6',
    jkjj: '6.9',
    ifhg: '0',
    surveywd: encodeURI('18度'),
    surveyuser: 'u-yangfan',
    surveydateStr: form.ctrl.record.inspectionDate,
    dangerId: '',
  }
  expect(asked(save)).toEqual({
    id: '',
    voltageGrade: '110',
    lineId: 'l-ds',
    towerId: 'l-ds-009',
    isSameTower: '0',
    supperTowerId: '',
    supperTowerNo: '',
    supperLineId: '',
    supperLineName: '',
    officeId: 'o-2',
    deptId: 'o-2',
    kywType: '2',
    kywLevel: '21',
    kywName: encodeURI('青银高速'),
    kywGth: '',
    kywMethod: '1',
    jckyStatus: '1',
    ...Object.fromEntries(Object.entries(readings).map(([key, value]) => [`jckyRecord.${key}`, value])),
  })
})

test('a height that is no number does not count as 0 at the save, however often it is tapped', async () => {
  const form = await overRoad('12.5')
  form.type({ bkywgd: '.' })
  form.field('bkywgd').onLeave!(form.ctrl.record)
  await tapQuestion('确定')
  for (const _ of [1, 2]) expect(await form.tap()).toBe('无法算出交跨距离，请检查测量数据！')
  const resumed = await openMeasure(() => measureForm(rangefinder, { type: '5', tower }))
  expect(await resumed.tap()).toBe('无法算出交跨距离，请检查测量数据！')
  resumed.type({ bkywgd: '0' })
  expect(await resumed.save()).toBe('测量记录为合格，确定提交吗？')
})

test('an edit keeps both ids, and a re-check neither', async () => {
  const item = { ...records()[1], dangerId: '' }
  const edit = await openMeasure(() => measureForm(rangefinder, { item, type: '2' }))
  edit.type({ ddjl: '15.2' })
  expect(await edit.save()).toBe('测量记录为合格，确定提交吗？')
  expect(asked(save)).toMatchObject({ id: 'cross-2', 'jckyRecord.id': 'range-1', 'jckyRecord.jkjj': '3.0' })
  const recheck = await openMeasure(() => measureForm(rangefinder, { item: { ...item, dangerId: 'd-1' }, type: '4' }))
  recheck.type({ ddjl: '2' })
  expect(await recheck.save()).toBe('测量记录为不合格，确定提交吗？')
  expect(asked(save)).toMatchObject({ id: '', 'jckyRecord.id': '', 'jckyRecord.dangerId': 'd-1' })
})

test('a correction is judged by the rule for the level that a colleague has entered since, and confirmed anew', async () => {
  const row = Object.assign(records()[1], { dangerId: '' })
  const form = await openMeasure(() => measureForm(rangefinder, { item: { ...row }, type: '2' }))
  form.type({ ddjl: '15.2' })
  expect(await form.tap()).toBe('测量记录为合格，确定提交吗？')
  Object.assign(row, { kywType: '2', kywLevel: '21' })
  await tapQuestion('确定')
  expect(askedAll(save)).toEqual([])
  expect(await form.save()).toBe('测量记录为不合格，是否生成缺陷记录？')
  expect(asked(save)).toMatchObject({ kywLevel: '21', 'jckyRecord.ifhg': '0' })
})

test('a change that was left for days keeps what belongs to it, and takes what a colleague has changed beside it', async () => {
  const item = { ...records()[1], dangerId: '' }
  const open = (changed = {}) =>
    openMeasure(() => measureForm(rangefinder, { item: { ...item, ...changed }, type: '2' }))
  const form = await open()
  await form.choose('kywType', '公路', '高速公路')
  form.type({ ddjl: '15.2' })
  await settled()
  form.leave()
  const { ctrl } = await open({ kywType: '4', kywTypeName: '河流', kywLevel: '41', kywName: '大沙河' })
  expect(ctrl.record).toMatchObject({ kywType: '2', kywTypeName: '公路', kywLevel: '21', kywName: '大沙河' })
  // the clearance is that of the new reading, not the stored one
  expect(ctrl.record.ddjl).toBe('15.2')
  expect(ctrl.record.storedClearance).toBeUndefined()
})

test('a rule that did not come is asked for again, and nothing is saved unjudged', async () => {
  answer(rule, silence)
  const form = await overRoad('6')
  await form.tap()
  expect(form.verdict()).toBeUndefined()
  expect(askedAll(save)).toEqual([])
  answer(rule, () => ({ t: { protocol: 7 } }))
  expect(await form.save()).toBe('测量记录为不合格，是否生成缺陷记录？')
})

test.each([[{}], [{ t: { protocol: 0 } }]])(
  'under a rule of %j nobody is told that the crossing has passed',
  async told => {
    answer(rule, () => told)
    const form = await overRoad('0.5')
    expect(await form.save()).toBe('未配置规程数据，无法判定是否合格，确定提交吗？')
    expect(asked(save)).toMatchObject({ 'jckyRecord.ifhg': '2' })
  },
)

test('a line that gives its grade in words is judged by the rule of its code', async () => {
  answer('GET /olvuTimeSpan/chooseLine', () => ({ t: [{ lineId: 'l-ds', voltageGrade: '110kV' }] }))
  expect((await overRoad('6')).verdict()).toBe('不合格')
  expect(asked(rule)?.voltageGrade).toBe('110')
})

test('an angle keeps its minus while it is typed', async () => {
  const form = await openMeasure(() => measureForm(theodolite, { type: '0' }))
  form.type({ angle1D: '-05.' })
  await form.tap()
  expect(form.ctrl.record.angle1D).toBe('-5')
})

test('the list opens each row in the form of its instrument, and asks which one is to be added', async () => {
  const ctrl = await opened(() => measureList(theodolite))
  for (const [at, state] of ['editJckyRecord', 'editDetectionJcky'].entries()) {
    await ctrl.open!(ctrl.rows[at])
    expect(shownScreen()?.name).toBe(state)
  }
  await tapButton(ctrl.buttons(), '新增')
  expect(sheet()).toEqual(['经纬仪', '测距仪'])
  await tapSheet('经纬仪')
  expect(shownScreen()?.name).toBe('addDetectionJcky')
})
