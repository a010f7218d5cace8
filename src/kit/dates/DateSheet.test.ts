import { expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import DateSheet from './DateSheet.vue'

test.each([
  ['the nearest day of the next year', { min: '2027-01-01' }, '2027-01-01'],
  ['the nearest day of the last one', { max: '2025-02-03' }, '2025-02-03'],
  ['today', { min: '2016-02-01' }, '2026-12-27'],
])('a date is first offered as %s', async (_case, bounds, offered) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 27, 9), toFake: ['Date'] })
  const onDone = vi.fn()
  const page = document.createElement('div')
  createApp(DateSheet, { ...bounds, onDone }).mount(page)
  const tap = (text: string) => [...page.querySelectorAll('button')].find(one => one.textContent === text)!.click()
  for (const times of [1, 2]) {
    await nextTick()
    tap('确定')
    await vi.waitFor(() => expect(onDone).toHaveBeenCalledTimes(times))
    tap('今天')
  }
  expect(onDone.mock.calls).toEqual([[offered], [offered]])
})
