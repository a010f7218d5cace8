/*
 * Plays out choices on the logic behind the two sheets, `rowChoice` and `treeChoice`, with `done`
 * as a spy for what a caller would get. Called with a list, `done` hands over a choice; called
 * without arguments, it says that the user gave up. A `close` that has to ask is left waiting
 * while `tapQuestion` answers it.
 */
import { expect, test, vi } from 'vitest'
import { opened, question, tapQuestion } from '../../../test/client'
import type { ManyOptions } from './pickRows'
import { treeChoice } from './pickTree'
import { rowChoice } from './rowChoice'

interface Person {
  id: number
  name: string
}
async function open(options: Partial<ManyOptions<Person>>) {
  const done = vi.fn()
  const all = { title: '', label: (one: Person) => one.name, many: true, ...options }
  const ctrl = await opened(() => rowChoice(all, done))
  // The list keeps each row in a wrapper `{ row }`; `shown` takes it off, so that rows can be
  // tapped and compared.
  return { ...ctrl, done, shown: () => ctrl.list.rows.map(({ row }) => row) }
}

// Page 1 brings id 1 and page 2 id 2; tapped in reverse after the preset 9, they give 9, 2, 1. The
// search brings a new object with id 1, which is still ticked because `idOf` goes by the id.
test("ticks on a server's rows stay through pages and searches, in the order of the taps", async () => {
  vi.useFakeTimers()
  const pages = vi.fn(async (pageNo: number, search: string) => ({
    rows: [{ id: search ? 1 : pageNo, name: search }],
    more: true,
  }))
  const sheet = await open({ pages, idOf: one => one.id, chosen: [{ id: 9, name: '' }] })
  await sheet.list.loadMore()
  for (const row of sheet.shown().reverse()) sheet.tap(row)
  sheet.text.value = ' 李 '
  await vi.advanceTimersByTimeAsync(300)
  expect(pages).toHaveBeenLastCalledWith(1, '李')
  expect(sheet.shown().map(sheet.isPicked)).toEqual([true])
  sheet.confirm()
  expect(sheet.done.mock.calls[0][0].map((one: Person) => one.id)).toEqual([9, 2, 1])
})

test('a list with new ticks closes only when they are given up; nothing is asked without any', async () => {
  const rows = ['李伟', '孙浩'].map((name, id) => ({ id, name }))
  const sheet = await open({ rows, chosen: [rows[0]] })
  await sheet.close()
  expect(sheet.done.mock.calls).toEqual([[]])
  sheet.tap(rows[1])
  // Each inner list holds the arguments of one call: keeping the ticks adds no call, giving them
  // up adds one without arguments.
  for (const [button, calls] of [
    ['保留', [[]]],
    ['放弃', [[], []]],
  ] as const) {
    void sheet.close()
    await tapQuestion(button)
    expect(sheet.done.mock.calls).toEqual(calls)
  }
})

test('the last of very many rows can be reached, and comes back as the very row', async () => {
  const rows = Array.from({ length: 250 }, (_, id) => ({ id, name: `${id}号` }))
  const sheet = await open({ rows })
  // At 100 rows a page `more` is 100 < 250, then 200 < 250, then 300 < 250, which ends the loop.
  while (sheet.list.more) await sheet.list.loadMore()
  sheet.tap(sheet.shown().at(-1)!)
  sheet.confirm()
  expect(sheet.done.mock.calls[0][0][0]).toBe(rows[249])
})

test('rows are found by pinyin; where hidden ticks do not count, none may be left', async () => {
  const rows = ['李伟', '孙浩'].map((name, id) => ({ id, name }))
  const sheet = await open({ rows, chosen: [rows[0]], shownOnly: true, tellBy: 'alert' })
  sheet.text.value = 'sunh'
  await vi.waitFor(() => expect(sheet.shown()).toEqual([rows[1]]))
  // 李伟 is still ticked but hidden by the search, so with `shownOnly` nothing counts.
  sheet.confirm()
  expect(question()).toMatchObject({ text: '至少选择一条！' })
  expect(sheet.done).not.toHaveBeenCalled()
}, 30_000)

// 曾 reads "zeng" as a surname, while 解 in 解放军 has to be read as in a word, "jie"; hence both
// readings are searched.
test.each([
  ['lv', '吕伟'],
  ['zengq', '曾强'],
  ['jiefangjun', '解放军'],
])('"%s" finds %s', async (typed, name) => {
  const sheet = await open({ rows: ['李伟', '吕伟', '曾强', '解放军'].map((one, id) => ({ id, name: one })) })
  sheet.text.value = typed
  await vi.waitFor(() => expect(sheet.shown().map(row => row.name)).toEqual([name]))
})

test('a tree is fetched level by level, again after a failure, and answers leaves with their paths', async () => {
  const done = vi.fn()
  const children = vi.fn(async (node: string) => [`${node}1`, `${node}2`]).mockRejectedValueOnce(new Error())
  const leaf = (node: string) => node.length === 3
  const tree = treeChoice({ title: '', roots: ['a', 'b'], children, leaf, label: String, many: true }, done)
  const tap = (node: string) => tree.tap(tree.rows.value.find(row => row.node === node)!)
  await expect(tap('a')).rejects.toThrow()

  for (const node of ['a', 'a2', 'a22', 'a21']) await tap(node)
  // closed and opened again
  for (const node of ['a', 'a']) await tap(node)
  expect(tree.rows.value.map(row => row.node)).toEqual(['a', 'a1', 'a2', 'a21', 'a22', 'b'])
  // The failed call for `a`, its repeat, and one for `a2`: closing `a` keeps what was fetched, and
  // `a2` stays open inside it.
  expect(children).toHaveBeenCalledTimes(3)
  tree.confirm()
  // A second tap takes each tick off; the tree then confirms an empty list without objecting.
  for (const node of ['a21', 'a22']) await tap(node)
  tree.confirm()
  const both = ['a22', 'a21'].map(node => ({ node, path: ['a', 'a2'] }))
  expect(done.mock.calls).toEqual([[both], [[]]])

  // closed without a tick, and with ticks that the user keeps
  await tree.close()
  expect(done).toHaveBeenLastCalledWith()
  for (const node of ['a22', 'a21']) await tap(node)
  void tree.close()
  await tapQuestion('保留')
  expect(done).toHaveBeenCalledTimes(3)
  tree.confirm()
  expect(done).toHaveBeenLastCalledWith(both)
})
