/*
 * Checks the version screen through its controller with scripted server answers: a newer version
 * is offered and the installer for the shell is opened, a silent server leads to an error and a
 * second try, and an equal version offers nothing. Each test starts signed in.
 */
import { phone } from '@/plugins/phone'
import { beforeEach, expect, test, vi } from 'vitest'
import { answer, client, opened, question, settled, signIn, silence, tapQuestion, toasts } from '../../../test/client'
import { aboutCtrl } from './about'

// `void` hides what `signIn` returns, since vitest would run a returned function as a clean-up.
beforeEach(() => void signIn())

test.each([
  { shell: 'V4', opens: [['https://files/APP_VERSION_TYPE', true]] },
  { shell: 'V5', opens: [['https://files/APP_VERSION_V5', true]] },
  { shell: 'V9', opens: [] },
])('a newer version is offered, with the installer for a shell of $shell', async ({ shell, opens }) => {
  client.script.getSdkVersion = shell
  answer('GET /getAppVersion', () => ({ t: { value: '2.11.0', remarks: '修复问题' } }))
  answer('GET /getAppSetting', ({ code }) => ({ t: { value: `https://files/${code}` } }))
  const { state, update } = await opened(aboutCtrl)
  expect(state).toEqual({ installed: '2.10.0', newest: '2.11.0', offered: true, remarks: '修复问题' })
  // Not awaited here: `update` stands still at its question until the tap on the next line answers
  // it.
  void update()
  await tapQuestion('是')
  await settled()
  // Compares the full list of calls, so for V9 it also proves that nothing was opened.
  expect(vi.mocked(phone.browse).mock.calls).toEqual(opens)
})

test('without an answer the user is not told that all is well; the button asks again', async () => {
  answer('GET /getAppVersion', silence)
  const { state, update } = await opened(aboutCtrl)
  await expect(update()).rejects.toThrow()
  expect(toasts()).toEqual(['网络超时，请稍后再试!'])
  answer('GET /getAppVersion', () => ({ t: { value: '2.11.0' } }))
  // The failed tries left `newest` empty, which is why this call asks the server again.
  await settled(update())
  expect(state.offered).toBe(true)
  expect(question()?.title).toBe('版本更新')
})

test('nothing is offered when the server has nothing newer', async () => {
  const { state, update } = await opened(aboutCtrl)
  await update()
  expect(state.newest).toBe('2.10.0')
  expect(toasts()).toEqual(['当前已是最新版本!'])
})
