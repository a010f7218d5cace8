/*
 * Runs the real `phone` object against a stubbed `cordova`, `navigator` and page visibility. Each
 * test loads a fresh copy of the module, because the last fix, the running watches and the
 * put-away flag live in module variables and would leak from one test into the next. The position
 * tests start a request first, then move the fake clock through its waiting times, and only then
 * look at the result.
 */
import { expect, test, vi } from 'vitest'

/** The phone as the client has it, not the scripted one of the other tests. */
async function realPhone() {
  vi.resetModules()
  return (await import('./phone')).phone
}

test.each([
  ['Class not found', 'stood in'],
  ['Invalid action', 'stood in'],
  ['相机被占用', 'failed: 相机被占用'],
])('a shell that answers "%s": %s', async (failure, outcome) => {
  const phone = await realPhone()
  // The first two texts match `isLacking`, whatever their case, so `exec` turns to `standIn`;
  // another failure reaches the caller.
  vi.stubGlobal('cordova', { exec: (_ok: unknown, no: (failure: string) => void) => no(failure) })
  phone.standIn = async () => 'stood in'
  expect(await phone.exec('Camera', 'takePicture', []).catch(text => `failed: ${text}`)).toBe(outcome)
})

test.each([
  ['who stands still is where the watch has seen him last', false, 36],
  ['who has driven on with the phone put away is not at the last tower any more', true, 37],
])('%s', async (_, putAway, latitude) => {
  const phone = await realPhone()
  let [id, now] = [0, 36]
  const running = new Set<number>()
  const geolocation = {
    watchPosition(tell: (at: object) => void) {
      tell({ coords: { latitude: now, longitude: 117 } })
      running.add(++id)
      return id
    },
    clearWatch: (one: number) => running.delete(one),
    // as browsers do it beside a running watch
    getCurrentPosition() {},
  }
  vi.stubGlobal('navigator', { geolocation })
  vi.useFakeTimers()
  const end = phone.watchFix(() => {})
  // A second watch that ends at once must clear only its own id: 2 goes, 1 keeps running.
  phone.watchFix(() => {})()
  // After ten minutes the last fix counts as old, so 36 is taken only after 3000 ms. A return to
  // the foreground forgets it and starts the watch anew, which tells 37; being new, that is taken
  // after 700 ms.
  vi.setSystemTime(Date.now() + 600_000)
  now = 37
  for (const state of putAway ? ['hidden', 'visible'] : []) {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state as 'hidden')
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const told = vi.fn()
  void phone.fix().then(told)
  await vi.advanceTimersByTimeAsync(3000)
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ latitude }))
  expect(running.size).toBe(1)
  end()
})

test.each([
  ['who allows only the approximate position is told so, and placed nowhere', 2000, '请在手机设置中允许精确定位'],
  ['a phone that is still looking for satellites gets a moment', 8, 'placed'],
])('%s', async (_, accuracy, outcome) => {
  const phone = await realPhone()
  let report = (_at: object) => {}
  const geolocation = {
    watchPosition: (tell: typeof report) => void (report = tell),
    clearWatch() {},
    getCurrentPosition: (tell: typeof report) => tell({ coords: { latitude: 36, longitude: 117, accuracy: 2000 } }),
  }
  vi.stubGlobal('navigator', { geolocation })
  vi.useFakeTimers()
  const followed = vi.fn()
  phone.watchFix(followed)
  report({ coords: { latitude: 36, longitude: 117, accuracy: 2000 } })
  // Both outcomes are handled at once, as the refusal comes while the clock is being advanced.
  const told = phone.fix().then(
    () => 'placed',
    (failure: Error) => failure.message,
  )
  await vi.advanceTimersByTimeAsync(4000)
  expect(followed).not.toHaveBeenCalled()
  // This comes at 4 s, within the 5 s that a poor fix is held back. With 8 metres it settles the
  // request; with 2000 it is no better, and at 5 s the request is refused.
  report({ coords: { latitude: 36.01, longitude: 117, accuracy } })
  await vi.advanceTimersByTimeAsync(1000)
  expect(await told).toContain(outcome)
})

test.each([
  ['a first fix that may lie at the next tower waits for a better one', 8, 36.01],
  ['where none is better, it serves all the same', 600, 36],
])('%s', async (_, accuracy, latitude) => {
  const phone = await realPhone()
  let report = (_at: object) => {}
  const first = { coords: { latitude: 36, longitude: 117, accuracy: 400 } }
  const geolocation = {
    watchPosition: (tell: typeof report) => void (report = tell),
    getCurrentPosition: (tell: typeof report) => tell(first),
  }
  vi.stubGlobal('navigator', { geolocation })
  vi.useFakeTimers()
  phone.watchFix(() => {})
  report(first)
  const fix = phone.fix({ exact: true })
  await vi.advanceTimersByTimeAsync(4000)
  // 8 metres wins at once. 600 is worse than the 400 seen 4 s before, so `lastSeen` stays, and at
  // 5 s the first fix is given.
  report({ coords: { latitude: 36.01, longitude: 117, accuracy } })
  await vi.advanceTimersByTimeAsync(1000)
  expect(await fix).toMatchObject({ latitude })
})

test('an approximate position serves where a rough one will do, and takes no place of an exact one just before', async () => {
  const phone = await realPhone()
  let report = (_at: object) => {}
  const geolocation = {
    watchPosition: (tell: typeof report) => void (report = tell),
    clearWatch() {},
    // as browsers do it beside a running watch
    getCurrentPosition() {},
  }
  vi.stubGlobal('navigator', { geolocation })
  vi.useFakeTimers()
  phone.watchFix(() => {})
  const approximate = { coords: { latitude: 37, longitude: 117, accuracy: 2000 } }
  report({ coords: { latitude: 36, longitude: 117, accuracy: 8 } })
  report(approximate)
  const exact = phone.fix()
  await vi.advanceTimersByTimeAsync(5000)
  expect(await exact).toMatchObject({ latitude: 36 })
  // The exact fix is now 65 s old, beyond the ten seconds for which it holds its place, so the
  // approximate one replaces it.
  await vi.advanceTimersByTimeAsync(60_000)
  report(approximate)
  const rough = phone.fix({ approximate: true })
  await vi.advanceTimersByTimeAsync(5000)
  expect(await rough).toMatchObject({ latitude: 37 })
})

test('who comes back to the app is known to have been away, also while the phone slept', async () => {
  const phone = await realPhone()
  vi.useFakeTimers({ toFake: ['Date'] })
  const told = vi.fn()
  phone.onResume(told)
  const state = vi.spyOn(document, 'visibilityState', 'get')
  // Each pause follows its event: 900 s and 3 s pass while hidden and are reported, the 5 s in
  // view are not.
  for (const [shown, pause] of [
    ['hidden', 900_000],
    ['visible', 5000],
    ['hidden', 3000],
    ['visible', 0],
  ] as const) {
    state.mockReturnValue(shown)
    document.dispatchEvent(new Event('visibilitychange'))
    vi.setSystemTime(Date.now() + pause)
  }
  expect(told.mock.calls).toEqual([[900_000], [3000]])
})
