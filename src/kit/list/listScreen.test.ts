import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { http, RequestFailed } from '@/core/http'
import { type Life, newLife, resumes } from '@/core/screens'
import { weekStrip } from '@/kit/dates/weekStrip'
import { listFilter } from '@/kit/filter/listFilter'
import { answer, openScreen, question, settled, signIn, silence } from '../../../test/client'
import { tapButton } from '../../../test/lists'
import { listScreen } from './listScreen'
import type { Asked, ListTable } from './listTable'
import type { Brought } from './pagedList'

declare module '@/core/context' {
  interface Context {
    tabOfTest?: string
  }
}
const items = ['open', 'done'].map(code => ({ code, label: code }))

async function opened(table: Partial<ListTable<string>> = {}, life?: Life) {
  const pages = vi.fn(async ({ tab, pageNo }: Asked) => ({
    rows: [`${tab}${pageNo}a`, `${tab}${pageNo}b`],
    more: true,
  }))
  const { ctrl, cover, show } = openScreen(() => listScreen<string>({ title: '', pages, ...table }), life)
  await settled()
  return { ctrl, cover, show, pages }
}

test('a tab is remembered, shows none of the rows of the other, and is counted anew on return', async () => {
  let open = 3
  const table = { tabs: { items, kept: 'tabOfTest', counts: async () => ({ open }) } } as const
  const { ctrl, show } = await opened(table)
  expect(ctrl).toMatchObject({ tab: 'open', counts: { open: 3 } })
  const shown = ctrl.show('done')
  expect(ctrl.rows).toEqual([])
  await shown
  open = 2
  await settled(show())
  expect(ctrl).toMatchObject({ rows: ['done1a', 'done1b'], counts: { open: 2 } })
  expect((await opened(table)).ctrl.tab).toBe('done')
  context.tabOfTest = 'of another list'
  expect((await opened(table)).ctrl.tab).toBe('open')
})

test('a list that was left open in the evening is loaded anew in the morning, and not at each look at the phone', async () => {
  vi.setSystemTime(new Date(2026, 11, 21, 17))
  const { pages } = await opened()
  resumes.tell()
  expect(pages).toHaveBeenCalledTimes(1)
  vi.setSystemTime(new Date(2026, 11, 22, 8))
  for (let looks = 0; looks < 2; looks++) resumes.tell()
  expect(pages).toHaveBeenCalledTimes(2)
})

test('a list whose day goes on in the morning asks for that day once', async () => {
  vi.setSystemTime(new Date(2026, 11, 21, 17))
  const life = newLife()
  const period = openScreen(weekStrip, life).ctrl
  const { pages, cover, show } = await opened({ period }, life)
  cover()
  vi.setSystemTime(new Date(2026, 11, 22, 8))
  await settled(show())
  expect(pages).toHaveBeenCalledTimes(2)
  vi.setSystemTime(new Date(2026, 11, 23, 8))
  resumes.tell()
  expect(pages).toHaveBeenCalledTimes(3)
})

test('a list is renewed after a while outside the app, not after a photo, nor while rows are ticked', async () => {
  const { ctrl, pages } = await opened({
    ticks: { key: row => row, actions: () => [], none() {} },
  })
  const minutes = 60_000
  resumes.tell(minutes)
  expect(pages).toHaveBeenCalledTimes(1)
  await ctrl.open('1a')
  resumes.tell(20 * minutes)
  expect(pages).toHaveBeenCalledTimes(1)
  ctrl.ticks!.clear()
  resumes.tell(20 * minutes)
  expect(ctrl.rows).toEqual(['1a', '1b'])
  expect(pages).toHaveBeenCalledTimes(2)
})

test('a renewal asks for what was searched for, not for what was typed since; where it fails, the list says so, and no toast', async () => {
  signIn()
  const { ctrl, pages, show } = await opened({ search: { placeholder: '', onEnter: true } })
  ctrl.text = '泉东'
  answer('GET /rows', silence)
  pages.mockImplementationOnce(() => http({ method: 'get', url: '/rows' }) as never)
  await settled(show())
  expect(pages.mock.lastCall![0].text).toBe('')
  expect(ctrl).toMatchObject({ rows: ['1a', '1b'], list: { failed: true, loading: false } })
  expect(feedback).toMatchObject({ toasts: [], overlays: [], questions: [] })
  // what the user himself asks for is answered
  pages.mockImplementationOnce(() => http({ method: 'get', url: '/rows' }) as never)
  await expect(ctrl.pull()).rejects.toThrow()
  expect(feedback.toasts).toHaveLength(1)
})

