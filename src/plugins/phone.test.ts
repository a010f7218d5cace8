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
  vi.stubGlobal('cordova', { exec: (_ok: unknown, no: (failure: string) => void) => no(failure) })
  phone.standIn = async () => 'stood in'
  expect(await phone.exec('Camera', 'takePicture', []).catch(text => `failed: ${text}`)).toBe(outcome)
})

test.each([
  ['who stands still is where the watch has just seen him', 2000, 36],
  ['who has driven on with the phone locked is not at the last tower any more', 600_000, 37],
])('%s', async (_, later, latitude) => {
  const phone = await realPhone()
  // as browsers do it: beside a running watch a request is held back until the phone moves
  const running = new Set<number>()
  let [id, now] = [0, 36]
  const at = () => ({ coords: { latitude: now, longitude: 117 } })
  const geolocation = {
    watchPosition: (tell: (at: object) => void) => (tell(at()), running.add(++id), id),
    clearWatch: (one: number) => running.delete(one),
    getCurrentPosition: (tell: (at: object) => void) => void (running.size || tell(at())),
  }
  vi.stubGlobal('navigator', { geolocation })
  vi.useFakeTimers()
  phone.watchFix(() => {})
  phone.watchFix(() => {})()
  vi.setSystemTime(Date.now() + later)
  now = 37
  const told = vi.fn()
  void phone.fix().then(told)
  await vi.advanceTimersByTimeAsync(1000)
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ latitude }))
  expect(running.size).toBe(1)
})
