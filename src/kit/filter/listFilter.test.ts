import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { resumes } from '@/core/screens'
import { openScreen, settled, sheet, tapSheet } from '../../../test/client'
import { fill } from '@/kit/form/fields'
import { listFilter, openFilter } from './listFilter'
import { periodFilter } from './periodFilter'

const conditions = [
  { key: 'name', label: '名称', encode: 'uri' },
  { key: 'towerNo', label: '杆塔编号', encode: 'escape', sticky: true },
  { key: 'from', param: 'fromStr', label: '起', date: {} },
  { key: 'status', label: '状态', cleared: '1', items: [{ value: '1', label: '在运' }] },
] as const

test('what is typed counts from the search on, encoded as each condition says', () => {
  const search = vi.fn()
  const filter = listFilter(conditions, { search })
  Object.assign(filter.form, { name: '泉东 #1', towerNo: '支1号#', from: '2026-01-01' })
  expect(filter.params()).toEqual({ name: '', towerNo: '', fromStr: '', status: '' })
  void filter.search()
  expect(search).toHaveBeenCalledOnce()
  expect(filter.params()).toEqual({
    name: '%E6%B3%89%E4%B8%9C%20#1',
    towerNo: '%u652F1%u53F7%23',
    fromStr: '2026-01-01',
    status: '',
  })
  expect(filter.summary()).toBe('泉东 #1 · 支1号# · 2026-01-01')
  // keyboards put a space after a word that they propose
  filter.form.name = 'SB1012 '
  void filter.search()
  expect(filter.params().name).toBe('SB1012')
})

test('an emptied sticky condition stays in force until the reset, which does not search', () => {
  const search = vi.fn()
  const filter = listFilter(conditions, { search, kept: 'towerSearchData' })
  Object.assign(filter.form, { name: '泉东', towerNo: '005' })
  void filter.search()
  Object.assign(filter.form, { name: '', towerNo: '' })
  void filter.search()
  expect(filter.params()).toMatchObject({ name: '', towerNo: '005' })
  expect(filter.form.towerNo).toBe('005')
  filter.reset()
  expect(search).toHaveBeenCalledTimes(2)
  expect(filter.params()).toEqual({ name: '', towerNo: '', fromStr: '', status: '1' })
  // the next visit finds what this one left
  expect(context.towerSearchData).toMatchObject({ towerNo: '', status: '1' })
  expect(listFilter(conditions, { search, kept: 'towerSearchData' }).summary()).toBe('在运')
})

test('a reset counts also when the sheet is closed without a search', async () => {
  const search = vi.fn()
  const filter = listFilter(conditions, { search })
  async function closeSheet(edit = () => {}) {
    void openFilter(filter)
    edit()
    await settled(feedback.popups[0].done())
  }
  filter.form.name = '泉东'
  await filter.search()
  await closeSheet()
  await closeSheet(() => (filter.form.name = '东山'))
  expect(search).toHaveBeenCalledTimes(1)
  await closeSheet(() => {
    filter.reset()
    filter.form.name = '东山'
  })
  expect(search).toHaveBeenCalledTimes(2)
  // what was typed after the reset waits for a search
  expect(filter.params().name).toBe('')
})

test('"全部" among the choices of a condition lifts it again', async () => {
  const offers = async () => [{ label: '一班', value: 'o-1' }]
  const filter = listFilter([...conditions, { key: 'team', label: '班组', offers }], { search: () => {} })
  const choose = async (key: string, text: string) => {
    await settled(
      fill(
        filter.conditions.find(one => one.key === key)!,
        filter.form,
      ),
    )
    const offered = sheet()
    await tapSheet(text)
    void filter.search()
    return offered
  }
  expect(await choose('status', '在运')).toEqual(['全部', '在运'])
  await choose('team', '一班')
  expect(filter.summary()).toBe('在运 · 一班')
  expect(filter.params()).toMatchObject({ status: '1', team: 'o-1' })
  await choose('team', '全部')
  expect(filter.summary()).toBe('在运')
  expect(filter.params()).toMatchObject({ status: '1', team: '' })
})

test('a list that was left open on today goes on to the new day, and stays on days that were chosen', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 31, 17) })
  Object.assign(context, { firstDateStr: undefined, endDateStr: undefined })
  const search = vi.fn()
  const filters = openScreen(() => [1, 2, 3].map(() => periodFilter([{ key: 'name', label: '名称' }]))).ctrl
  const [untouched, ownStart, ownDays] = filters
  Object.assign(ownStart.form, { firstDateStr: '2026-12-20' })
  Object.assign(ownDays.form, { firstDateStr: '2026-12-20', endDateStr: '2026-12-24' })
  await Promise.all([ownStart.search(), ownDays.search()])
  for (const filter of filters) filter.onSearch(search)
  untouched.form.name = '只是输入'
  vi.setSystemTime(new Date(2027, 0, 1, 8))
  resumes.tell()
  expect(filters.map(filter => filter.params())).toEqual([
    { firstDateStr: '2027-01-01', endDateStr: '2027-01-01', name: '' },
    { firstDateStr: '2026-12-20', endDateStr: '2027-01-01', name: '' },
    { firstDateStr: '2026-12-20', endDateStr: '2026-12-24', name: '' },
  ])
  expect(search).toHaveBeenCalledTimes(2)
})
