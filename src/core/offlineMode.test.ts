import { expect, test, vi } from 'vitest'
import { client, shownScreen, signIn } from '../../test/client'
import { saveSetting } from './locals'
import { centerOffLine, isOffLine, onOfflineEnd, quitOffLine } from './offlineMode'
import { replaceTable, screen } from './screens'

test('offline mode belongs to the user, lasts, and ends on the plain home', async () => {
  const page = () => Promise.reject(new Error('not drawn'))
  replaceTable({ index: screen(page, {}, { root: true }), offlineIndex: screen(page) })
  signIn('liwei')
  expect(isOffLine()).toBe(false)
  centerOffLine()
  expect({ offline: isOffLine(), screen: shownScreen()?.name }).toEqual({ offline: true, screen: 'offlineIndex' })
  signIn('wangfang')
  expect(isOffLine()).toBe(false)
  signIn('liwei')
  saveSetting('app_index_page', 'indexForDishi')
  client.network = 'none'
  const feature = vi.fn()
  onOfflineEnd(feature)
  await quitOffLine()
  expect(feature).toHaveBeenCalledOnce()
  expect({ offline: isOffLine(), screen: shownScreen()?.name }).toEqual({ offline: false, screen: 'index' })
})
