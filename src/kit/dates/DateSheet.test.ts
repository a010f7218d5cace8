import { expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import DateSheet from './DateSheet.vue'
import type { DateOptions } from './pickDate'

/** What is answered when these buttons are tapped one after the other. */
async function answersOf(options: DateOptions, ...buttons: string[]) {
  vi.setSystemTime(new Date(2026, 11, 27, 9))
  const onDone = vi.fn()
  const page = document.createElement('div')
  createApp(DateSheet, { ...options, onDone }).mount(page)
  for (const text of buttons) {
    await nextTick()
    ;[...page.querySelectorAll('button')].find(one => one.textContent === text)!.click()
  }
  await vi.waitFor(() => expect(onDone).toHaveBeenCalledTimes(buttons.filter(text => text === '确定').length))
  return onDone.mock.calls.flat()
}

test.each([
  ['the nearest day of the next year', { min: '2027-01-01' }, '2027-01-01'],
  ['the nearest day of the last one', { max: '2025-02-03' }, '2025-02-03'],
  ['today', { min: '2016-02-01' }, '2026-12-27'],
])('a date is first offered as %s', async (_case, bounds, offered) => {
  expect(await answersOf(bounds, '确定', '今天', '确定')).toEqual([offered, offered])
})

test.each([
  ['an old day stays as it is', { value: '1998-05-03' }, '1998-05-03'],
  [
    'in place of a day out of reach the one that is shown is meant',
    { value: '2026-12-27', max: '2026-12-01' },
    '2026-12-01',
  ],
])('%s', async (_case, options, answered) => {
  expect(await answersOf(options, '确定')).toEqual([answered])
})

test('the time is answered at which a wheel comes to rest, also when 确定 is tapped while it still turns', async () => {
  vi.setSystemTime(new Date(2026, 11, 27, 9))
  const onDone = vi.fn()
  const page = document.createElement('div')
  createApp(DateSheet, { kind: 'minute', value: '2026-12-27 08:00', onDone }).mount(page)
  await nextTick()
  const hours = page.querySelectorAll('.van-picker-column')[3]
  const finger = (type: string, clientY: number) =>
    hours.dispatchEvent(Object.assign(new Event(type, { cancelable: true }), { touches: [{ clientX: 0, clientY }] }))
  finger('touchstart', 200)
  finger('touchmove', 100)
  vi.setSystemTime(Date.now() + 1000)
  finger('touchend', 100)
  await nextTick()
  ;[...page.querySelectorAll('button')].find(one => one.textContent === '确定')!.click()
  await vi.waitFor(() => expect(onDone).toHaveBeenCalledWith('2026-12-27 10:00'))
})
