import { beforeEach, expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { change, fill } from '@/kit/form/fields'
import { tapChoice } from '../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  holdAnswers,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapSheet,
} from '../../../../test/client'
import { open } from '../../../../test/forms'
import { getTowerListByLineId } from '../lines'
import { dispatchDetectionTaskCtrl } from './dispatchDetectionTask'
import { dispatchForm, type DispatchScreen } from './dispatchForm'
import { xdDetectionTaskCtrl } from './xdDetectionTask'

const save = 'POST /olvuXjKpiTask/saveTask'
beforeEach(() => void signIn('wangfang'))
const lastNotice = () => feedback.overlays.at(-1)?.text
async function choose({ firstFields, nextFields, form }: DispatchScreen, key: string, text: string) {
  await settled(
    fill(
      [...firstFields, ...nextFields].find(field => field.key === key)!,
      form,
    ),
  )
  await tapChoice(text)
}
/** Fills the form in the order in which it asks. */
async function filledIn() {
  const screen = openScreen(dispatchDetectionTaskCtrl).ctrl
  const { form } = screen
  const steps = {
    '请选择项目！': () => choose(screen, 'kpiId', '接点测温'),
    '请选择班组！': () => choose(screen, 'deptId', '输电运维一班'),
    '请选择执行人！': () => form.executors.push('u-wangfang', 'u-liwei'),
    '请选择日期！': () => (form.dispatcheDateStr = '2027-01-05'),
    '请选择线路！': () => choose(screen, 'lineId', '220kV泉东线'),
    '请选择杆塔！': () => form.towers.push('l-qd-009', 'l-qd-007'),
  }
  for (const [text, mend] of Object.entries(steps)) {
    await screen.submit()
    expect(lastNotice()).toBe(text)
    await mend()
  }
  return screen
}

test('a task goes out with its texts encoded, and namesakes both named', async () => {
  client.world.person('u-liwei')!.empName = '王芳'
  const { form, submit } = await filledIn()
  Object.assign(form, { taskName: '冬季测温', remarks: ' ' })
  await submit()
  expect(asked(save)).toEqual({
    kpiId: 'k-cw',
    deptId: 'o-1',
    executiverId: 'u-wangfang,u-liwei',
    executiverName: encodeURI('王芳,王芳'),
    dispatcheDateStr: '2027-01-05',
    lineId: 'l-qd',
    towerIds: 'l-qd-009,l-qd-007',
    taskName: encodeURI('冬季测温'),
    remarks: '',
  })
  expect(shownScreen()?.name).toBe('index')
})

test('a refusal keeps the form; another team or line empties what hangs on it, and the same one does not', async () => {
  const screen = await filledIn()
  answer(save, () => ({ flag: '保存失败' }))
  await screen.submit()
  expect(question()?.text).toBe('保存失败')
  expect(shownScreen()).toBeUndefined()
  await choose(screen, 'deptId', '输电运维一班')
  await choose(screen, 'lineId', '220kV泉东线')
  expect(screen.form).toMatchObject({ executors: ['u-wangfang', 'u-liwei'], towers: ['l-qd-009', 'l-qd-007'] })
  await choose(screen, 'deptId', '输电运维二班')
  expect(screen.userList.rows.map(user => user.label)).toEqual(['赵磊', '杨帆'])
  answer('GET /olvuXjKpiTask/getTowerListByLineId', () => ({ status: '0' }))
  await choose(screen, 'lineId', '110kV东山线')
  expect(lastNotice()).not.toBe('该线路下没有杆塔！')
  answer('GET /olvuXjKpiTask/getTowerListByLineId', () => ({ status: '1' }))
  await choose(screen, 'lineId', '220kV泉东线')
  expect(screen.form.executors).toEqual([])
  expect(screen.form.towers).toEqual([])
  expect(lastNotice()).toBe('该线路下没有杆塔！')
})

test('a task whose answer got lost is given out again only when the user says so, if no list shows it', async () => {
  answer('GET /olvuXjKpiTask/getDetectionList', () => ({ t: [] }))
  const { submit } = await filledIn()
  loseAnswers(save, failure)
  await expect(submit()).rejects.toThrow()
  answer(save)
  await tapSheet('再查一次')
  expect(askedAll(save)).toHaveLength(1)
  expect(shownScreen()).toBeUndefined()
  await tapSheet('没有成功，再次提交')
  expect(askedAll(save)).toHaveLength(2)
  expect(shownScreen()?.name).toBe('index')
})

test('a task that never arrived does not pass for the part of it that a colleague has given out meanwhile', async () => {
  const { submit } = await filledIn()
  const good = client.answers[save]
  answer(save, (params, ...rest) => (good({ ...params, towerIds: 'l-qd-009' }, ...rest), failure()))
  await expect(submit()).rejects.toThrow()
  answer(save, good)
  await tapSheet('再查一次')
  await tapSheet('没有成功，再次提交')
  expect(asked(save)).toMatchObject({ towerIds: 'l-qd-009,l-qd-007' })
  expect(askedAll(save)).toHaveLength(2)
})

