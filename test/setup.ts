import timers from 'node:timers'
import { afterAll, afterEach, beforeEach, expect, vi } from 'vitest'

// Test files share their workers, but nothing else: each loads the client anew, on an empty page and an empty phone.
vi.unstubAllGlobals()
vi.resetModules()
localStorage.clear()

/** Ends what this file's client listens to: the next file has the same page. */
const hearing = new AbortController()
for (const target of [globalThis, document]) {
  const listen = target.addEventListener
  target.addEventListener = (type: string, heard: any, options: AddEventListenerOptions | boolean = {}) =>
    listen.call(target, type, heard, {
      signal: hearing.signal,
      ...(typeof options === 'object' ? options : { capture: options }),
    })
  afterAll(() => void (target.addEventListener = listen))
}
const { resetClient, settled, strays } = await import('./client')
const globals = new Set(Object.keys(globalThis))

/** A wait ends as soon as its check passes: only a fault meets this limit, not a busy machine. */
const { waitFor } = vi
vi.waitFor = (check, options = { timeout: 20_000, interval: 10 }) => waitFor(check, options)

afterAll(async () => {
  // what still runs comes to its end here, not in the next file
  await settled()
  hearing.abort()
  for (const key of Object.keys(globalThis)) if (!globals.has(key)) Reflect.deleteProperty(globalThis, key)
  vi.waitFor = waitFor
  document.head.replaceChildren()
  document.body.replaceChildren()
})

/** What one test has begun must not happen during the next: a notice that it left turns into a toast. */
const started: NodeJS.Timeout[] = []
for (const name of ['setTimeout', 'setInterval'] as const) {
  const start = (...given: Parameters<typeof setTimeout>) => {
    started.push(timers[name](...given))
    return started.at(-1)
  }
  Object.assign(globalThis, { [name]: Object.assign(start, timers[name]) })
}

beforeEach(resetClient)
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  for (const timer of started.splice(0)) clearTimeout(timer)
  expect(strays(), 'what went nowhere').toEqual([])
})
