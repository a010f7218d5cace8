import { expect, test } from 'vitest'
import { createApp } from 'vue'
import { newLife, resumedIn } from '@/core/screens'
import ResumedNote from './ResumedNote.vue'

test.each([
  [{}, '已恢复12月21日未提交的内容', 1],
  [{ isInDoubt: () => true }, '已恢复12月21日提交后未确认的内容', 0],
  [{ allGone: true }, '12月21日未提交的内容已过期', 0],
])('it says what has come back, and what of it can be cleared: %o', (state, text, buttons) => {
  const element = document.createElement('div')
  const life = newLife()
  life.resumed.set('form', { day: '2020-12-21', ...state, discard: async () => {} })
  const app = createApp(ResumedNote, { draft: resumedIn(life)! })
  app.mount(element)
  expect(element.textContent).toContain(text)
  expect(element.querySelectorAll('button')).toHaveLength(buttons)
  app.unmount()
})