test('a filter and another day start the list again, without its ticks', async () => {
  const [filter, period] = [listFilter([{ key: 'name', label: '名称' }]), openScreen(weekStrip).ctrl]
  const { ctrl, pages } = await opened({ filter, period, ticks: { key: row => row, actions: () => [], none() {} } })
  await ctrl.list.loadMore()
  await ctrl.open('1a')
  expect(ctrl.ticks!.chosen).toEqual(['1a'])
  filter.form.name = '泉东'
  await filter.search()
  expect(ctrl).toMatchObject({ rows: ['1a', '1b'], ticks: { chosen: [] } })
  period.TurnLeft()
  await settled()
  expect(pages.mock.calls.map(([asked]) => asked)).toMatchObject([
    { pageNo: 1, conditions: { name: '' } },
    { pageNo: 2, conditions: { name: '' } },
    { pageNo: 1, conditions: { name: '泉东' } },
    { pageNo: 1, conditions: { name: '泉东' } },
  ])
})

test('further pages go on with what was searched for; a search on the phone asks nobody', async () => {
  const filter = listFilter([{ key: 'name', label: '名称' }])
  const asking = await opened({ search: { placeholder: '', onEnter: true }, filter })
  asking.ctrl.text = '泉'
  filter.form.name = '001'
  await filter.search()
  asking.ctrl.text = '泉东'
  filter.reset()
  await asking.ctrl.list.loadMore()
  expect(asking.pages.mock.lastCall![0]).toMatchObject({ pageNo: 2, text: '泉', conditions: { name: '001' } })

  const { ctrl, pages } = await opened({ search: { placeholder: '', finds: (row, text) => row.includes(text) } })
  ctrl.text = ' b'
  expect(ctrl.rows).toEqual(['1b'])
  expect(pages).toHaveBeenCalledOnce()
})

test('a search that is in force ends as soon as its text is erased, also by the keyboard', async () => {
  vi.useFakeTimers()
  const { ctrl, pages } = await opened({ search: { placeholder: '', onEnter: true } })
  async function type(text: string) {
    ctrl.text = text
    await vi.advanceTimersByTimeAsync(300)
  }
  // nothing was searched for yet
  for (const text of ['0', '', '012']) await type(text)
  await ctrl.search()
  for (const text of ['01', '']) await type(text)
  expect(pages.mock.calls.map(([asked]) => asked.text)).toEqual(['', '012', ''])
})

test('a record of which the server has sent no text is no empty strip', async () => {
  const { ctrl } = await opened({ row: text => ({ title: text, lines: [undefined] }) })
  expect([ctrl.look('1b').title, ctrl.look('').title]).toEqual(['1b', '暂无数据'])
})

test('an empty list says how it is filled, but not on a tab to which nothing new comes', async () => {
  let pale = false
  const buttons = () => [{ label: '新增', look: 'main', pale, run: vi.fn() } as const]
  const { ctrl } = await opened({ tabs: { items }, pages: async () => ({ rows: [], more: false }), buttons })
  expect(ctrl.empty).toBe('暂无记录，可点下方“新增”')
  pale = true // the button wants a ticked row
  expect(ctrl.empty).toBe('暂无记录')
  pale = false
  await ctrl.show('done')
  expect(ctrl.empty).toBe('暂无记录')
})

test('an action asks first, runs once for two taps, and takes its row out only when it was done', async () => {
  const run = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  const { ctrl } = await opened({
    actions: row => [row === '1a' && { label: '删除', confirm: ['提示', '删除吗？'], run, after: 'remove' }],
  })
  expect(ctrl.actions('1b')).toEqual([])
  async function tapTwice(reply: string) {
    await tapButton(ctrl.actions('1a'), '删除')
    await tapButton(ctrl.actions('1a'), '删除', reply)
    return { runs: run.mock.calls.length, rows: ctrl.rows }
  }
  expect(await tapTwice('取消')).toEqual({ runs: 0, rows: ['1a', '1b'] })
  expect(await tapTwice('确定'), 'refused').toEqual({ runs: 1, rows: ['1a', '1b'] })
  expect(await tapTwice('确定'), 'done').toEqual({ runs: 2, rows: ['1b'] })
})

