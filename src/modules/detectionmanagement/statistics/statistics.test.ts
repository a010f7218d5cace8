import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { resumes } from '@/core/screens'
import type { KindCode } from '@/domain/detection/kinds'
import { standardKinds } from '@/domain/detection/standardKinds'
import { change, fill } from '@/kit/form/fields'
import { no, yes } from '../../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  opened,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { detectRwTjCtrl, doneShare } from './detectRwTj'
import { detectRwTjListCtrl } from './detectRwTjList'
import { detectRwXlTjCtrl } from './detectRwXlTj'
import { detectTjCtrl } from './detectTj'
import { presetOf } from './rateRows'
import { resultListCtrl } from './resultList'

const [sum, stations, items, lines] = ['Sum', 'Yjz', 'Xm', 'Xl'].map(
  name => `GET /olvuXjKpiTask/get${name}Data${name === 'Sum' ? '' : 'List'}`,
)
const tasks = 'POST /olvuXjKpiTask/listForTj'
const all = 'GET /olvuDetectionTj/getAllData'
const [newYear, today] = ['2026-01-01', '2026-11-20']
const year = { beginCreateDate: newYear, endCreateDate: today }
beforeEach(() => {
  vi.setSystemTime(`${today}T10:00:00`)
  signIn('liuyang')
})
/** Answers the bounds of the picker that is open. */
async function pickDay(day: string) {
  await settled()
  const { props, done } = feedback.popups.at(-1)!
  await settled(done(day))
  return [props.min, props.max]
}

test.each([
  [0, 0, '0.00%'],
  [1, 2, '33.33%'],
  [2, 1, '66.67%'],
])('%i done and %i in progress are %s', (ywc, wwc, share) => {
  expect(doneShare({ ywc, wwc })).toBe(share)
})

test('several stations are listed; of a single one its kinds of detection are; a refusal lists neither', async () => {
  const { list, loadRwTjData } = await opened(detectRwTjCtrl)
  expect(list.rows.map(one => one.subject)).toEqual(['station', 'station'])
  expect(asked(items)).toBeUndefined()
  answer(stations, () => no('无权查看', '0'))
  await loadRwTjData()
  expect(list.rows).toEqual([])
  expect(question()!.text).toBe('无权查看')
  expect(asked(items)).toBeUndefined()
  answer(stations, () => yes([{ deptId: 'o-1' }], '1'))
  await loadRwTjData()
  expect(list.rows[0].subject).toBe('item')
  expect(asked(items)).toEqual({ ...year, userId: 'u-liuyang' })
})

test('a period goes down to a station and its tasks, and is published only on the way', async () => {
  const top = await opened(detectRwTjCtrl)
  void top.period.openEndDatePicker()
  expect(await pickDay('2026-10-31')).toEqual([newYear, today])
  const chosen = { ...year, endCreateDate: '2026-10-31' }
  expect(asked(sum)).toMatchObject(chosen)
  expect(asked(stations)).toMatchObject(chosen)
  expect(context.jcRwEndCreateDate).toBeUndefined()

  top.gotoYjzRwTj({ deptId: 'o-2', deptName: '二班' })
  const station = await opened(() => detectRwTjCtrl(shownScreen()!.params))
  expect(station.title).toBe('二班巡视统计')
  expect(context.jcRwBeginCreateDate).toEqual(newYear)
  expect(context.jcRwEndCreateDate).toBe('')
  for (const request of [sum, items]) expect(asked(request)).toMatchObject({ ...chosen, deptId: 'o-2' })

  station.gotoRwTjDetail({ rwTjDeptId: 'o-1', rwTjStatus: '1' })
  const list = await opened(() => detectRwTjListCtrl(shownScreen()!.params))
  const unset = { voltageGrade: '', lineId: '', kpiId: '', pageNo: '1', pageSize: '8' }
  expect(asked(tasks)).toEqual({ ...unset, ...chosen, deptId: 'o-2', status: '1' })
  expect(list.filter!.summary()).toBe('二班 · 已完成 · 2026-01-01 至 2026-10-31')
  await settled(list.filter!.reset())
  expect(asked(tasks)).toEqual({ ...unset, ...year, deptId: '', status: '' })
})

