import { expect, test, vi } from 'vitest'
import { stayAboveKeyboard } from './keyboard'

test('the page ends above the keyboard, and the field that is typed into is in sight', () => {
  const view = Object.assign(new EventTarget(), { height: innerHeight, scale: 1 })
  stayAboveKeyboard(view as unknown as VisualViewport)
  const field = document.body.appendChild(document.createElement('textarea'))
  field.scrollIntoView = vi.fn()
  field.focus()
  const covered = (height: number, scale = 1) => {
    Object.assign(view, { height, scale }).dispatchEvent(new Event('resize'))
    return document.documentElement.style.getPropertyValue('--keyboard')
  }
  expect(covered(innerHeight - 300.4)).toBe('300px')
  expect(field.scrollIntoView).toHaveBeenCalledOnce()
  expect(covered(innerHeight)).toBe('0px')
  expect(covered(innerHeight / 2, 2), 'with two fingers the user has drawn it larger').toBe('0px')
  document.documentElement.style.setProperty('--zoom', '1.5')
  expect(covered(innerHeight - 300), 'with larger texts').toBe('200px')
  document.documentElement.style.removeProperty('--zoom')
  field.remove()
})
