import { expect, test } from 'vitest'
import { createApp } from 'vue'
import ResumedNote from './ResumedNote.vue'

test.each([
  [false, '已恢复12月21日未提交的内容', 1],
  [true, '12月21日未提交的内容已过期', 0],
])('only what has come back can be cleared; all gone: %s', (allGone, text, buttons) => {
  const element = document.createElement('div')
  const app = createApp(ResumedNote, { draft: { day: '2020-12-21', allGone, discard: async () => {} } })
  app.mount(element)
  expect(element.textContent).toContain(text)
  expect(element.querySelectorAll('button')).toHaveLength(buttons)
  app.unmount()
})
