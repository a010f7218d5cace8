import { expect, test } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import type { DictItem } from '@/core/dicts'
import type { PagedListOf } from '@/kit/list/pagedList'
import CheckList from './CheckList.vue'

test.each([
  [false, '1,3'],
  [true, '3,1'],
])('ticks come in the order of the list, or of the taps: %s', async (inTapOrder, expected) => {
  const chosen = ref<string[]>([])
  const rows = ['1', '2', '3'].map(value => ({ value, label: `00${value}` }))
  const page = document.createElement('div')
  createApp(() =>
    h(CheckList, {
      label: '杆塔',
      list: { rows } as PagedListOf<DictItem>,
      empty: '',
      inTapOrder,
      modelValue: chosen.value,
      'onUpdate:modelValue': (values: string[]) => (chosen.value = values),
    }),
  ).mount(page)
  page.querySelector('button')!.click()
  await nextTick()
  for (const label of ['003', '001']) {
    const chip = [...page.querySelectorAll('button')].find(button => button.textContent?.trim() === label)!
    chip.click()
    await nextTick()
  }
  expect(chosen.value.join()).toBe(expected)
})

test('among the towers of a long line one is found by its number', async () => {
  const rows = Array.from({ length: 120 }, (_, at) => ({ value: `${at}`, label: `${at}`.padStart(3, '0') }))
  const page = document.createElement('div')
  const given = { label: '杆塔', list: { rows } as PagedListOf<DictItem>, empty: '', modelValue: [] }
  createApp(() => h(CheckList, given)).mount(page)
  page.querySelector('button')!.click()
  await nextTick()
  const search = page.querySelector('input')!
  search.value = '11'
  search.dispatchEvent(new Event('input'))
  await nextTick()
  const chips = [...page.querySelectorAll('.choices button')].map(({ textContent }) => textContent!.trim())
  expect(chips).toEqual(['011', '110', '111', '112', '113', '114', '115', '116', '117', '118', '119'])
})

test('what was ticked before a restart is counted where the names cannot be had', () => {
  const page = document.createElement('div')
  const list = { rows: [], failed: true } as unknown as PagedListOf<DictItem>
  const given = { label: '蹲守规则', list, empty: '', named: true, modelValue: ['1', '2'] }
  createApp(() => h(CheckList, given)).mount(page)
  expect(page.textContent).toContain('已选 2')
})