test('figures until today end today on the next day too, where they stand open and where they are opened anew', async () => {
  const top = await opened(detectRwTjCtrl)
  top.gotoXlRwTj()
  vi.setSystemTime('2026-11-21T08:00:00')
  await settled(resumes.tell())
  const tomorrow = { ...year, endCreateDate: '2026-11-21' }
  expect(asked(sum)).toMatchObject(tomorrow)
  await opened(detectRwXlTjCtrl)
  expect(asked(lines)).toMatchObject(tomorrow)
})

test('a refused sum leaves the last one, under its own period; the rows of that period go', async () => {
  answer(sum, () => yes({ ywc: '1', wwc: '2' }, '1'))
  const top = await opened(detectRwTjCtrl)
  answer(sum, () => no('统计失败'))
  answer(stations, silence)
  expect(top.list.rows).not.toEqual([])
  void top.period.openBeginDatePicker()
  await pickDay('2026-06-01')
  expect(top.list).toMatchObject({ rows: [], failed: true })
  expect(top.sum.value).toEqual({ ywc: 1, wwc: 2, period: `${newYear} 至 ${today}` })
  expect(question()!.text).toBe('统计失败')
})

test('the lines are asked for with their filter from the first search on, and a reset forgets the period', async () => {
  context.jcRwBeginCreateDate = '2026-05-01'
  const { screen, gotoRwTjDetail } = await opened(() => detectRwXlTjCtrl({ yjzRwItem: { deptId: 'o-1' } }))
  const filter = screen.filter!
  expect(asked(lines)).toEqual({ ...year, beginCreateDate: '2026-05-01', userId: 'u-liuyang', deptId: 'o-1' })
  await settled(filter.reset())
  expect(asked(lines)).not.toHaveProperty('pageSize')
  filter.form.beginCreateDate = '2026-05-01'
  filter.form.lineIds = 'l-qd,l-ds'
  await filter.search()
  expect(asked(lines)).toMatchObject({ lineIds: 'l-qd,l-ds', voltageGrade: '', pageNo: '1', pageSize: '8' })

  change(filter.conditions[0], filter.form, { voltageGrade: '220' })
  await filter.search()
  expect(asked(lines)).toMatchObject({ voltageGrade: '220' })
  expect(asked(lines)!.lineIds, 'those of another grade').toBeFalsy()

  void fill(filter.conditions.at(-1)!, filter.form)
  expect(await pickDay('2026-07-01')).toEqual(['2026-05-01', today])
  gotoRwTjDetail(presetOf(screen.rows[0], 'line')!)
  await opened(() => detectRwTjListCtrl(shownScreen()!.params))
  expect(asked(tasks)).toMatchObject({ lineId: 'l-qd', deptId: 'o-1', endCreateDate: '2026-07-01' })
  await settled(filter.reset())
  expect(asked(lines)).toMatchObject(year)
  expect(asked(lines)!.lineIds).toBeFalsy()
})

test('lines that fill the page of a search are followed by the next, until one brings nothing new', async () => {
  const { screen } = await opened(() => detectRwXlTjCtrl())
  const all = Array.from({ length: 11 }, (_, at) => ({ lineId: `l-${at}` }))
  answer(lines, ({ pageNo }) => yes(all.slice(Number(pageNo) * 8 - 8, Number(pageNo) * 8), '1'))
  await screen.filter!.search()
  await screen.list.loadMore()
  expect(screen.rows.length).toBe(11)
  expect(screen.list.more).toBe(false)
  // one that knows no pages
  answer(lines, () => yes(all.slice(0, 8), '1'))
  await screen.restart()
  for (let turn = 0; turn < 4; turn++) await screen.list.loadMore()
  expect(screen.rows.length).toBe(8)
  expect(screen.list.more).toBe(false)
})

