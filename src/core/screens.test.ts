import { expect, test, vi } from 'vitest'
import { openScreen, settled, shownScreen, signIn, toasts } from '../../test/client'
import { onBackKey, pressBack } from './backKey'
import { choose, feedback } from './feedback'
import { whenOutdated } from './renewal'
import { RequestFailed } from './requestFailed'
import {
  ask as askTyped,
  back,
  beforeLeaving,
  backOrGoto as backToTyped,
  clearCache,
  currentPath,
  every,
  goHome,
  gotoNamed as goto,
  later,
  onShown,
  resumes,
  returnAnew as returnAnewTyped,
  screen,
  setGuard,
  stack,
} from './screens'
import { addScreens, needLoginView, replaceTable } from './screenTable'
import { forgetSession } from './session'

// the table below is these tests' own: its states take none of the real ones' parameters
const ask = askTyped as (name: string) => Promise<unknown>
const backOrGoto = backToTyped as (name: string) => void
const returnAnew = returnAnewTyped as (name: string) => void

const page = () => Promise.reject(new Error('not drawn'))
const table = () =>
  replaceTable({
    index: screen(page, {}, { root: true }),
    indexForDishi: screen(page, {}, { root: true }),
    login: screen(page, {}, { root: true, open: true }),
    DaoxianList: screen(page, { kind: 'conductor' }),
    DaoxianForm: screen(page),
  })
const names = () => stack.map(open => open.name)

test('a state opens a fresh screen each time, and going back shows the one before as it was left', () => {
  table()
  goto('index')
  goto('DaoxianList', { item: { id: '1' } })
  const first = stack[1]
  expect(shownScreen()).toEqual({ name: 'DaoxianList', params: { kind: 'conductor', item: { id: '1' } } })
  const told = vi.fn()
  first.life.returned.add(told)
  goto('DaoxianList', { item: { id: '2' } })
  expect({ shown: first.life.shown.value, item: stack[2].params.item }).toEqual({ shown: false, item: { id: '2' } })
  back()
  expect({ top: stack.at(-1), shown: first.life.shown.value, told: told.mock.calls.length }).toEqual({
    top: first,
    shown: true,
    told: 1,
  })
  expect(currentPath()).toBe('/DaoxianList')
})

test('a home and the login end whatever lay below them; on the lowest screen there is no way back', () => {
  table()
  goto('index')
  goto('DaoxianList')
  goto('index')
  expect(names()).toEqual(['index'])
  back()
  expect(names()).toEqual(['index'])
  expect(pressBack()).toBe(false)
  expect(needLoginView()).toEqual(['index', 'indexForDishi', 'DaoxianList', 'DaoxianForm'])
})

test('a sheet does not outlive its screen: one that a message or an ended session opens is not covered by it', async () => {
  table()
  goto('index')
  const chosen = choose('相别', [{ text: 'A相' }])
  goto('login')
  expect({ chosen: await chosen, sheets: feedback.sheets.length }).toEqual({ chosen: undefined, sheets: 0 })
})

test('a name that no state carries says so and changes nothing', () => {
  table()
  goto('index')
  goto('work')
  goto('__proto__')
  expect(names()).toEqual(['index'])
  expect(toasts()).toEqual(['该功能暂未开放'])
})

test('the guard may forbid every change, also the way back', () => {
  table()
  goto('index')
  goto('DaoxianList')
  setGuard(target => target !== 'index' && target !== 'DaoxianForm')
  goto('DaoxianForm')
  back()
  expect(names()).toEqual(['index', 'DaoxianList'])
})

test.each([
  ['indexForDishi', 'indexForDishi'],
  ['index', 'index'],
  ['DaoxianList', 'index'],
])('the way home from above %s leads to %s', async (lowest, home) => {
  table()
  goto(lowest)
  goto('DaoxianForm')
  await goHome()
  expect(names()).toEqual([home])
})

test.each([
  [false, ['index', 'DaoxianForm']],
  [true, ['index']],
])('the way home from above a form asks first: leaves it %s', async (leaves, left) => {
  table()
  for (const name of ['index', 'DaoxianForm', 'DaoxianList']) goto(name)
  stack[1].life.holds.add(() => Promise.resolve(leaves))
  await goHome()
  expect(names()).toEqual(left)
})

test('backOrGoto skips what lies between', () => {
  table()
  for (const name of ['index', 'DaoxianList', 'DaoxianForm', 'DaoxianForm']) goto(name)
  backOrGoto('DaoxianList')
  expect(names()).toEqual(['index', 'DaoxianList'])
  backOrGoto('DaoxianForm')
  expect(names()).toEqual(['index', 'DaoxianList', 'DaoxianForm'])
})

test('backOrGoto leaves the form open from which an unsent record was opened, also from a pad above that', () => {
  table()
  for (const name of ['index', 'DaoxianList', 'DaoxianForm', 'DaoxianForm', 'DaoxianForm']) goto(name)
  stack[3].life.broughtBack = 'left DaoxianForm 1'
  backOrGoto('DaoxianList')
  expect(names()).toEqual(['index', 'DaoxianList', 'DaoxianForm'])
})

