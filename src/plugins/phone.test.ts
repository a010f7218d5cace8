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

test('somebody who stands still has a position, also after a map has ended its own watch', async () => {
  const phone = await realPhone()
  let id = 0
  const watchPosition = (tell: (at: object) => void) => (tell({ coords: { latitude: 36, longitude: 117 } }), ++id)
  vi.stubGlobal('navigator', { geolocation: { watchPosition, clearWatch() {}, getCurrentPosition() {} } })
  vi.useFakeTimers()
  phone.watchFix(() => {})
  phone.watchFix(() => {})()
  const told = vi.fn()
  void phone.fix().then(told)
  await vi.advanceTimersByTimeAsync(1000)
  expect(told).toHaveBeenCalledWith(expect.objectContaining({ latitude: 36 }))
})
