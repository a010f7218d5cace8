import { beforeEach, expect, test } from 'vitest'
import { no, yes } from '../../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  opened,
  question,
  settled,
  signIn,
  tapQuestion,
  tapSheet,
} from '../../../../test/client'
import { codeOf } from '../../../../test/standardForms'
import { standardListCtrl } from './standardList'

const open = (family: 'Cjgc' | 'Lzjc' | 'Ymjc' | 'Zxjc') => opened(() => standardListCtrl({ code: codeOf(family) }))
beforeEach(() => void signIn('liwei'))

test.each([
  ['Cjgc', '0', '1'],
  ['Lzjc', 'detectDateDesc', 'lineTower'],
] as const)('%s sorts by its own keys, from the first page', async (family, newest, lineTower) => {
  const screen = await open(family)
  await screen.list.loadMore()
  expect(screen.rows.length).toBe(11)
  expect(screen.list.more).toBe(false)
  void screen.corner()!.tap()
  await tapSheet('按线路杆塔')
  const sent = askedAll(`POST /olvuDetection${family}/list`).map(({ params }) => params)
  expect(sent).toMatchObject([
    { orderBy: newest, pageNo: '1' },
    { orderBy: newest, pageNo: '2' },
    { orderBy: lineTower, pageNo: '1' },
  ])
})

test('texts travel encoded, a date stays until the reset, and the reset loads nothing', async () => {
  const { filter } = await open('Lzjc')
  Object.assign(filter!.form, { lineName: '泉 东', towerNo: '甲12#', beginDetectDate: '2026-01-01', isNew: '' })
  await filter!.search()
  filter!.form.beginDetectDate = ''
  await filter!.search()
  filter!.reset()
  expect(asked('POST /olvuDetectionLzjc/list')).toMatchObject({
    lineName: '%E6%B3%89%20%E4%B8%9C',
    towerNo: '%u753212%23',
    beginDetectDate: '2026-01-01',
    pageSize: '8',
  })
  expect(filter!.params()).toMatchObject({ beginDetectDate: '', isNew: '1' })
  expect(Object.keys((await open('Zxjc')).filter!.params())).not.toContain('towerNo')
})

test('salt density shows the first copy of a record, and pages until its detail rows are counted', async () => {
  const record = (id: string, details: number) => ({ id, details: Array.from({ length: details }, () => ({})) })
  const pages = [[record('a', 2)], [record('a', 3)], [record('a', 3)], [record('a', 1), record('b', 1)]]
  answer('POST /olvuDetectionYmjc/list', ({ pageNo }) => yes({ list: pages[Number(pageNo) - 1], count: 10 }))
  const { list } = await open('Ymjc')
  for (const _ of [1, 2, 3, 4]) await list.loadMore()
  await list.renew()
  expect(list.rows).toEqual([record('a', 2), record('b', 1)])
  expect(list.more).toBe(false)
})

test('only an owner changes and deletes; a refusal keeps the row', async () => {
  const screen = await open('Lzjc')
  const [row] = screen.rows
  async function remove() {
    await settled(screen.actions(row)[1].tap())
    await tapQuestion('确定')
    const { text } = question()!
    await tapQuestion('确定')
    return { text, listed: screen.rows.some(({ id }) => id === row.id) }
  }
  const url = 'POST /olvuDetectionLzjc/deleteApply'
  answer(url, () => no('已归档'))
  expect(await remove()).toEqual({ text: '已归档', listed: true })
  answer(url)
  expect(await remove()).toEqual({ text: '删除成功', listed: false })
  expect(asked(url)).toEqual({ id: row.id, userId: 'u-liwei' })

  signIn('chenfei')
  expect((await open('Lzjc')).actions(row)).toEqual([])
})
