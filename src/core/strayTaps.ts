import { watch } from 'vue'
import { feedback } from './feedback'

/** Milliseconds. A tap that comes sooner after something has opened under the finger cannot have meant it. */
const reaction = 350
/** A question or a sheet that a tap has called for opens within this time; one that opens later is a surprise. */
const atOnce = 100
/** The two halves of a double tap lie no farther apart, in pixels. */
const nearby = 40
let surprisedAt = -Infinity
/** Says that something has just come or moved that no tap has called for: a finger on its way meant what was there. */
export const noteSurprise = () => (surprisedAt = performance.now())

/** The button, not the picture in it that was hit. */
const thingOf = (element: Element | null) => element?.closest('button, a, label, [role=button]') ?? element

/**
 * Drops taps of a finger that cannot have meant what it hits: the second half of a double tap on "⋯", which would hit
 * "删除图片" in the sheet that has just opened there, or a tap on the home as a question opens over it by itself. Quick
 * taps on one thing count, as do those on things that lie apart; the mouse and the keyboard are never held up.
 */
export function dropStrayTaps() {
  let last = { thing: null as Element | null, x: 0, y: 0, at: -Infinity }
  function opened(open: number, before: number) {
    if (open > before && performance.now() - last.at > atOnce) noteSurprise()
  }
  watch(() => feedback.questions.length + feedback.sheets.length, opened, { flush: 'sync' })

  /** Whether another thing lies now where the finger has just tapped. */
  function hitsWhatCame(thing: Element | null, { clientX, clientY, timeStamp }: MouseEvent) {
    if (timeStamp - last.at > reaction || Math.hypot(clientX - last.x, clientY - last.y) > nearby) return false
    // who goes back by two screens taps their arrows quickly, and loses nothing
    if (thing === last.thing || thing?.matches('.screen-back')) return false
    // a tap turns the wheel of a date, and the next one in the same place turns it further
    if (thing?.matches('.van-picker-column__item') && thing.parentElement === last.thing?.parentElement) return false
    return thingOf(document.elementFromPoint(last.x, last.y)) !== last.thing
  }
  function tapped(event: PointerEvent) {
    if (event.pointerType !== 'touch') return
    const thing = thingOf(event.target as Element)
    if (event.timeStamp - surprisedAt < reaction || hitsWhatCame(thing, event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else last = { thing, x: event.clientX, y: event.clientY, at: performance.now() }
  }
  // ahead of all others
  addEventListener('click', tapped, { capture: true })
}
