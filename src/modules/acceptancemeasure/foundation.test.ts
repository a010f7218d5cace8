import { beforeEach, expect, test } from 'vitest'
import { measured } from '../../../demo/acceptance/measurements'
import {
  answer,
  asked,
  client,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
} from '../../../test/client'
import { openMeasure } from '../../../test/measuring'
import { feedback } from '@/core/feedback'
import { gotoNamed } from '@/core/screens'
import { basicInspectDetailCtrl, foundation } from '@/domain/measure/kinds/foundation'
import { measureForm } from './measureForm'

const design = 'GET /basicInspect/getBasicEngineering'
beforeEach(() => {
  signIn('yangfan')
  gotoNamed('editBasicInspect')
})
async function at003() {
  const form = await openMeasure(() => measureForm(foundation, { type: '0' }))
  await form.choose('lineId', '110kV东山线')
  await form.choose('towerId', '003')
  return form
}

test('the legs are judged by the design of their tower, saved with what they fail, and shown', async () => {
  const form = await at003()
  expect(await form.tap()).toBe('请至少输入一项可判定的实测值！')
  form.type({ columnSectionaRel: '802.50', anchorHeightbRel: '165.1', anchorHeightdRel: '170', remarks: '返工' })
  expect(form.shows('anchorHeightType', 'columnSectionType')).toEqual(['B腿,D腿不合格', ''])
  expect(await form.save()).toBe('C腿未测。测量记录为不合格，是否生成缺陷记录？')
  const found = { result: '0', anchorHeightFlag: '0', anchorHeightType: 'B腿,D腿', smallOpenFlag: '1' }
  expect(asked('POST /basicInspect/save')).toMatchObject(found)
  expect(shownScreen()?.name).toBe('basicInspect')

  const item = measured(client.world, 'F').at(-1)!.record
  const detail = await openMeasure(() => basicInspectDetailCtrl({ item }))
  const shown = detail.shows('columnSectionaRel', 'columnSectionbRel', 'anchorHeightType', 'remarks')
  expect(shown).toEqual(['802.5', '', 'B腿,D腿', '返工'])
  expect(detail.verdict()).toBe('不合格')
})

test('that a tower has no design is told once, and not again while a correction is saved', async () => {
  answer(design, () => ({}))
  const { dangerId: _, ...item } = measured(client.world, 'F')[0].record
  const form = await openMeasure(() => measureForm(foundation, { item, type: '2' }))
  expect(await tapQuestion('确定')).toBe('所选杆塔未录入基础工程信息！')
  form.type({ centerOffseta: '4' })
  await form.save()
  expect(asked('POST /basicInspect/save')).toMatchObject({ centerOffseta: '4' })
  expect(question()).toBeUndefined()
})

test('where two have measured the same leg, the question says of which item', async () => {
  const { record } = measured(client.world, 'F')[0]
  const form = await openMeasure(() => measureForm(foundation, { item: structuredClone(record), type: '2' }))
  form.type({ smallOpenaRel2: '262' })
  record.smallOpenaRel2 = '261'
  await settled(form.save().catch(() => {}))
  expect(feedback.sheets.at(-1)?.title).toContain('地脚螺栓小根开S2 A腿：261mm')
})

test("no tower is judged by another's design", async () => {
  const form = await at003()
  form.type({ anchorHeightaRel: '170', centerOffseta: '10' })
  expect(form.verdict()).toBe('不合格')
  await form.choose('towerId', '004')
  expect(question()?.text).toBe('所选杆塔未录入基础工程信息！')
  expect(form.verdict()).toBe('合格')
  await tapQuestion('确定')
  answer(design, silence)
  await form.choose('towerId', '005')
  expect(await form.tap()).toBeUndefined()
})

test('a draft is judged by the design that has been entered since', async () => {
  answer(design, () => ({}))
  const form = await at003()
  await tapQuestion('确定')
  form.type({ anchorHeightaRel: '170', centerOffseta: '10' })
  await settled()
  expect(form.verdict()).toBe('合格')
  form.leave()
  answer(design, () => ({ t: { anchorHeighta: 160 } }))
  expect((await openMeasure(() => measureForm(foundation, { type: '0' }))).verdict()).toBe('不合格')
})

test.each([
  [{ ttFlag: 'Supple', LineName: '西山线' }, '003'],
  [undefined, '003'],
  [{ ttFlag: 'Major', supperTowerId: 't-2' }, '007'],
])('a near tower of which the server says %j leaves the form at %s', async (t, towerNo) => {
  const near = { id: 'l-ds-007', towerName: '东山线007', towerNo: '007', lineId: 'l-ds', lineName: '110kV东山线' }
  answer('GET /sys/chooseTowerByDistance', () => ({ status: '0', t: [near] }))
  answer('GET /olvuDetectionJcky/getTTSHMsg', () => ({ t }))
  const form = await at003()
  await settled(form.ctrl.chooseNearTower!())
  await tapSheet('东山线007')
  expect(form.shows('towerId')).toEqual([towerNo])
  expect(asked(design)?.towerId).toBe(`l-ds-${towerNo}`)
})
