import { expect, test } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import FieldRow from './FieldRow.vue'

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
  expect([record.limit, input.value]).toEqual(['10~15', '10~15'])
  expect([await typed('10~1'), await typed('10'), await typed('10x')]).toEqual(['10~1', '10', '10'])

  // as when a server's answer comes late
  record.limit = '10/15'
  await nextTick()
  expect(record.limit).toBe('10/15')
})
