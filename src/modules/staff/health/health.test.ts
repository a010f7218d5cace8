import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import {
  answer,
  asked,
  askedAll,
  client,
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
  toasts,
} from '../../../../test/client'
import { baseRecords, dayReports } from '../../../../demo/staff/health'
import { getNowDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { goto, lifeKey, resumes, stack } from '@/core/screens'
import { formsLeft } from '@/domain/local/waiting'
import { openDraft } from '@/kit/saving/keptDraft'
import { enterInto } from '@/kit/form/entries'
import { change, enter, visible } from '@/kit/form/fields'
import { baseHealthCtrl } from './baseHealth'
import { dayReportCtrl } from './dayReport'
import examine from './examine.vue'

beforeEach(() => void vi.useFakeTimers())
/** What is said over the screen goes by itself, and the form is free again. */
const read = () => vi.advanceTimersByTimeAsync(1600)
async function finish(work: Promise<unknown>) {
  await settled()
  await read()
  return work
}
const said = () => feedback.overlays.map(one => one.text)
const saves = () => askedAll('POST /sysUserHealth/saveSysUserHealthDay')

async function openReport(item?: string) {
  goto('dayReport', { item })
  const ctrl = await opened(() => dayReportCtrl(item))
  const pickDay = async (createDateStr: string) => {
    change(ctrl.fields[0], ctrl.record, { createDateStr })
    await settled()
  }
  return { ctrl, pickDay }
}

test.each([
  ['12:59', undefined, false],
  ['13:00', undefined, true],
  ['08:00', 'health-u-liwei-1', true],
])('opened at %s (record %s), the afternoon temperature shows: %s', async (clock, item, shows) => {
  vi.setSystemTime(new Date(`2026-12-26T${clock}:00`))
  signIn()
  const { ctrl } = await openReport(item)
  const keys = () => visible(ctrl.fields, ctrl.record).map(({ key }) => key)
  expect(keys().includes('dowmTemperature')).toBe(shows)
  vi.setSystemTime(new Date('2026-12-26T15:00:00'))
  expect(keys().includes('dowmTemperature')).toBe(shows)
})

test('a new report: what is required is said in order, free texts are encoded once more, and it ends in the list', async () => {
  const { id } = signIn()
  const { ctrl } = await openReport()
  const { record } = ctrl
  const steps = [
    ['请选择健康状态！', { healthStatus: '1' }],
    ['请填写共同居住人！', { liveTogether: '父 母', upTemperature: '36 4' }],
    ['请选择共同居住人健康状态！', { liveTogetherHealth: '1' }],
  ] as const
  for (const [text, next] of steps) {
    await settled(ctrl.submit())
    expect(said().at(-1)).toEqual(text)
    expect(saves()).toEqual([])
    await read()
    enterInto(record, next)
  }
  await finish(ctrl.submit())
  expect(asked('POST /sysUserHealth/saveSysUserHealthDay')).toMatchObject({
    id: '',
    userId: id,
    createDateStr: getNowDate(),
    liveTogether: encodeURI('父 母'),
    upTemperature: '36 4',
    remark: '',
  })
  expect(Object.keys(saves()[0].params)).toHaveLength(20)
  expect(shownScreen()).toMatchObject({ name: 'sysUserHealthDayList', params: { item: id } })
})

test('a loaded report never overwrites that of another day', async () => {
  signIn()
  const [yesterday, before] = dayReports(client.world).filter(one => one.userId === 'u-liwei')
  const { ctrl, pickDay } = await openReport(yesterday.id)
  await pickDay(before.createDateStr)
  expect(said()).toEqual(['只能上报新的数据！'])
  await settled(ctrl.submit())
  expect(said().at(-1)).toBe(`请在${before.createDateStr}上报中修改！`)
  expect(saves()).toEqual([])
  await read()

  // without an answer about the day nothing is sent, and the next tap asks again
  const check = 'GET /sysUserHealth/getUserHealthDay'
  answer(check, silence)
  await pickDay('2026-01-05')
  await expect(ctrl.submit()).rejects.toThrow()
  expect(saves()).toEqual([])
  answer(check, () => ({}))
  await finish(ctrl.submit())
  // the temperatures were those of the loaded day
  expect([said(), saves()]).toEqual([[], []])
  await finish(ctrl.submit())
  expect(saves()).toMatchObject([{ params: { id: '', createDateStr: '2026-01-05', upTemperature: '' } }])
})

test("a report of this morning does not take along yesterday's temperatures", async () => {
  vi.setSystemTime(new Date('2026-12-26T08:00:00'))
  signIn()
  const [yesterday] = dayReports(client.world).filter(one => one.userId === 'u-liwei')
  answer('GET /sysUserHealth/getUserDayHealthByUserId', () => ({ t: { ...yesterday } }))
  const { ctrl, pickDay } = await openReport()
  await pickDay('2026-12-26')
  await finish(ctrl.submit())
  expect(saves()).toMatchObject([{ params: { id: '', upTemperature: '', dowmTemperature: '' } }])
})

test.each([
  ['上报昨天', { createDateStr: '2030-03-01', upTemperature: '36.5', dowmTemperature: '38.1' }],
  ['上报今天', { createDateStr: '2030-03-02', upTemperature: '36.2', dowmTemperature: '' }],
])(
  "yesterday evening's report that is sent in the morning has the temperatures of its day: %s",
  async (button, sent) => {
    vi.setSystemTime(new Date('2030-03-01T20:00:00'))
    signIn()
    dayReports(client.world).splice(0)
    answer('GET /sysUserHealth/getUserDayHealthByUserId', () => ({}))
    goto('dayReport', {})
    const evening = openScreen(() => dayReportCtrl(), stack.at(-1)!.life)
    await settled()
    const field = (key: string) => evening.ctrl.fields.find(one => one.key === key)!
    const entered = { healthStatus: '1', liveTogether: '无', liveTogetherHealth: '1' }
    for (const [key, text] of Object.entries({ ...entered, upTemperature: '36.5', dowmTemperature: '38.1' }))
      enter(field(key), evening.ctrl.record, text)
    client.network = 'none'
    await settled(evening.ctrl.submit().catch(() => {}))
    evening.leave()

    client.network = 'wifi'
    vi.setSystemTime(new Date('2030-03-02T08:00:00'))
    openDraft(formsLeft()[0])
    const { ctrl } = openScreen(() => dayReportCtrl(), stack.at(-1)!.life)
    await settled()
    expect(visible(ctrl.fields, ctrl.record)).toHaveLength(ctrl.fields.length)
    const submitted = ctrl.submit()
    await settled()
    await tapSheet(button)
    await finish(submitted)
    if (button === '上报今天') {
      expect(saves()).toEqual([])
      enter(field('upTemperature'), ctrl.record, '36.2')
      await finish(ctrl.submit())
    }
    expect(saves().at(-1)?.params).toMatchObject(sent)
  },
)

test.each([
  ['上报今天', { id: '', createDateStr: '2026-12-26', dowmTemperature: '' }],
  ['修改昨天的上报', { id: 'health-u-liwei-1', createDateStr: '2026-12-25', dowmTemperature: '36.6' }],
])("where the server opens the form on yesterday's report, the user says what he means: %s", async (button, sent) => {
  vi.setSystemTime(new Date('2026-12-26T08:00:00'))
  signIn()
  const stored = dayReports(client.world).find(one => one.id === 'health-u-liwei-1')!
  stored.createDateStr = '2026-12-25'
  answer('GET /sysUserHealth/getUserDayHealthByUserId', () => ({ t: { ...stored } }))
  const { ctrl } = await openReport()
  expect(visible(ctrl.fields, ctrl.record).map(({ key }) => key)).not.toContain('dowmTemperature')
  enter(
    ctrl.fields.find(({ key }) => key === 'upTemperature')!,
    ctrl.record,
    '37.9',
  )
  await settled(ctrl.submit())
  await settled(feedback.sheets[0].choose(undefined))
  expect(saves()).toEqual([])
  const submitted = ctrl.submit()
  await settled()
  await tapSheet(button)
  await finish(submitted)
  expect(saves()).toMatchObject([{ params: { ...sent, upTemperature: '37.9' } }])
})

test('an empty report that was left open overnight is one of today; a begun and a stored one keep their day', async () => {
  const evening = '2026-12-26'
  vi.setSystemTime(new Date(`${evening}T20:00:00`))
  signIn()
  const [stored] = dayReports(client.world)
  stored.createDateStr = evening
  answer('GET /sysUserHealth/getUserDayHealthByUserId', () => ({}))
  const forms = [await openReport(), await openReport(), await openReport(stored.id)]
  enterInto(forms[1].ctrl.record, { dowmTemperature: '36.8' })
  vi.setSystemTime(new Date('2026-12-27T07:00:00'))
  resumes.tell()
  expect(forms.map(({ ctrl }) => ctrl.record.createDateStr)).toEqual(['2026-12-27', evening, evening])
  await settled(forms[1].ctrl.submit())
  expect(sheet()).toEqual(['上报今天', '上报昨天'])
})

test("yesterday's report, left open overnight, is not written over by what is typed in the morning", async () => {
  vi.setSystemTime(new Date('2026-12-26T20:00:00'))
  signIn()
  const [stored] = dayReports(client.world)
  const latest = 'GET /sysUserHealth/getUserDayHealthByUserId'
  answer(latest, () => ({ t: { ...stored, createDateStr: '2026-12-26' } }))
  const { ctrl } = await openReport()
  answer(latest, silence)
  vi.setSystemTime(new Date('2026-12-27T07:00:00'))
  await settled(resumes.tell())
  // without signal nobody knows whether today has a report already
  expect(ctrl.state).toMatchObject({ ready: false, failed: true })
  answer(latest, () => ({}))
  await ctrl.state.again()
  enterInto(ctrl.record, { healthStatus: '1', liveTogether: '无', liveTogetherHealth: '1', upTemperature: '36.1' })
  await finish(ctrl.submit())
  expect(saves()).toMatchObject([{ params: { id: '', createDateStr: '2026-12-27', dowmTemperature: '' } }])
})

test('back from the list, the form shows what was amended there, and keeps what was typed here', async () => {
  signIn()
  const stored = dayReports(client.world).find(one => one.userId === 'u-liwei')!
  answer('GET /sysUserHealth/getUserDayHealthByUserId', () => ({ t: { ...stored } }))
  const { ctrl, show } = openScreen(() => dayReportCtrl())
  await settled()
  stored.upTemperature = '37.8'
  // what was emptied there is left out of the answer
  delete (stored as Record<string, unknown>).address
  await settled(show())
  expect(ctrl.record).toMatchObject({ upTemperature: '37.8', address: undefined })
  show()
  // also while the form is being loaded again
  ctrl.record.upTemperature = '36.9'
  await settled()
  await settled(show())
  expect(ctrl.record.upTemperature).toBe('36.9')
})

test('a refusal without a word is said; a report whose answer got lost is not doubled', async () => {
  signIn()
  const { ctrl } = await openReport()
  enterInto(ctrl.record, { healthStatus: '1', liveTogether: '无', liveTogetherHealth: '1' })
  const key = 'POST /sysUserHealth/saveSysUserHealthDay'
  for (const [reply, text] of [
    [{ status: '1' }, '上报失败，请重试！'],
    [{ t: '保存失败，数据库忙' }, '保存失败，数据库忙'],
  ] as const) {
    answer(key, () => reply)
    await settled(ctrl.submit())
    expect(said()).toEqual([text])
    await read()
    expect(shownScreen()?.name).toBe('dayReport')
  }

  const before = dayReports(client.world).length
  loseAnswers(key)
  await expect(ctrl.submit()).rejects.toThrow()
  answer(key)
  await finish(ctrl.submit())
  expect(dayReports(client.world)).toHaveLength(before + 1)
  expect(dayReports(client.world).at(-1)).toMatchObject({ liveTogether: '无' })
})

test('a day that was reported from another phone meanwhile is not reported twice unasked', async () => {
  const { id: userId } = signIn()
  const ctrl = await opened(() => dayReportCtrl())
  Object.assign(ctrl.record, { healthStatus: '1', liveTogether: '父母', liveTogetherHealth: '1' })
  const reports = dayReports(client.world)
  reports.push({ id: 'other', userId, createDateStr: ctrl.record.createDateStr! } as (typeof reports)[number])
  const before = reports.length
  await settled(ctrl.submit())
  expect(await tapQuestion('取消')).toBe('今天已有健康上报，仍要提交吗？')
  expect(reports).toHaveLength(before)
})

test('a base record in which nothing is filled in is not filed', async () => {
  signIn('zhouqiang')
  const ctrl = await opened(() => baseHealthCtrl('u-zhouqiang', false))
  await finish(ctrl.submit())
  expect(askedAll('POST /sysUserHealth/saveSysUserHealth')).toEqual([])
})

test.each([
  ['who has no record yet makes his first one, whatever status that is said with', { status: '1', t: null }, 1],
  ['a refusal makes no blank record', { flag: '查询失败' }, 0],
])('%s', async (_, reply, saved) => {
  signIn()
  answer('GET /sysUserHealth/getUserHealthByUserId', () => reply)
  const ctrl = await opened(() => baseHealthCtrl('u-liwei', false))
  enterInto(ctrl.record, { healthStatus: '1' })
  await finish(ctrl.submit())
  expect(askedAll('POST /sysUserHealth/saveSysUserHealth')).toHaveLength(saved)
})

test('the review status is the reviewer’s: the user’s own save does not carry it', async () => {
  signIn()
  const own = await opened(() => baseHealthCtrl('u-liwei', false))
  expect(own.record).toMatchObject({ inTimeStr: '2026-12-20', shenheStatus: '0' })
  enterInto(own.record, { shenheStatus: '1' })
  await finish(own.submit())
  expect(asked('POST /sysUserHealth/saveSysUserHealth')).not.toHaveProperty('shenheStatus')

  signIn('wangfang')
  const review = await opened(() => baseHealthCtrl('u-liwei', true))
  enterInto(review.record, { shenheStatus: '1' })
  // the user has corrected his record meanwhile: the reviewer reads it before he approves of it
  const stored = () => baseRecords(client.world).get('u-liwei')!
  stored().beforeInFever = '1'
  await finish(review.submit())
  expect(stored().shenheStatus).toBe('0')
  expect(review.record.beforeInFever).toBe('1')
  expect(await tapQuestion('确定')).toBe('该记录刚被修改（入场前发热），请核对后重新提交')
  await finish(review.submit())
  expect(question()).toBeUndefined()
  expect(stored()).toMatchObject({ shenheStatus: '1', userType: '1' })

  const scanNext = vi.fn()
  await opened(() => baseHealthCtrl('WZ-2026-0001', true, scanNext))
  expect(await tapQuestion('确定')).toBe('没有找到该人员的健康基础信息，请核对二维码')
  expect(scanNext).toHaveBeenCalledOnce()
})

test('what is decided on somebody whose code was scanned leads back to him', async () => {
  signIn('wangfang')
  goto('index')
  goto('examine')
  const page = document.createElement('div')
  const app = createApp(examine, { params: {} })
  app.provide(lifeKey, stack.at(-1)!.life).mount(page)
  onTestFinished(() => app.unmount())
  client.script['BarcodeScanner scan'] = { text: 'u-liwei' }
  page.querySelector<HTMLElement>('.screen-foot button')!.click()
  await settled()
  expect(shownScreen()).toEqual({ name: 'examine', params: { item: 'u-liwei' } })
})

test('a reviewer is told once why his decision has not gone out', async () => {
  signIn('wangfang')
  const ctrl = await opened(() => baseHealthCtrl('u-liwei', true))
  enterInto(ctrl.record, { shenheStatus: '1' })
  answer('GET /sysUserHealth/getUserHealthByUserId', () => ({ flag: '查询失败' }))
  await settled(ctrl.submit())
  expect([...toasts(), ...feedback.overlays.map(({ text }) => text)]).toEqual(['提交失败，请重试！'])
})

test.each([
  ['不通过', '审核状态刚被修改为“不通过”，请核对后重新提交'],
  [undefined, '审核状态刚被修改，请核对后重新提交'],
])('a reviewer reads what another has decided meanwhile before he decides against it: %s', async (name, text) => {
  signIn('wangfang')
  if (!name) answer('GET /user/getDictByValue', silence)
  const ctrl = await opened(() => baseHealthCtrl('u-liwei', true))
  enterInto(ctrl.record, { shenheStatus: '1' })
  const stored = () => baseRecords(client.world).get('u-liwei')!
  stored().shenheStatus = '2'
  await finish(ctrl.submit())
  expect(question()?.text).toBe(text)
  expect(stored().shenheStatus).toBe('2')
  await tapQuestion('确定')
  await finish(ctrl.submit())
  expect(stored().shenheStatus).toBe('1')
})
