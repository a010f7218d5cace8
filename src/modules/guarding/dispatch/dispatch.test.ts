import { beforeEach, expect, test } from 'vitest'
import { no, yes } from '../../../../demo/answers'
import { answers as robots } from '../../../../demo/guarding/robots'
import { guarding } from '../../../../demo/guarding/store'
import { openProblems } from '../../../../demo/risk/openProblems'
import { choices, closeChoices, tapChoice } from '../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  client,
  halfAMinutePasses,
  loseAnswers,
  opened,
  question,
  saveUnlisted,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import { type Field, fill } from '@/kit/form/fields'
import { dunShouTaskAddCtrl } from './dunShouTaskAdd'
import { renwupaifaCtrl } from './renwupaifa'
import { robotPostionCtrl } from './robotPostion'

beforeEach(() => void signIn('wangfang'))
const save = 'POST /dunshou/save'

async function choose<F extends object>(fields: Field<F>[], form: F, key: string, label?: string) {
  await settled(
    fill(
      fields.find(one => one.key === key)!,
      form,
    ),
  )
  if (label) await tapChoice(label)
}

async function dispatchForm() {
  goto('dunShouTask')
  const item = { id: 'gt-1', taskName: '泉东线外破蹲守' }
  goto('renwupaifa', { item })
  const ctrl = await opened(() => renwupaifaCtrl({ item }))
  const { form, guardFields, pointFields } = ctrl
  return {
    ctrl,
    form,
    take: (key: string, label?: string) => choose([...guardFields, ...pointFields], form, key, label),
  }
}
async function filled() {
  const made = await dispatchForm()
  for (const [key, label] of [
    ['officeId', '输电运维一班'],
    ['userId', '李伟'],
    ['dundianRange', '300米以内'],
    ['lineId', '220kV泉东线'],
    ['dundianType', '重点杆塔'],
    ['objectId', '220kV泉东线007号杆塔'],
  ])
    await made.take(key, label)
  return made
}

test('what can be guarded hangs on type and line, and goes with its type', async () => {
  const { form, take } = await dispatchForm()
  await take('objectId')
  expect(toasts()).toEqual(['请先选择蹲守类型！'])
  await take('dundianType', '外破隐患')
  await take('objectId')
  expect(toasts().at(-1)).toBe('请先选择线路！')
  await take('lineId', '220kV泉东线')
  await take('objectId')
  const [hazard] = choices()!
  expect(hazard).toMatch(/^220kV泉东线\d{3}\(.{2,3}\)$/)
  await tapChoice(hazard)
  expect(form.locationName).toBe(hazard)

  await take('lineId', '110kV东山线')
  expect(form.objectName).toBe(hazard)
  await take('dundianType', '施工现场')
  expect(form).toMatchObject({ objectId: '', objectName: '' })
  await take('objectId')
  expect(choices()![0]).toMatch(/^110kV东山线/)
  await closeChoices()
})

test('a hazard that has just been reported can be guarded', async () => {
  const at = { towerId: 'l-qd-009', lineName: '220kV泉东线', towerNo: '009' }
  openProblems(client.world).hazards.unshift({ id: 'new', ...at, hazardLevel: '1', hazardDescription: '吊车施工' })
  const { ctrl, take } = await filled()
  await take('dundianType', '外破隐患')
  await take('objectId')
  await tapChoice(choices()![0])
  await ctrl.sumbit()
  expect(guarding(client.world).points.at(-1)).toMatchObject({ objectId: 'new', towerId: 'l-qd-009' })
})

test('each missing choice is named in turn, and nothing goes out', async () => {
  const { ctrl, form } = await dispatchForm()
  const said: string[] = []
  for (const key of ['locationName', 'userId', 'dundianRange', 'lineId', 'dundianType', 'objectId'] as const) {
    await ctrl.sumbit()
    said.push(toasts().at(-1)!)
    form[key] = 'x'
  }
  expect(said).toEqual([
    '请填写蹲守点名称！',
    '请先选择蹲守人员！',
    '请先选择蹲守范围！',
    '请先选择线路！',
    '请先选择蹲守类型！',
    '请先选择蹲守对象！',
  ])
  expect(askedAll(save)).toEqual([])
})

test('a point is sent with its co-guards, also those of another office; the guard then has it', async () => {
  const { ctrl, form, take } = await filled()
  form.palyers = ['u-wangfang']
  answer('GET /dunshou/fiaDunShouRenYuan', silence)
  await take('officeId', '输电运维二班')
  expect(ctrl.players.rows.map(row => row.label)).toEqual(['王芳'])
  answer('GET /dunshou/fiaDunShouRenYuan')
  await ctrl.players.retry()
  form.palyers = ['u-zhaolei', 'u-wangfang']
  await ctrl.sumbit()
  expect(asked(save)).toEqual({
    taskId: 'gt-1',
    taskName: encodeURI('泉东线外破蹲守'),
    locationName: encodeURI('220kV泉东线007号杆塔'),
    dundianRange: '2',
    userId: 'u-liwei',
    userName: encodeURI('李伟'),
    tel: '13805311001',
    dundianType: '1',
    objectId: 'l-qd-007',
    companyId: 'c-jn',
    sender: 'u-wangfang',
    deptId: 'o-1',
    palyers: 'u-wangfang,u-zhaolei,',
  })
  expect(shownScreen()?.name).toBe('dunShouTask')
  expect(guarding(client.world).points.at(-1)).toMatchObject({
    userId: 'u-liwei',
    locationName: '220kV泉东线007号杆塔',
    players: ['u-wangfang', 'u-zhaolei'],
  })
})

