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

test('where the keyboard leaves little of the page, the title makes room until it closes', () => {
  const view = Object.assign(new EventTarget(), { height: 390, scale: 1 })
  vi.stubGlobal('innerWidth', 844)
  vi.stubGlobal('innerHeight', 390)
  stayAboveKeyboard(view as unknown as VisualViewport)
  const field = document.body.appendChild(document.createElement('input'))
  field.scrollIntoView = () => {}
  field.focus()
  function isCramped(height: number, page = 390) {
    vi.stubGlobal('innerHeight', page)
    Object.assign(view, { height }).dispatchEvent(new Event('resize'))
    return document.documentElement.classList.contains('cramped')
  }
  expect(isCramped(180), 'it lies over the page').toBe(true)
  expect(isCramped(390)).toBe(false)
  expect(isCramped(180, 180), 'the page has become smaller').toBe(true)
  expect(isCramped(390)).toBe(false)
  vi.stubGlobal('innerWidth', 390)
  expect(isCramped(844, 844)).toBe(false)
  expect(isCramped(520, 844), 'much is left').toBe(false)
  expect(isCramped(280, 280)).toBe(true)
  field.blur()
  expect(isCramped(270, 270), 'beside another app').toBe(false)
  field.remove()
})
