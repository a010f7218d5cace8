import { beforeEach, expect, test } from 'vitest'
import { measured } from '../../../demo/acceptance/measurements'
import { answer, askedAll, client, settled, sheet, shownScreen, signIn, toasts } from '../../../test/client'
import { downloadNewLine, openList, openMeasure } from '../../../test/measuring'
import { notices } from '../../../test/standardForms'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { newLife } from '@/core/screens'
import { clearanceRules, dictItems } from '@/domain/baseData/baseTables'
import { towers } from '@/domain/local/towers'
import { crossings, readingTables } from '@/domain/measure/crossing/offline'
import { measurementsWaiting } from '@/domain/measure/definitions'
import { theodolite } from '@/domain/measure/kinds/theodolite'
import { localDetailCtrl } from './localDetail'
import { localFormCtrl } from './localForm'
import { localList } from './localList'

const upload = 'POST /detectionJcky/uploadJckyRecord'
const line = '110kV东山线'
const angles = { angle1D: '10', angle1F: '0', angle1M: '0', angle2D: '20', angle2F: '0', angle2M: '0' }
beforeEach(async () => {
  signIn('yangfan')
  await downloadNewLine()
})

async function overRoad(tab: 0 | 1) {
  const form = await openMeasure(() => localFormCtrl({ code: 'theodolite' }))
  form.ctrl.tabs!.at.value = tab
  await form.choose('voltageGrade', '110kV')
  await form.choose('lineId', line)
  await form.choose('towerId', '009')
  await form.choose('kywType', '公路')
  await form.choose('kywLevel', '高速公路')
  form.type({ kywName: '青银高速' })
  await form.choose('kywMethod', '上跨')
  await form.choose('jckyStatus', '正常')
  form.type(tab ? { ddjl: '18.9', bkywgd: '12' } : { horDistancesm: '50' })
  if (!tab) Object.assign(form.ctrl.record, angles)
  await settled()
  return form
}

test('who has begun both comes back to the one that he has chosen among the unsent ones', async () => {
  for (const tab of [0, 1] as const) (await overRoad(tab)).leave()
  const life = { ...newLife(), broughtBack: 'measure_offline_5.2' }
  const { ctrl } = await openMeasure(() => localFormCtrl({ code: 'theodolite' }), life)
  expect(ctrl.tabs!.at.value).toBe(1)
})

test('each tab keeps its own input, and is judged by the rules on the phone', async () => {
  const form = await overRoad(0)
  expect(form.shows('jcDistance')).toEqual(['9.382'])
  expect(form.verdict()).toBe('合格')
  form.ctrl.tabs!.at.value = 1
  await form.choose('towerId')
  expect(notices().at(-1)).toBe('请先选择线路！')
  expect(form.verdict()).toBeUndefined()
  expect(await form.tap()).toBe('请选择杆塔！')
  expect(form.shows('jkjj')).toEqual([''])
  form.ctrl.tabs!.at.value = 0
  await form.choose('voltageGrade', '110kV')
  expect(form.shows('towerId')).toEqual(['009'])
  await form.choose('voltageGrade', '500kV')
  expect(form.shows('lineId', 'towerId')).toEqual(['', ''])
  expect(form.verdict()).toBe('不合格')
  await form.choose('voltageGrade', '35kV')
  expect(form.verdict()).toBe('未配置规程数据')
})

test("another user's rules do not count, and a crossing without one is saved as such", async () => {
  await qavdb.transaction([clearanceRules.update({}, { user_id: 'u-wangfang' })])
  expect(await (await overRoad(0)).save()).toBe('确定提交吗?')
  expect(shownScreen()?.name).toBe('offline_jckyList')
  const list = await openList(() => localList(theodolite))
  expect(list.look(list.rows[0])).toMatchObject({ right: '未配置规程数据', tone: 'bad' })
})

