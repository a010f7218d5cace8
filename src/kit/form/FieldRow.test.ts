import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import { RequestFailed } from '@/core/http'
import { reconnections } from '@/core/screens'
import { passes } from './checks'
import FieldRow from './FieldRow.vue'
import { type Field, gaps } from './fields'
import FormFields from './FormFields.vue'
import { cleanNumber } from './numbers'

test.each(['number', 'digit'] as const)('a %s field makes no number of a stored text that is none', async type => {
  const record = reactive({ limit: '10~15' })
  const page = document.createElement('div')
  createApp(() =>
    h(FieldRow<typeof record>, { field: { key: 'limit', label: '限值', type }, record, locked: false }),
  ).mount(page)
  const input = page.querySelector('input')!
  async function typed(text: string) {
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
    return record.limit
  }
  await nextTick()
  expect(record.limit).toBe('10~15')
  expect(input.value).toBe('10~15')
  expect(await typed('10~1,5')).toBe('10~1,5')
  expect(await typed('10')).toBe('10')
  expect(await typed('10x'), 'a number stays one').toBe('10')
  if (type === 'number') expect(await typed('5,')).toBe('5.')
  if (type === 'number') expect(await typed('5。2'), 'pasted').toBe('5.2')
  expect(await typed('1,200'), 'pasted').toBe('1200')
  expect(await typed('9８'), 'of a Chinese keyboard').toBe('98')

  // as when a server's answer comes late
  record.limit = '10/15'
  await nextTick()
  expect(record.limit).toBe('10/15')
})

test.each([
  ['2|-15.5', '-2|15.5'],
  ['2.4.|5', '24.|5'],
  ['2.|45.6', '2.|456'],
  ['2.45.|', '2.45|'],
  ['1|2.5', '1|2.5'],
])('what is typed into the middle of a number loses nothing of it: %s', async (typed, left) => {
  const record = reactive({ reading: '' })
  const page = document.body.appendChild(document.createElement('div'))
  const field = { key: 'reading', label: '读数', type: 'number', signed: true } as const
  createApp(() => h(FieldRow<typeof record>, { field, record, locked: false })).mount(page)
  const input = page.querySelector('input')!
  input.focus()
  input.value = typed.replace('|', '')
  input.setSelectionRange(typed.indexOf('|'), typed.indexOf('|'))
  input.dispatchEvent(new Event('input'))
  await nextTick()
  const caret = input.selectionStart!
  expect(`${input.value.slice(0, caret)}|${input.value.slice(caret)}`).toBe(left)
  expect(record.reading).toBe(left.replace('|', ''))
  page.remove()
})

test('choices that could not be had without signal come by themselves when it is back', async () => {
  const dict = vi.fn(async () => [{ value: '1', label: '合格' }]).mockRejectedValueOnce(new RequestFailed('', -1))
  const page = document.createElement('div')
  const field = { key: 'result', label: '是否合格', type: 'radio', dict } as const
  const app = createApp(() => h(FieldRow<{ result?: string }>, { field, record: {}, locked: false }))
  app.config.errorHandler = () => {}
  app.mount(page)
  await vi.waitFor(() => expect(page.textContent).toContain('选项加载失败，重试'))
  reconnections.tell()
  await vi.waitFor(() => expect(page.textContent).toContain('合格'))
  expect(page.textContent).not.toContain('失败')
})

test.each(['12.5', '12,5', '12。5'])('a whole number takes nothing after the point of %s', async typed => {
  const record = reactive({ count: '' })
  const page = document.createElement('div')
  const field = { key: 'count', label: '数量', type: 'digit' } as const
  createApp(() => h(FieldRow<typeof record>, { field, record, locked: false })).mount(page)
  const input = page.querySelector('input')!
  for (const key of typed) {
    input.value += key
    input.dispatchEvent(new Event('input'))
    await nextTick()
  }
  expect(record.count).toBe('12')
  expect(input.value).toBe('12.')
  input.dispatchEvent(new Event('blur'))
  await nextTick()
  expect(input.value).toBe('12')
})

test('a step button goes on while it is held, and the click that ends the hold is no step', async () => {
  vi.useFakeTimers()
  const record = reactive({ distance: '5' })
  const page = document.createElement('div')
  const field = { key: 'distance', label: '距离', step: { by: 1 }, signed: true } as const
  createApp(() => h(FieldRow<typeof record>, { field, record, locked: false })).mount(page)
  const [sign, , more] = page.querySelectorAll('button')
  const at = (event: string) => more.dispatchEvent(new Event(event))
  const tap = () => [at('pointerdown'), at('pointerup'), more.click()]
  tap()
  expect(record.distance).toBe('6')
  at('pointerdown')
  await vi.advanceTimersByTimeAsync(700)
  at('pointerup')
  more.click()
  await vi.advanceTimersByTimeAsync(700)
  expect(record.distance).toBe('9')
  more.click()
  expect(record.distance, 'by the keyboard').toBe('10')
  sign.click()
  expect(record.distance).toBe('-10')
  const pressed = new Event('mousedown', { cancelable: true })
  sign.dispatchEvent(pressed)
  expect(pressed.defaultPrevented, 'the number is not left before it has its sign').toBe(true)
})

test('a comma in an angle becomes a point also while the keyboard still composes', async () => {
  const record = reactive({ d: '', f: '', m: '' })
  const page = document.createElement('div')
  const clean = cleanNumber({ whole: 2 })
  const field: Field<typeof record> = { key: 'd', label: '角度', angle: ['f', 'm'], clean }
  createApp(() => h(FieldRow<typeof record>, { field, record, locked: false })).mount(page)
  const minutes = page.querySelectorAll('input')[1]
  minutes.value = '5，2'
  minutes.dispatchEvent(new InputEvent('input', { isComposing: true }))
  await nextTick()
  expect(record.f).toBe('5.2')
})

test('what a form lacks comes into sight, also in a row of many', () => {
  const page = document.body.appendChild(document.createElement('div'))
  page.dataset.screen = 'form'
  const shown = vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue()
  const inRow = [{ key: 'depth', label: '深度', required: true }] as const
  const fields: Field<Record<string, unknown>>[] = [
    { key: 'name', label: '名称', required: true },
    { key: 'pits', label: '基坑', required: true, rows: { fields: inRow } },
  ]
  const record = reactive({ name: '1号', pits: [{ depth: '3' }, { depth: '' }] })
  createApp(() => h(FormFields<Record<string, unknown>>, { fields, record })).mount(page)
  expect(passes(gaps(fields, record), () => {})).toBe(false)
  expect(shown.mock.contexts).toEqual([page.querySelectorAll('input')[2].closest('.van-field')])
  page.remove()
})