test('after clearCache the way back is the same, but leads to screens built anew', () => {
  table()
  for (const name of ['index', 'DaoxianList', 'DaoxianForm']) goto(name)
  const [, list, form] = stack
  clearCache()
  expect(stack.at(-1)).toBe(form)
  back()
  expect(names()).toEqual(['index', 'DaoxianList'])
  expect(stack[1].id).not.toBe(list.id)
  expect(stack[1].life.shown.value).toBe(true)
})

test('clearCache leaves a form below as it is, with all that was entered', () => {
  table()
  for (const name of ['index', 'DaoxianForm', 'DaoxianList']) goto(name)
  const [, form] = stack
  form.life.holds.add(() => true)
  clearCache()
  back()
  expect(stack[1]).toBe(form)
})

test('returnAnew leads to the list below, built anew, and leaves all others as they are', () => {
  table()
  for (const name of ['index', 'DaoxianList', 'DaoxianForm']) goto(name)
  const [home, list] = stack
  returnAnew('DaoxianList')
  expect(names()).toEqual(['index', 'DaoxianList'])
  expect({ homeKept: stack[0].id === home.id, listKept: stack[1].id === list.id }).toEqual({
    homeKept: true,
    listKept: false,
  })
})

test('the back key closes what lies on top first', () => {
  table()
  goto('index')
  goto('DaoxianList')
  const closed: string[] = []
  const viewer = onBackKey(100, () => void closed.push('viewer'))
  const sheet = onBackKey(200, () => void closed.push('sheet'))
  onBackKey(300, () => false)
  pressBack()
  sheet()
  pressBack()
  expect({ closed, screens: names() }).toEqual({ closed: ['sheet', 'viewer'], screens: ['index', 'DaoxianList'] })
  viewer()
  pressBack()
  expect(names()).toEqual(['index'])
})

test('timers rest while another screen lies above, and end with theirs', () => {
  vi.useFakeTimers()
  const polled = vi.fn()
  const once = vi.fn()
  const returned = vi.fn()
  const screen = openScreen(() => {
    every(1000, polled)
    later(5000, once)
    onShown(returned)
  })
  vi.advanceTimersByTime(2000)
  screen.cover()
  vi.advanceTimersByTime(2000)
  expect(polled).toHaveBeenCalledTimes(2)
  screen.show()
  vi.advanceTimersByTime(500)
  expect({ polled: polled.mock.calls.length, returned: returned.mock.calls.length }).toEqual({ polled: 2, returned: 1 })
  screen.leave()
  vi.advanceTimersByTime(10_000)
  expect({ polled: polled.mock.calls.length, once: once.mock.calls.length }).toEqual({ polled: 2, once: 0 })
})

test('a state that two tables give stops the start', () => {
  table()
  expect(() => addScreens({ DaoxianForm: screen(page) })).toThrow('DaoxianForm')
})

test.each([
  ['answers', () => (stack.at(-1)!.params.answer as (text: string) => void)('塔'), '塔'],
  ['is left', back, undefined],
  ['is swept away by the login', () => goto('login'), undefined],
])('whoever asks a screen hears from it when it %s', async (_, end, result) => {
  table()
  goto('index')
  const asked = ask('DaoxianList')
  end()
  expect({ answer: await asked, screens: names().length }).toEqual({ answer: result, screens: 1 })
})

test('the back key asks a screen that has something to lose; the screen itself ends without a question', async () => {
  table()
  goto('index')
  goto('DaoxianForm')
  const hold = vi.fn(async () => false)
  openScreen(() => beforeLeaving(hold), stack[1].life)
  pressBack()
  await settled()
  expect(names()).toEqual(['index', 'DaoxianForm'])
  back()
  expect({ screens: names(), hold: hold.mock.calls.length }).toEqual({ screens: ['index'], hold: 1 })
})

test('what was renewed on the way back to it in the morning stays as it is while the user takes a photo', () => {
  vi.setSystemTime(new Date(2026, 11, 1, 20))
  const renew = vi.fn()
  const { cover, show } = openScreen(() => whenOutdated(renew))
  cover()
  vi.setSystemTime(new Date(2026, 11, 2, 7))
  show()
  resumes.tell(3000)
  expect(renew).toHaveBeenCalledTimes(1)
  resumes.tell(20 * 60_000)
  expect(renew).toHaveBeenCalledTimes(2)
})

test('who logs out while the home is being renewed is not told at the login that it is out of date', async () => {
  signIn()
  let locate = () => {}
  const { cover, show } = openScreen(() =>
    whenOutdated(async () => {
      await new Promise<void>(found => (locate = found))
      throw new RequestFailed('/towers', 401)
    }),
  )
  cover()
  show()
  await forgetSession()
  await settled(locate())
  expect(toasts()).toEqual([])
})
