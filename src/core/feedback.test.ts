import { expect, test } from 'vitest'
import { alert, feedback } from './feedback'

test('what went wrong for several requests at once is told once, and again when it happens again', async () => {
  const told = [alert('提示', '服务器繁忙'), alert('提示', '服务器繁忙'), alert('提示', '没有权限')]
  expect(feedback.questions.map(one => one.text)).toEqual(['服务器繁忙', '没有权限'])
  for (const one of feedback.questions.slice()) one.answer(true)
  await Promise.all(told)
  void alert('提示', '服务器繁忙')
  expect(feedback.questions.length).toBe(1)
})
