import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { account, context } from '@/core/context'
import { qavdb, uavdb } from '@/core/database'
import { getNowDate } from '@/core/dates'
import { lifeKey, newLife } from '@/core/screens'
import { openScreen, settled, sheet, shownScreen, signIn, tapQuestion, tapSheet } from '../../../test/client'
import type { Change } from '@/kit/form/changes'
import { draftsAside, putDraftAside, writeDraft } from '@/kit/saving/keptDraft'
import Screen from '@/kit/screen/Screen.vue'
import { flights } from './flights'
import FormsLeft from './FormsLeft.vue'
import { spotRecords } from './spotRecords'
import { visits } from './visits'
import { chooseFormLeft, formsLeft, knowsOfWaiting, recordsWaiting } from './waiting'

test('a home knows at once whether offline records wait, and whose they are', async () => {
  signIn()
  await qavdb.transaction([spotRecords.insert({ id: 's-1', account: account() })])
  await recordsWaiting()
  expect(knowsOfWaiting()).toBe(true)
  signIn('wangfang')
  expect(knowsOfWaiting()).toBe(false)
  signIn()
  await qavdb.transaction([spotRecords.remove({ id: 's-1' })])
  await recordsWaiting()
  expect(knowsOfWaiting()).toBe(false)
  // he has not checked out yet
  await qavdb.transaction([visits.insert({ opid: 'v-1', account: account(), opstatus: '1' })])
  await recordsWaiting()
  expect(knowsOfWaiting()).toBe(true)
})

const photo = { file: 'file:///data/shot.jpg' }
test.each<[string, { photos?: object[]; params?: Record<string, string> }, boolean]>([
  ['has a photo', { photos: [photo] }, true],
  ['has a photo that has gone up already', { photos: [{ file: '', id: 'p-1', sent: true }] }, true],
  ['comes from an alarm, to which nothing else leads', { params: { flightType: '0' } }, true],
  ['has a word in it', {}, false],
])('a report that was begun today, and %s, is on the home at once: %o', (_, { photos = [], params = {} }, isListed) => {
  signIn()
  const entries = [{ path: ['remarks'], value: '锈蚀', at: 1 }]
  const wayBack = { state: 'dangerReport', title: '隐患上报', params }
  writeDraft('report', { id: 'r-1', day: getNowDate(), entries, photos: photos as never, notes: [], wayBack })
  expect(formsLeft()).toHaveLength(Number(isListed))
})

const repairOf = (towerNo: string) => ({ id: 'wt-1', taskName: '月度消缺', defects: [{ lineName: '泉东线', towerNo }] })
test.each<[string, Record<string, string>, object?, Change[]?]>([
  ['一处塔基积水', { tower: '泉东线003号(12米)', content: '一处塔基积水' }],
  ['基础护坡裂', { qtRemarks: '基础护坡裂' }],
  ['泉东线003号(12米)', { tower: '泉东线003号(12米)' }],
  ['泉东线 003', { workTeams: 'o-1' }, repairOf('003')],
  ['泉东线 003 均压环脱落', { recordFinishRemarks: '均压环脱落' }, repairOf('003')],
  ['泉东线001号蹲守点', { content: '无异常' }, { odl: { locationName: '泉东线001号蹲守点' } }],
  ['耐张线夹 WZ-011', {}, { type: 0 }, [[['record'], { materialName: '耐张线夹', qrCodeName: 'WZ-011' }]]],
  ['全身式安全带 WZ-012', { jcResult: '合格' }, { materialName: '全身式安全带', mdName: 'WZ-012' }],
])('the home tells a record from another of the same minute by %s', async (words, entered, item, changes) => {
  signIn()
  const entries = Object.entries(entered).map(([member, value]) => ({ path: [member], value, at: 1 }))
  const wayBack = { state: 'any', title: '记录', params: { item } }
  const photos = [photo] as never
  writeDraft('record', { id: 'r-1', day: getNowDate(), entries, changes, photos, notes: [], wayBack })
  await settled(chooseFormLeft())
  expect(sheet()).toEqual([expect.stringContaining(`记录 ${words} `)])
})

