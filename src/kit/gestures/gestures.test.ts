import { expect, test, vi } from 'vitest'
import { createApp, h, withDirectives } from 'vue'
import { touchEle, vHoldAction, vTouchMoveAction } from './gestures'

function element(directive: typeof vHoldAction, run: () => void, tap = () => {}) {
  const page = document.body.appendChild(document.createElement('div'))
  createApp({ render: () => withDirectives(h('button', { onClick: tap }), [[directive, run]]) }).mount(page)
  const button = page.querySelector('button')!
  const send = (name: string, more = {}) =>
    button.dispatchEvent(Object.assign(new Event(name, { bubbles: true, cancelable: true }), more))
  return { button, send }
}
const at = (x: number, y = 0) => ({ clientX: x, clientY: y })

test('a long press counts from half a second on, once, and is no tap', () => {
  vi.useFakeTimers()
  const [held, tapped, heard] = [vi.fn(), vi.fn(), vi.fn()]
  const { button, send } = element(vHoldAction, held, tapped)
  button.addEventListener('onhold', heard)

  send('pointerdown', at(5))
  vi.advanceTimersByTime(499)
  send('pointerup')
  send('click')
  send('pointerdown', at(5))
  send('pointermove', at(40))
  vi.advanceTimersByTime(900)
  expect(held).not.toHaveBeenCalled()
  expect(tapped).toHaveBeenCalledOnce()

  send('pointerdown', at(5))
  send('pointermove', at(8))
  vi.advanceTimersByTime(900)
  send('pointerup')
  send('click')
  expect(held).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: 'pointerdown' }))
  expect(heard).toHaveBeenCalledOnce()
  expect(tapped).toHaveBeenCalledOnce()
})

test('a sliding finger tells on every move which element lies under it', () => {
  const towers = [1, 2, 3].map(() => document.createElement('i'))
  document.elementFromPoint = x => towers[x]
  const seen: unknown[] = []
  const { send } = element(vTouchMoveAction, () => seen.push(touchEle.value))
  send('touchmove', { touches: [at(0)] })
  expect(send('touchstart')).toBe(false)
  for (const x of [0, 1, 2]) send('touchmove', { touches: [at(x)] })
  send('touchend')
  send('touchmove', { touches: [at(0)] })
  expect(seen).toEqual(towers)
})
