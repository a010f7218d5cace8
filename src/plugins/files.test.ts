import { Capacitor } from '@capacitor/core'
import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.restoreAllMocks())

test("in a shell, a file without an address is missing, and is not the client's page", async () => {
  // the real store, not the one of the scripted phone
  vi.resetModules()
  const { files } = await import('./files')
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('<html>'))
  await expect(files.read('')).rejects.toThrow()
})
