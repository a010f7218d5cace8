import { expect, test, vi } from 'vitest'
import { alert, feedback, toast } from './feedback'

test('what went wrong for several requests at once is told once, and again when it happens again', async () => {
  const told = [alert('提示', '服务器繁忙'), alert('提示', '服务器繁忙'), alert('提示', '没有权限')]
  expect(feedback.questions.map(one => one.text)).toEqual(['服务器繁忙', '没有权限'])
  for (const one of feedback.questions.slice()) one.answer(true)
  await Promise.all(told)
  void alert('提示', '服务器繁忙')
  expect(feedback.questions.length).toBe(1)
})

test('what is said while the phone is in a pocket can still be read when it comes out', () => {
  vi.useFakeTimers()
  const state = vi.spyOn(document, 'visibilityState', 'get')
  function turn(now: DocumentVisibilityState) {
    state.mockReturnValue(now)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const said = () => feedback.toasts.map(({ text }) => text)
  turn('hidden')
  toast('网络超时，请稍后再试!')
  vi.advanceTimersByTime(60_000)
  turn('visible')
  vi.advanceTimersByTime(2400)
  expect(said()).toEqual(['网络超时，请稍后再试!'])
  vi.advanceTimersByTime(100)
  expect(said()).toEqual([])
})
