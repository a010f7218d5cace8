/*
 * Checks which clicks the capture listener of `dropStrayTaps` lets through to the page. A fake
 * clock sets the pause between taps, and each tap is a synthetic click on the body's first
 * element. A dropped one never reaches the button's handler, so it is missing from `heard`. The
 * listener and the times it compares with outlive each test.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openScreen, settled } from '../../test/client'
import { confirm, feedback } from './feedback'
import { onLongAway } from './renewal'
import { resumes } from './screens'
import { dropStrayTaps } from './strayTaps'

beforeAll(dropStrayTaps)

/** Each test begins its clock at 0, but what listens goes on: it has to be later each time. */
let begins = 0
/** What was tapped, as the page has heard it. */
let heard: string[]
/** "⋯" opens a sheet whose "删除" lies in the same place; "＋" stays where it is. */
beforeEach(() => {
  vi.useFakeTimers()
  // Were the clock to fall back, the time since the last tap would be negative, hence below 350
  // ms, and a first tap could be dropped.
  vi.advanceTimersByTime((begins += 10_000))
  heard = []
  const shown = (text: string, then = () => {}) => {
    const button = document.createElement('button')
    button.textContent = text
    button.onclick = () => {
      heard.push(text)
      then()
    }
    document.body.replaceChildren(button)
  }
  shown('⋯', () => shown('删除'))
  document.elementFromPoint = () => document.body.firstElementChild
  return () => document.body.replaceChildren()
})
/**
 * An x of 250 lies 150 pixels from the default 100, beyond the 40 that count as the same place.
 */
function tap({ x = 100, pointerType = 'touch' } = {}) {
  const how = { clientX: x, clientY: 100, pointerType, bubbles: true, cancelable: true }
  document.body.firstElementChild!.dispatchEvent(new PointerEvent('click', how))
}

test.each([
  ['the second half of a double tap', 150, {}, ['⋯']],
  ['a tap after a look', 400, {}, ['⋯', '删除']],
  ['another finger elsewhere', 150, { x: 250 }, ['⋯', '删除']],
  ['the mouse', 150, { pointerType: 'mouse' }, ['⋯', '删除']],
])('what has just come under the finger: %s', (_case, pause, second, hits) => {
  tap()
  vi.advanceTimersByTime(pause)
  // After 150 ms "删除" lies where "⋯" was tapped, so this tap is dropped; 400 ms exceeds the limit
  // of 350.
  tap(second)
  expect(heard).toEqual(hits)
})

test('quick taps on one thing all count', () => {
  const plus = document.body.firstElementChild as HTMLElement
  plus.onclick = () => heard.push('＋')
  for (let count = 0; count < 3; count++) {
    tap()
    vi.advanceTimersByTime(120)
  }
  expect(heard).toHaveLength(3)
})

test('quick taps turn the wheel of a date step by step, though each hits another entry', () => {
  const wheel = document.createElement('ul')
  wheel.innerHTML = '<li role="button" class="van-picker-column__item"></li>'.repeat(3)
  document.body.replaceChildren(wheel)
  let hits = 0
  wheel.onclick = () => hits++
  for (const entry of wheel.children) {
    // The hit test finds the new entry, not the one tapped before: only their shared parent lets
    // this tap pass.
    document.elementFromPoint = () => entry
    entry.dispatchEvent(new PointerEvent('click', { pointerType: 'touch', bubbles: true, cancelable: true }))
    vi.advanceTimersByTime(200)
  }
  expect(hits).toBe(3)
})

test('a question that opens by itself is not answered by a finger on its way; one that a tap has opened may be', () => {
  void confirm('系统提示', '貌似没有信号了', { cancel: '退出' })
  vi.advanceTimersByTime(200)
  tap()
  expect(heard).toEqual([])
  vi.advanceTimersByTime(200)
  tap()
  expect(heard).toEqual(['⋯'])
  // No time has passed since the tap that counted, so this question is no surprise, and the first
  // one is 400 ms old.
  void confirm('提示', '确定提交？')
  vi.advanceTimersByTime(200)
  tap({ x: 250 })
  expect(heard).toEqual(['⋯', '删除'])
  expect(feedback.questions).toHaveLength(2)
})

test('rows that are renewed when the app is opened again do not come under a finger on its way', async () => {
  openScreen(() => onLongAway(async () => {}))
  await settled(resumes.tell(20 * 60_000))
  tap()
  expect(heard).toEqual([])
  vi.advanceTimersByTime(400)
  tap()
  expect(heard).toEqual(['⋯'])
})

test('a list that is renewed below the screen that is in front holds up no tap there', async () => {
  let arrive = () => {}
  const list = openScreen(() => onLongAway(() => new Promise<void>(resolve => (arrive = resolve))))
  resumes.tell(20 * 60_000)
  // The list is covered while its renewal is still pending, so the rows arrive behind another
  // screen.
  list.cover()
  await settled(arrive())
  tap()
  expect(heard).toEqual(['⋯'])
})