test('a task that never arrived does not pass for one of last month, which the server had not told of', async () => {
  const { submit } = await filledIn()
  const lastMonth = ['l-qd-009', 'l-qd-007'].map(towerId => ({ id: `old ${towerId}`, kpiId: 'k-cw', towerId }))
  let times = 0
  answer('GET /olvuXjKpiTask/getDetectionList', () => (times++ ? { t: lastMonth } : failure()))
  answer(save, failure)
  await expect(submit()).rejects.toThrow()
  await tapSheet('再查一次')
  expect(shownScreen()).toBeUndefined()
  expect(sheet()).toContain('没有成功，再次提交')
})

test('a task whose answer got lost is remembered in a form that is opened for more warnings', async () => {
  const saveDetections = 'POST /olvuDetectionWarn/saveTask'
  async function dispatchAt(towerIds: string) {
    const jcTaskItme = { kpiId: 'LZJC', deptId: 'o-2', lineId: 'l-qd', towerIds, dispatcheDateStr: '2027-01-05' }
    const params = { item: null, jcTaskItme }
    const screen = { as: 'wangfang', state: 'xdDetectionTask', params, fill() {}, entered() {} } as const
    const { ctrl, close } = await open({ ...screen, open: () => xdDetectionTaskCtrl(params) })
    ctrl.form.executors.push('u-zhaolei')
    await settled(ctrl.submit().catch(() => {}))
    return close
  }
  answer(saveDetections, failure)
  const leaveForm = await dispatchAt('l-qd-001')
  leaveForm()
  await dispatchAt('l-qd-001,l-qd-002')
  expect(sheet()).toContain('没有成功，再次提交')
  expect(askedAll(saveDetections)).toHaveLength(1)
})

test('the towers are those of the latest line, however late the earlier answer comes', async () => {
  const { nextFields, form, towerList } = openScreen(dispatchDetectionTaskCtrl).ctrl
  const key = 'GET /olvuXjKpiTask/getTowerListByLineId'
  const good = client.answers[key]
  let release = () => {}
  answer(key, async (params, ...rest) => {
    if (params.lineId === 'l-qd') await new Promise<void>(resolve => (release = resolve))
    return good(params, ...rest)
  })
  for (const lineId of ['l-qd', 'l-ds']) change(nextFields[1], form, { lineId })
  await settled()
  await settled(release())
  expect(towerList.rows[0].value).toBe('l-ds-001')
})

test('a line without towers is not told over the next screen', async () => {
  const release = holdAnswers('GET /olvuXjKpiTask/getTowerListByLineId', () => ({ status: '1' }))
  const { ctrl, leave } = openScreen(dispatchDetectionTaskCtrl)
  change(ctrl.nextFields[1], ctrl.form, { lineId: 'l-qd' })
  await settled()
  leave()
  await settled(release())
  expect(lastNotice()).toBeUndefined()
})

test('a form of several kinds begins with what is handed over, and sends them in the order of their list', async () => {
  const saved = vi.fn(async () => true)
  const kpis = async () => ['LZJC', 'XGJC', 'ZXJC'].map(value => ({ value, label: value.toLowerCase() }))
  const handed = {
    kpiId: 'ZXJC,LZJC',
    deptId: 'o-2',
    lineId: 'l-qd',
    towerIds: 'l-qd-001,gone',
    dispatcheDateStr: '2027-01-05',
  }
  const kind = { title: '', kpis, several: true, towers: getTowerListByLineId, texts: [], send: saved }
  const { form, submit } = await opened(() => dispatchForm(kind, handed))
  form.executors.push('u-zhaolei')
  form.kpiIds.push('XGJC')
  await submit()
  expect(saved).toHaveBeenCalledWith(
    expect.objectContaining({ ...handed, kpiId: 'LZJC,XGJC,ZXJC', kpiName: 'lzjc,xgjc,zxjc', executiverName: '赵磊' }),
  )
})

test('a task that came back before the choices are there goes out with their names', async () => {
  const users = 'GET /olvuXjKpiTask/getUserListBydeptId'
  answer(users, silence)
  const { form, submit } = openScreen(dispatchDetectionTaskCtrl).ctrl
  Object.assign(form, { kpiId: 'k-cw', deptId: 'o-1', executors: ['u-liwei'], lineId: 'l-qd', towers: ['l-qd-004'] })
  form.dispatcheDateStr = '2027-01-05'
  await settled()
  answer(users)
  await submit()
  expect(asked(save)).toMatchObject({ executiverId: 'u-liwei', executiverName: encodeURI('李伟') })
})
