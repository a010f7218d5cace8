import { expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { RequestFailed } from '@/core/http'
import { reconnections } from '@/core/screens'
import { dropStrayTaps } from '@/core/strayTaps'
import { settled } from '../../../test/client'
import { type Brought, type Page, pagedList, type PagedListOf } from './pagedList'
import PagedList from './PagedList.vue'

test('after a change elsewhere all shown pages are asked for again and the user keeps his place', async () => {
  let rows = Array.from({ length: 9 }, (_, index) => index)
  const seen: number[] = []
  const list = pagedList(async pageNo => {
    seen.push(pageNo)
    return { rows: rows.slice(pageNo * 3 - 3, pageNo * 3), more: pageNo * 3 < rows.length }
  })
  await settled()
  await list.loadMore()
  rows = rows.map(row => row * 10)
  await list.renew()
  expect(list.rows).toEqual([0, 10, 20, 30, 40, 50])
  await list.loadMore()
  expect(list.rows.at(-1)).toBe(80)
  expect(seen).toEqual([1, 2, 1, 2, 3])
})

test('after rows were dealt with, the next page leaves none out', async () => {
  let rows = Array.from({ length: 9 }, (_, index) => index)
  const list = pagedList(async pageNo => ({
    rows: rows.slice(pageNo * 3 - 3, pageNo * 3),
    more: pageNo * 3 < rows.length,
  }))
  await settled()
  rows = rows.filter(row => row !== 1)
  list.remove(row => row === 1)
  expect(list.rows).toEqual([0, 2])
  await list.loadMore()
  expect(list.rows).toEqual([0, 2, 3, 4, 5, 6])
  await list.loadMore()
  expect(list.rows).toEqual([0, 2, 3, 4, 5, 6, 7, 8])
})

test('a further page that is refused can be tried again, and nothing is skipped or doubled', async () => {
  let refuses = 0
  const list = pagedList(async pageNo =>
    pageNo === refuses ? { refused: '系统繁忙' } : { rows: [pageNo], more: true },
  )
  await settled()
  refuses = 2
  await list.loadMore()
  expect(list).toMatchObject({ rows: [1], failed: true, refusal: '系统繁忙', more: true })
  refuses = 0
  await list.retry()
  await list.loadMore()
  expect(list).toMatchObject({ rows: [1, 2, 3], failed: false, refusal: '' })

  // a renewal that breaks off halfway leaves the rows, and the place to go on from
  refuses = 2
  await list.renew()
  refuses = 0
  await list.loadMore()
  expect(list.rows).toEqual([1, 2, 3, 4])
})

test.each([
  [{ refused: '没有权限' }, { failed: true, refusal: '没有权限' }],
  [undefined, { failed: false, refusal: '' }],
])('a first page refused with %j', async (refusal, state) => {
  let brought: Brought<number> = [1]
  const list = pagedList(async () => brought)
  await settled()
  brought = refusal
  await list.refresh()
  expect(list).toMatchObject({ rows: [], loaded: true, ...state })
})

test('a refresh that got no answer can be tried again, also where the list is one page', async () => {
  let load = async () => [1]
  const list = pagedList(() => load())
  await settled()
  load = () => Promise.reject(new Error('no signal'))
  await expect(list.refresh()).rejects.toThrow()
  expect(list).toMatchObject({ rows: [1], failed: true })
  load = async () => [2]
  await list.retry()
  expect(list).toMatchObject({ rows: [2], failed: false })
})

/** A mark that stays in sight is reported once, as browsers do it, and with what was before if the phone is busy. */
class InSight {
  constructor(private tell: (entries: object[]) => void) {}
  observe = () => void setTimeout(() => this.tell([{ isIntersecting: false }, { isIntersecting: true }]))
  disconnect() {}
}

test.each<[string, (list: PagedListOf<number>) => Page<number>, number[]]>([
  ['has brought nothing new', () => ({ rows: [], more: true }), [1, 3, 4]],
  [
    'has failed, and the user has pulled',
    list => {
      setTimeout(list.refresh)
      throw new RequestFailed('/x', -1)
    },
    [1, 2, 3, 4],
  ],
  ['was under way as the user pulled', list => (void list.refresh(), { rows: [2], more: true }), [1, 2, 3, 4]],
])('a list whose second page %s goes on to its end', async (_case, second, rows) => {
  vi.stubGlobal('IntersectionObserver', InSight)
  let first = true
  const list: PagedListOf<number> = pagedList(async pageNo => {
    if (pageNo !== 2 || !first) return { rows: [pageNo], more: pageNo < 4 }
    first = false
    return second(list)
  })
  createApp(PagedList as object, { list }).mount(document.createElement('div'))
  await vi.waitFor(() => expect(list.rows).toEqual(rows))
})

test('a list that has failed without signal loads when the signal is back', async () => {
  vi.stubGlobal('IntersectionObserver', InSight)
  const load = vi.fn(async () => [1]).mockRejectedValueOnce(new RequestFailed('/list', 0))
  const list = pagedList<number>(load, { start: false })
  createApp(PagedList as object, { list }).mount(document.createElement('div'))
  await list.refresh().catch(() => {})
  for (let time = 0; time < 2; time++) await settled(reconnections.tell())
  expect([list.rows, load.mock.calls.length]).toEqual([[1], 2])
})

test('a tap on a row whose place another one has just taken opens nothing', async () => {
  dropStrayTaps()
  vi.stubGlobal('IntersectionObserver', InSight)
  let rows = [{ id: '#001' }, { id: '#002' }]
  const list = pagedList(async () => rows)
  const opened: string[] = []
  const drawn = {
    default: ({ row }: { row: { id: string } }) => h('button', { onClick: () => opened.push(row.id) }),
  }
  const page = document.body.appendChild(document.createElement('div'))
  createApp(() => h(PagedList as object, { list }, drawn)).mount(page)
  async function renewAndTap() {
    await list.renew()
    await settled()
    const first = page.querySelector('button')!
    first.dispatchEvent(new PointerEvent('click', { pointerType: 'touch', bubbles: true, cancelable: true }))
  }
  await settled()
  await renewAndTap()
  rows = rows.toReversed()
  await renewAndTap()
  page.remove()
  expect(opened).toEqual(['#001'])
})

test('what is open in a row stays with its record, and a record may be there twice', async () => {
  let rows = ['a', 'b', 'b', 'c'].map(id => ({ id }))
  const list = pagedList(async () => ({ rows, more: false }))
  await settled()
  const page = document.createElement('div')
  const row = ({ row }: { row: { id: string } }) => h('details', row.id)
  createApp(() => h(PagedList<{ id: string }>, { list }, { default: row })).mount(page)
  page.querySelectorAll('details')[3].open = true
  rows = rows.slice(1)
  await list.renew()
  await settled()
  const shown = [...page.querySelectorAll('details')].map(({ textContent, open }) => [textContent, open])
  expect(shown).toEqual([
    ['b', false],
    ['b', false],
    ['c', true],
  ])
})
