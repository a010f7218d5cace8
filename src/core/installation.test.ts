import { expect, test, vi } from 'vitest'
import { client, origin } from '../../test/client'

/** As a new start of the client reads it. */
async function read() {
  vi.resetModules()
  return (await import('./installation')).installation()
}

test('without a network the installation of the last time holds, and its password is kept nowhere', async () => {
  expect(await read()).toMatchObject({ fileServerUrl: origin, vpnPassword: 'demo' })
  client.network = 'none'
  expect(await read()).toMatchObject({ fileServerUrl: origin, vpnPassword: '' })
})
