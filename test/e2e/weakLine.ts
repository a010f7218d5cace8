import { setTimeout as pause } from 'node:timers/promises'
import { Reply } from '../../demo/answers'

/** Without these a record cannot be opened, named or counted, nor a choice be offered: no server leaves them out. */
const always = /(id|ids|no|name|label|value|code|type|num|count|total|size|status|res|flag|success)$/i

/**
 * Servers at the end of a weak line: each answer takes its own time, so that their order differs from run to run, and
 * lacks a quarter of the members that may be missing. The same seed makes the same run.
 */
export function weakLine(seed: number) {
  /** From 0 to 1, the same for the same words. */
  function share(...words: string[]) {
    let sum = seed
    for (const letter of words.join(' ')) sum = (sum * 31 + letter.charCodeAt(0) * seed) % 99_991
    return (sum % 1000) / 1000
  }

  return async (path: string, reply: Reply) => {
    await pause(50 + 450 * share(path))
    if (!reply.type.includes('json') || typeof reply.body !== 'string') return reply
    // some answer a bare word
    if (!/^[[{]/.test(reply.body)) return reply
    // without its coordinates a position is none
    if (path.includes('/Location/')) return reply
    const isMissing = (key: string, value: unknown) =>
      !!key && !/^\d+$/.test(key) && typeof value !== 'object' && !always.test(key) && share(path, key) < 0.25
    const rest = JSON.parse(reply.body, (key, value) => (isMissing(key, value) ? undefined : value))
    return new Reply(reply.status, JSON.stringify(rest), reply.type)
  }
}

/** A button that has gone down by so many pixels, or up. */
export interface Move {
  text: string
  by: number
}
/**
 * Runs in the page: looks twenty times in a second, and notes what moves although it could be tapped. A finger needs a
 * while, so what was seen in its place only once or twice does not count.
 */
export const watchMoves = `(() => {
  const seen = new Map()
  let [moves, wanted] = [[], '']
  window.movesOf = name => {
    const found = moves
    seen.clear()
    ;[moves, wanted] = [[], name]
    return found
  }
  function placesOn(screen) {
    const places = new Map()
    for (const part of screen.querySelectorAll('button, a, [role=button], [role=tab], .van-field, .tappable')) {
      const { top, height } = part.getBoundingClientRect()
      const text = (part.textContent || part.getAttribute('aria-label') || '').trim().slice(0, 60)
      const isInWindow = height && top > 50 && top < innerHeight - 20
      const isInSight = isInWindow && part.checkVisibility({ visibilityProperty: true })
      // of two alike nobody can say which has moved
      if (isInSight && text) places.set(text, places.has(text) ? undefined : top)
    }
    return places
  }
  function look() {
    setTimeout(() => requestAnimationFrame(look), 40)
    const top = [...document.querySelectorAll('[data-screen]')].at(-1)
    const isCovered = document.querySelector('.shade')
    if (isCovered || !top || top.dataset.screen !== wanted) return seen.clear()
    const places = placesOn(top)
    for (const [text, at] of places) {
      const before = seen.get(text)
      const by = Math.round(at - before?.at)
      if (Math.abs(by) > 24 && before.looks >= 3 && performance.now() - before.since > 120) moves.push({ text, by })
      if (at === undefined) seen.delete(text)
      else if (!before || Math.abs(by) > 2) seen.set(text, { at, looks: 1, since: performance.now() })
      else before.looks++
    }
    for (const text of seen.keys()) if (!places.has(text)) seen.delete(text)
  }
  addEventListener('DOMContentLoaded', look)
})()`