test.each([
  ['today', getNowDate()],
  ['before his long leave', '2026-01-05'],
])('of several records that he has put aside in a form the user chooses one: %s', async (_when, day) => {
  signIn()
  for (const qtRemarks of ['基础护坡裂', '塔旁堆土']) {
    const entries = [{ path: ['qtRemarks'], value: qtRemarks, at: 1 }]
    const wayBack = { state: 'any', title: '随手记添加' }
    const unsent = { time: `${day} 10:00:00` }
    writeDraft('note', { id: qtRemarks, day, unsent, entries, photos: [], notes: [], wayBack })
    putDraftAside('note')
  }
  const life = newLife()
  life.aside.value = draftsAside('note')
  const page = document.createElement('div')
  createApp(Screen, { title: '随手记添加' }).provide(lifeKey, life).mount(page)
  page.querySelector<HTMLElement>('.line-note button')!.click()
  await settled()
  const [first, second] = sheet()!
  expect([first, second]).toEqual([expect.stringContaining('基础护坡裂'), expect.stringContaining('塔旁堆土')])
  await tapSheet(first)
  await tapSheet('删除')
  await tapQuestion('删除')
  await settled()
  expect(page.textContent).toContain('1条记录还没有提交完')
})

test('who comes back from the upload does not read that his offline records still wait', async () => {
  signIn()
  await qavdb.transaction([spotRecords.insert({ id: 's-1', account: account() })])
  await recordsWaiting()
  const page = document.createElement('div')
  const { show } = openScreen(() => createApp(FormsLeft).mount(page))
  expect(page.textContent).toContain('离线记录还没有上传')
  await qavdb.transaction([spotRecords.remove({ id: 's-1' })])
  show()
  await vi.waitFor(() => expect(page.textContent).toContain('没有待上传的离线记录'))
  show()
  await vi.waitFor(() => expect(page.textContent).not.toContain('离线记录'))
})

test.each([
  ['a visit that he has ended', { opstatus: '2' }, 'rgMyXunshiRecord_offline'],
  ['a visit that he has still to end', { opstatus: '1' }, 'offlineIndex'],
])('the line about offline records leads to where %s can be dealt with', async (_what, visit, state) => {
  signIn()
  await qavdb.transaction([visits.insert({ opid: 'v-1', account: account(), ...visit })])
  await recordsWaiting()
  const page = document.createElement('div')
  openScreen(() => createApp(FormsLeft).mount(page))
  page.querySelector('button')!.click()
  await vi.waitFor(() => expect(shownScreen()?.name).toBe(state))
})

test('the line about offline records leads to a measured fitting, and not to the form for a new one', async () => {
  signIn()
  const { conductorSleeve } = await import('@/domain/measure/kinds/clamps')
  await qavdb.transaction(
    conductorSleeve.offline!.kept.insert({ status: '2' } as never, undefined, '2026-05-11 09:00:00'),
  )
  await recordsWaiting()
  const page = document.createElement('div')
  openScreen(() => createApp(FormsLeft).mount(page))
  page.querySelector('button')!.click()
  await vi.waitFor(() => expect(shownScreen()).toMatchObject({ name: 'offline_tubeLineList', params: { status: '2' } }))
})

test('a pilot is led to the photos of his flights, which go up only when he sends them', async () => {
  signIn()
  const flight = { id: 'f-1', opuserid: context.user.id, opstatus: '2' }
  await uavdb.transaction([flights.insert(flight)])
  await recordsWaiting()
  const page = document.createElement('div')
  openScreen(() => createApp(FormsLeft).mount(page))
  expect(page.textContent).toBe('飞行数据还没有上传，点击查看')
  page.querySelector('button')!.click()
  expect(shownScreen()?.name).toBe('patrolRecordList')
})