test('a refused point is said and keeps its form; one whose answer got lost is not made twice', async () => {
  const { ctrl } = await filled()
  answer(save, () => no('保存失败，该蹲守点已存在'))
  await ctrl.sumbit()
  expect(question()?.text).toBe('保存失败，该蹲守点已存在')
  expect(shownScreen()?.name).toBe('renwupaifa')
  await tapQuestion('确定')

  loseAnswers(save)
  await ctrl.sumbit().catch(() => {})
  answer(save)
  expect(await saveUnlisted('GET /dunshou/findolvuDundianLocationList', ctrl.sumbit)).toBe('先做别的')
  await ctrl.sumbit()
  expect(askedAll(save)).toHaveLength(2)
  expect(asked(save)?.palyers).toBe('')
  expect(shownScreen()?.name).toBe('dunShouTask')
})

test('where the server lists no more of a point than its name, the user says whether it is the one that got no answer', async () => {
  const { ctrl } = await filled()
  loseAnswers(save)
  await ctrl.sumbit().catch(() => {})
  answer(save)
  const { locationName } = ctrl.form
  answer('GET /dunshou/findolvuDundianLocationList', () => [{ id: 'x', locationName }])
  halfAMinutePasses()
  await settled(ctrl.sumbit())
  expect(sheet()).toEqual([`是：${locationName}`, '不是，再次提交', '先做别的'])
  expect(askedAll(save)).toHaveLength(1)
})

async function taskForm() {
  goto('dunShouTask')
  goto('dunShouTaskAdd')
  const ctrl = await opened(dunShouTaskAddCtrl)
  const { form, fields } = ctrl
  form.taskName = '元旦保电'
  for (const [key, label] of [
    ['themeId', '重要活动保电蹲守'],
    ['dundianType', '重点杆塔'],
    ['dundianLevel', '一级'],
    ['taskType', '保电'],
    ['shootLimit', '允许'],
  ])
    await choose(fields, form, key, label)
  return ctrl
}

test('a task wants a rule; without cars it names none', async () => {
  const ctrl = await taskForm()
  const { form } = ctrl
  await ctrl.sumbit()
  expect(toasts()).toEqual(['请选择蹲守规则！'])
  form.rules = ['gr-3', 'gr-1']
  await ctrl.sumbit()
  const sent = asked('POST /dunshou/insertDunShouTask')!
  expect(sent).toMatchObject({ taskName: '元旦保电', reluIds: 'gr-1,gr-3,', deptId: 'o-1', companyId: 'c-jn' })
  expect('carIds' in sent).toBe(false)
  expect(shownScreen()?.name).toBe('dunShouTask')
})

test('a task that never arrived is not taken for an earlier one of the same name', async () => {
  const first = await taskForm()
  first.form.rules = ['gr-1']
  await first.sumbit()
  const ctrl = await taskForm()
  ctrl.form.rules = ['gr-1']
  answer('POST /dunshou/insertDunShouTask', silence)
  await ctrl.sumbit().catch(() => {})
  halfAMinutePasses()
  await settled(ctrl.sumbit())
  expect(sheet()).toEqual(['是：元旦保电', '不是，再次提交', '先做别的'])
})

test('a position whose robot was bound without an answer asks for no other', async () => {
  const ctrl = await opened(robotPostionCtrl)
  const [position, ...others] = ctrl.rows
  answer('GET /dunshou/bindRobot', (...sent) => {
    void robots['GET /dunshou/bindRobot'](...sent)
    return silence()
  })
  await tapButton(ctrl.actions(position), '绑定')
  await tapSheet('蹲守机器人一号')
  await tapQuestion('确认')
  await settled()
  expect(ctrl.rows).toEqual(others)
})

test('a robot is bound to a position, which then leaves the list; a refusal leaves it there', async () => {
  const ctrl = await opened(robotPostionCtrl)
  expect(asked('GET /dunshou/findRobotPostion')).toEqual({
    longitudeGps: '117.05',
    latitudeGps: '36.66',
    boundStatus: '1',
  })
  const before = ctrl.rows.length
  const bind = async () => {
    await tapButton(ctrl.actions(ctrl.rows[0]), '绑定')
    await tapSheet('蹲守机器人一号')
    expect(question()).toMatchObject({ title: '设备绑定', text: '是否绑定？' })
    await tapQuestion('确认')
  }
  answer('GET /dunshou/bindRobot', () => no('绑定失败'))
  await bind()
  expect(question()?.text).toBe('绑定失败')
  expect(ctrl.rows).toHaveLength(before)
  await tapQuestion('确定')
  answer('GET /dunshou/bindRobot', () => yes())
  await bind()
  expect(ctrl.rows.length).toBe(before - 1)

  await ctrl.show('2')
  await settled(ctrl.open(ctrl.rows[0]))
  expect(asked('GET /dunshou/unbindRobotList')).toEqual({ boundStatus: '2', postionId: ctrl.rows[0].id })
  feedback.sheets.at(-1)!.choose(undefined)
})