test('its detail names the department, and says in words that the tower has one circuit', async () => {
  await qavdb.transaction([towers.update({ id: 'l-ds-009' }, { ttshFlag: '0' })])
  await (await overRoad(1)).save()
  const [item] = (await openList(() => localList(theodolite))).rows
  const detail = await openMeasure(() => localDetailCtrl({ code: 'theodolite', item }))
  expect(detail.shows('deptName', 'isSameTower')).toEqual([context.user.deptName, '否'])
})

test("a type's levels are those that have its value and more after it", async () => {
  const type = 'JCGL_KYW_LEVEL'
  const levels = ['1-1', '12', '31-2', '21'].map(value => ({ id: value, type, value, label: value }))
  await qavdb.transaction([dictItems.remove({ type }), dictItems.insert(levels)])
  const form = await openMeasure(() => localFormCtrl({ code: 'theodolite' }))
  await form.choose('kywType', '河流')
  await form.choose('kywLevel')
  expect(sheet()).toBeUndefined()
  await form.choose('kywType', '电力线路')
  await form.choose('kywLevel')
  expect(sheet()).toEqual(['1-1', '12', '31-2'])
})

test("a rangefinder's tower brings its partner, and the next tower takes it away", async () => {
  await qavdb.transaction([
    towers.update({ id: 'l-ds-009' }, { ttshFlag: '1', ttshIds: 'l-ds-002,l-ds-003' }),
    towers.update({ id: 'l-ds-010' }, { ttshFlag: '1', ttshIds: 'gone' }),
  ])
  const form = await overRoad(1)
  expect(form.ctrl.record).toMatchObject({ isSameTowerName: '是', supperTowerNo: '002' })
  await form.choose('towerId', '010')
  expect(form.ctrl.record).toMatchObject({ isSameTowerName: '是', supperTowerNo: '' })
  await form.choose('towerId', '011')
  expect(form.ctrl.record).toMatchObject({ isSameTowerName: '', supperTowerNo: '' })
  await form.choose('towerId', '009')
  await form.save()
  const [item] = (await openList(() => localList(theodolite))).rows
  const detail = await openMeasure(() => localDetailCtrl({ code: 'theodolite', item }))
  expect(detail.ctrl.title).toBe('交叉跨越测距仪详情')
  expect(detail.shows('isSameTower', 'supperLineName', 'jkjj')).toEqual(['是', line, '6.9'])
  expect(detail.verdict()).toBe('不合格')
})

test('crossings go up with their readings, stay when refused, and leave nothing behind when accepted', async () => {
  await (await overRoad(0)).save()
  await (await overRoad(1)).save()
  expect((await measurementsWaiting()).offline_jckyList).toBe(2)
  const list = await openList(() => localList(theodolite))
  const [ranged, sighted] = list.rows
  list.rows.forEach(row => list.ticks!.tap(row))
  answer(upload, () => ({ res: 0 }))
  expect(await list.upload()).toBe('确定进行上传吗？')
  expect(toasts().at(-1)).toBe('上传异常')
  expect(await crossings.table.count()).toBe(2)
  expect(await readingTables.jckyRanging.count()).toBe(1)
  expect(await readingTables.jckyRecord.count()).toBe(1)
  expect(askedAll(upload)[0].json).toMatchObject({
    jckyList: [
      { type: '2', result: '0', dangerColor: '#FF0000', voltageGradeStr: '110kV', kywLevelStr: '高速公路' },
      { type: '1', result: '1', dangerColor: '#FFCC00', lineName: line, towerNo: '009' },
    ],
    jckyRangingList: [{ jckyid: sighted.id, horDistancesm: '50', ...angles, jcDistance: '9.382' }],
    jckyRecordList: [{ jckyid: ranged.id, jkjj: '6.9', ifhg: '0', surveyuser: 'u-yangfan', voltageGrade: '110' }],
  })

  answer(upload)
  await list.upload()
  expect((await measurementsWaiting()).offline_jckyList).toBe(0)
  expect(measured(client.world, '9').filter(one => one.record.towerNo === '009')).toHaveLength(2)
})
