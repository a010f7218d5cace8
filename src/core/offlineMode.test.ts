import { expect, test, vi } from 'vitest'
import { client, shownScreen, signIn, tapQuestion } from '../../test/client'
import { confirm } from './feedback'
import { saveSetting } from './locals'
import { centerOffLine, isOffLine, onOfflineEnd, quitOffLine } from './offlineMode'
import { gotoNamed, screen, stack } from './screens'
import { replaceTable } from './screenTable'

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

test('who goes offline out of a form does not lose it when he goes online again', async () => {
  const page = () => Promise.reject(new Error('not drawn'))
  replaceTable({ index: screen(page, {}, { root: true }), form: screen(page), offlineIndex: screen(page) })
  signIn('liwei')
  gotoNamed('index')
  gotoNamed('form')
  const form = stack.at(-1)!
  form.life.holds.add(() => confirm('提示', '确定离开吗？', { cancel: '继续填写' }))
  centerOffLine()
  const quitting = quitOffLine()
  await tapQuestion('继续填写')
  await quitting
  expect({ offline: isOffLine(), inFront: stack.at(-1) === form, stale: form.stale }).toEqual({
    offline: false,
    inFront: true,
    stale: undefined,
  })
})