test('after an action on a row the user is where he was; without signal no outdated row is left', async () => {
  const run = vi.fn(() => true)
  const { ctrl, pages } = await opened({ actions: () => [{ label: '撤回', run, after: 'reload' }] })
  await ctrl.list.loadMore()
  run.mockImplementationOnce(() => !!pages.mockResolvedValueOnce({ rows: ['1a'], more: true }))
  await ctrl.actions('2b')[0].tap()
  expect(ctrl.rows).toEqual(['1a', '2a', '2b'])
  run.mockImplementationOnce(() => !!pages.mockRejectedValueOnce(new Error('no signal')))
  await expect(ctrl.actions('2b')[0].tap()).rejects.toThrow()
  expect(ctrl).toMatchObject({ rows: [], list: { failed: true } })
})

test('an action on ticks gets the ticked rows, and does not run without any', async () => {
  const [sent, none] = [vi.fn((_rows: string[]) => true), vi.fn()]
  const { ctrl } = await opened({
    ticks: { key: row => row, none, actions: rows => [{ label: '上传', run: () => sent(rows), after: 'remove' }] },
  })
  await tapButton(ctrl.tickActions(), '上传')
  ctrl.ticks!.tap('1b')
  await tapButton(ctrl.tickActions(), '上传')
  expect(none).toHaveBeenCalledOnce()
  expect(sent).toHaveBeenCalledExactlyOnceWith(['1b'])
  expect(ctrl.rows).toEqual(['1a'])
})

interface Deletable {
  id?: string
  status?: string
  isKept?: boolean
}
const asItWas: Deletable = { id: 'a', status: '1' }
const fails = (status: number) => () => {
  throw new RequestFailed('/list', status)
}
test.each<[string, (pageNo: number) => Brought<Deletable>, string]>([
  ['is as it was', () => [{ ...asItWas }], 'deleted'],
  ['has been accepted', () => [{ id: 'a', status: '2' }], 'asked'],
  ['has been signed for', () => [{ id: 'a', status: '1', isKept: true }], 'asked'],
  ['has gone', () => [], 'asked'],
  ['stands on the next page', pageNo => ({ rows: [pageNo === 1 ? { id: 'b' } : asItWas], more: true }), 'deleted'],
  ['cannot be looked at', fails(500), 'deleted'],
  ['the server will not show', () => ({ refused: '系统繁忙' }), 'deleted'],
])('a record that %s when its row is a little older', async (_, now, becomes) => {
  let load: typeof now = () => [asItWas]
  const deleted = vi.fn<(status?: string) => void>()
  const { ctrl } = openScreen(() =>
    listScreen<Deletable>({
      title: '',
      pages: async ({ pageNo }) => load(pageNo),
      row: ({ status }) => ({ right: status }),
      actions: row => [!row.isKept && { label: '删除', look: 'danger', run: () => deleted(row.status) }],
    }),
  )
  await settled()
  load = now
  await settled(tapButton(ctrl.actions(ctrl.rows[0]), '删除'))
  expect(question()?.text).toBe(becomes === 'asked' ? '该记录刚有变化，请核对后再操作。' : undefined)
  expect(deleted).toHaveBeenCalledTimes(becomes === 'deleted' ? 1 : 0)
})

test('before a decision only the page is read again on which the rows stand, however many are shown', async () => {
  const deleted = vi.fn()
  const { ctrl, pages } = await opened({ actions: row => [{ label: '删除', look: 'danger', run: () => deleted(row) }] })
  for (const _ of [2, 3]) await ctrl.list.loadMore()
  pages.mockClear()
  await tapButton(ctrl.actions(ctrl.rows[3]), '删除')
  expect([deleted.mock.calls, pages.mock.calls.map(([{ pageNo }]) => pageNo)]).toEqual([[['2b']], [2]])
})