test('counts that come as text are added up, and stay when an answer has none', async () => {
  answer(all, () => yes({ LZJC: { hgsl: '3', bhgsl: '2' }, YHMDJC: { zsl: 7 } }, '1'))
  const screen = await opened(detectTjCtrl)
  for (const reply of [{ status: '1' }, no('统计失败', '0')]) {
    answer(all, () => reply)
    await screen.pull().catch(() => {})
  }
  const middle = (code: string) => screen.rows.find(card => card.code === code)!.chart.title
  expect(['LZJC', 'YHMDJC', 'HWJC'].map(middle)).toMatchObject([{ text: '5' }, { text: '7' }, { text: '0' }])
  expect(question()!.text).toBe('统计失败')
})

test("a list opens with the conditions of the charts, and what it makes of them is no other list's", async () => {
  const { filter, rows, open: tap, actions } = await opened(detectTjCtrl)
  Object.assign(filter!.form, { lineId: 'l-qd', beginDetectDate: '2026-03-01' })
  await filter!.search()
  filter!.reset()
  expect(askedAll(all)).toHaveLength(2)
  async function list(code: KindCode, type?: '2') {
    const card = rows.find(row => row.code === code)!
    await (type ? tapButton(actions(card), '交跨台账') : tap(card))
    return opened(() => resultListCtrl({ ...shownScreen()!.params, code }))
  }

  const earthing = await list('GPJDDZCL')
  const key = 'POST /olvuDetectionTj/jddzclList'
  expect(asked(key)).toMatchObject({ lineId: 'l-qd', beginDetectDate: '2026-03-01', examineTimeStart: '2026-03-01' })
  await settled(earthing.filter!.reset())
  expect(asked(key)).toMatchObject({ lineId: '', beginDetectDate: '2026-03-01', examineTimeStart: newYear })

  expect((await list('JKJC', '2')).title).toBe('交跨台账')
  expect(asked('GET /olvuDetectionJcky/getJckyDetailPage')).toMatchObject({ lineId: 'l-qd', type: '2' })
})

test.each<[KindCode, string, string[], string?]>([
  ['XGJC', 'POST /olvuDetectionTj/xgjcList', ['conclusion'], '合格'],
  ['HWJC', 'POST /olvuDetectionTj/hwjcList', ['conclusion'], '正常'],
  ['GPJDDZCL', 'POST /olvuDetectionTj/jddzclList', ['gaugeflag'], '合格'],
  ['JKJC', 'GET /olvuDetectionJcky/getJckyrecordDetailPage', ['ifhg'], '不合格'],
  ...Object.entries(standardKinds).map(([code, { family, results }]): [KindCode, string, string[]] => [
    code as KindCode,
    `POST /olvuDetectionTj/${family.toLowerCase()}List`,
    results.map(([key]) => key),
  ]),
])('the list of %s asks %s for this year, and names its results', async (code, key, fields, result) => {
  const screen = await opened(() => resultListCtrl({ code }))
  const [begin, end] =
    code === 'GPJDDZCL' ? ['examineTimeStart', 'examineTimeEnd'] : ['beginDetectDate', 'endDetectDate']
  const unset = ['voltageGrade', 'lineId', 'officeId', 'kpiId', 'isNew', ...fields].map(name => [name, ''])
  expect(asked(key)).toEqual({
    ...Object.fromEntries(unset),
    [begin]: newYear,
    [end]: today,
    pageNo: '1',
    pageSize: '8',
  })
  const row: { [member: string]: unknown } = { ...screen.rows[0] }
  expect(screen.look(row).right).toBe(result ?? row[`${fields.at(-1)}Str`])
})

test('only the refusal of a first page is told', async () => {
  const screen = await opened(() => resultListCtrl({ code: 'LZJC' }))
  answer('POST /olvuDetectionTj/lzjcList', () => no('系统繁忙'))
  await screen.list.loadMore()
  expect(screen.rows.length).toBe(8)
  expect(question()).toBeUndefined()
  await screen.pull()
  expect(screen.rows).toEqual([])
  expect(question()!.text).toBe('系统繁忙')
})
