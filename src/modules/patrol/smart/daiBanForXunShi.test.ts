import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { saveSetting } from '@/core/locals'
import { answer, asked, askedAll, openScreen, question, settled, shownScreen, signIn } from '../../../../test/client'
import { patrolKindOf } from '@/domain/towers/patrolEntry'
import { daiBanForXunShiCtrl, type ToDoEdition, type ToDoRow } from './daiBanForXunShi'

const url = 'GET /xunshi/chooseTowerForDaiBan'
const row = (more: Partial<ToDoRow> = {}) =>
  ({ id: 't-1', towerName: '001', objType: '1', opstatus: '-1', ...more }) as ToDoRow
beforeEach(() => void signIn('liwei'))
async function open(edition: ToDoEdition = 'daiBanForXunShiUpgrades') {
  const screen = openScreen(() => daiBanForXunShiCtrl(edition))
  await settled()
  return { ...screen, ...screen.ctrl }
}

test('the list grows by pages of six around one position, and is asked for again after a patrol', async () => {
  const rows = Array.from({ length: 12 }, (_, index) => row({ id: `t-${index}` }))
  answer(url, ({ currentPage }) => ({ t: rows.slice(Number(currentPage) * 6 - 6, Number(currentPage) * 6) }))
  const page = await open()
  expect(page.list).toMatchObject({ rows: { length: 6 }, more: true })
  await page.list.loadMore()
  await page.list.loadMore()
  expect(page.list).toMatchObject({ rows: { length: 12 }, more: false })
  expect(asked(url)).toMatchObject({ longitudeBaidu: '117.05', latitudeBaidu: '36.66', pageNum: '6' })
  expect(askedAll('GET /Location/getPosition')).toHaveLength(1)
  page.gotoQianDao(page.list.rows[0])
  rows[0].opstatus = '2'
  page.cover()
  await settled(page.show())
  expect(page.list.rows[0].opstatus).toBe('2')
})

test('the counts of the tabs are the to-do count of the home', async () => {
  answer('POST /backLog/getDaiBanShuLiang', () => ({
    status: '1',
    t: { taskNum: '4', defectsNum: 1, dangerNum: 2, recordNum: 3, dunshouNum: null },
  }))
  const { menu } = await open()
  expect(menu.tabs.map(tab => tab.count)).toEqual([4, 1, 2, 3, 0])
  expect(context.daibanNum_index).toBe(10)
})

test('the O&M edition asks once for all, and waits a moment after a check-out', async () => {
  vi.useFakeTimers()
  context.yasnhiforrenwu = true
  answer(url, () => ({ status: '0', t: [row()] }))
  const page = await open('daiBanForXunShiYJ')
  expect(asked(url)).toBeUndefined()
  await vi.advanceTimersByTimeAsync(500)
  await settled()
  expect(page.list.rows).toHaveLength(1)
  expect(page.list.more).toBe(false)
  expect(context.yasnhiforrenwu).toBe(false)
  expect(asked(url)).not.toHaveProperty('pageNum')
  answer(url, () => ({ status: '9', t: [row()] }))
  await page.list.refresh()
  expect(page.list.rows).toEqual([])
})

test.each<[ToDoEdition, string[]]>([
  ['daiBanForXunShiUpgrades', ['巡视1', '隐患3', '缺陷4', '蹲守5']],
  ['daiBanForXunShiYJ', ['巡视0', '风险3', '隐患0', '缺陷0', '蹲守0']],
])('the tabs of %s where every problem is a hazard', async (edition, tabs) => {
  saveSetting('danger_type_show', 2)
  const t = { taskNum: 1, defectsNum: 2, dangerNum: 3, recordNum: 4, dunshouNum: 5 }
  answer('POST /backLog/getDaiBanShuLiang', () => ({ status: 1, t }))
  const { menu } = await open(edition)
  expect(menu.tabs.map(tab => `${tab.label}${tab.count}`)).toEqual(tabs)
  expect(menu.selected).toBe(menu.tabs[0].key)
})

const running = { opstatus: '1', ismyflag: '0', opusername: '赵磊' }
test.each<[string, Partial<ToDoRow>, string]>([
  ['a tower', {}, 'qianDao'],
  ["a colleague's running patrol", running, '该杆塔已由赵磊巡视，不可操作！'],
  ["a colleague's finished patrol", { ...running, opstatus: '2' }, 'qianDao'],
  ['a channel', { objType: '2', opId: 'op' }, 'qianDao_tdkh'],
  ["a colleague's running channel", { ...running, objType: '2' }, '该通道已由赵磊巡视，不可操作！'],
])('a tap on %s opens its patrol, or says who is at it', async (_case, more, outcome) => {
  const page = await open()
  page.gotoQianDao(row(more))
  expect(question()?.text ?? shownScreen()?.name).toBe(outcome)
  if (outcome === 'qianDao')
    expect(shownScreen()?.params.qianDaoTowerParams).toMatchObject({ major: '1', notQueryDanger: true })
  if (outcome === 'qianDao_tdkh') expect(shownScreen()?.params.tongdaoItem).toMatchObject({ taskFlag: 1, opid: 'op' })
})

test.each<[ToDoEdition, string, string, string]>([
  ['daiBanForXunShiUpgrades', '0', 'defectsUpgradesReport', 'defectsUpgradesShenHeDetail'],
  ['daiBanForXunShiUpgrades', '1', 'defectsReportYJ', 'defectsUpgradesShenHeDetail'],
  ['daiBanForXunShiYJ', '1', 'defectsReport', 'defectsDetail'],
])('%s with flag %s reports in %s and opens a danger in %s', async (edition, flag, report, danger) => {
  saveSetting('setting_YJDangerFlag', flag)
  const page = await open(edition)
  page.gotoDefectsReport(row())
  expect(shownScreen()).toMatchObject({ name: report, params: { item: { id: 't-1', isXunShiFlag: 1 } } })
  page.gotoDangerDetails({ id: 'd' })
  expect(shownScreen()).toMatchObject({ name: danger, params: { item: 'd' } })
})

test('a supervision is told from a special patrol', async () => {
  const page = await open('daiBanForXunShiUpgrades')
  const work = { workType: '4', workTypeStr: '特殊巡视' }
  expect([page.about(row({ ...work, workContent: '2' })), page.about(row({ ...work, workContent: '1' }))]).toEqual([
    ['特殊巡视', '监察'],
    ['特殊巡视', undefined],
  ])
})

test.each([
  ['-1', '2', '日常'],
  ['4', '1', '特殊'],
  ['4', '2', '监察'],
  ['1', '1', '计划'],
])('work of type %s with content %s is %s', (workType, workContent, kind) => {
  expect(patrolKindOf(row({ workType, workContent }))).toBe(kind)
})
