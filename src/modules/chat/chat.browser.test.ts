/*
 * Lets two browser phones chat through the running app, so that connection, camera and keyboard
 * are exercised together. Each test opens its phones, logs in, and reaches the conversation
 * through the contact list before anything is said. Arrival is proved by waiting for a bubble or a
 * badge on the other phone, as nothing tells when a message will come.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { login, openPhone } from '../../../test/e2e/browser'

/** Opens the conversation with a friend the way a user does. */
async function chatWith(page: Page, friend: string) {
  await page.evaluate(() => (window as unknown as { goto(name: string): void }).goto('newJstx'))
  await page.getByText('联系人').click()
  await page.locator('.van-cell', { hasText: friend }).click()
  await page.locator('[data-screen=chatWindow]').waitFor()
}
async function say(page: Page, text: string) {
  await page.getByPlaceholder('输入消息').fill(text)
  await page.getByRole('button', { name: '发送', exact: true }).click()
}
/**
 * Bubbles of the other side only: the user's own messages carry the class `mine`.
 */
const bubble = (page: Page, text: string) => page.locator('.message:not(.mine) .bubble', { hasText: text })

test('two people chat: text, a picture, and a connection that drops and comes back', async () => {
  const [li, wang] = [await openPhone(), await openPhone()]
  await Promise.all([login(li, 'liwei'), login(wang, 'wangfang')])
  await chatWith(li, '王芳')
  // she is at her home, and may not have seen the toast
  const menus = wang.locator('[data-screen=index]').getByRole('tab', { name: '菜单' })
  // The badge must first be without a 1, or the same wait after the message would prove nothing.
  await menus.filter({ hasNotText: '1' }).waitFor()
  // The tags have to arrive as text: rendered as markup they would vanish from the bubble's text,
  // and the wait for it would time out.
  await say(li, '012号塔 <b>有鸟巢</b>')
  await menus.filter({ hasText: '1' }).waitFor()
  await chatWith(wang, '李伟')
  await bubble(wang, '012号塔 <b>有鸟巢</b>').waitFor()
  await say(wang, '拍张照片')
  await bubble(li, '拍张照片').waitFor()

  await li.getByRole('button', { name: '拍照' }).click()
  await li.locator('.camera-shutter:enabled').click()
  const picture = wang.locator('.message:not(.mine) .bubble img')
  await picture.waitFor()
  // An image that has not loaded has a natural width of 0, so this proves the picture itself came,
  // not just its element.
  await expect.poll(() => picture.evaluate(image => (image as HTMLImageElement).naturalWidth)).toBeGreaterThan(100)

  await li.context().setOffline(true)
  await li.getByText('聊天未连接').waitFor()
  await say(li, '山里没有信号')
  await li.getByText('等待网络').waitFor()
  await say(wang, '注意安全')
  await li.context().setOffline(false)
  await bubble(wang, '山里没有信号').waitFor()
  await bubble(li, '注意安全').waitFor()
  // The waits above would also pass with a message shown twice, for instance once live and once as
  // missed.
  expect(await bubble(wang, '山里没有信号').count()).toBe(1)
  expect(await bubble(li, '注意安全').count()).toBe(1)

  await wang.evaluate(() => (window as unknown as { goto(name: string): void }).goto('index'))
  await menus.filter({ hasNotText: /\d/ }).waitFor()

  // the conversation is still there when the client is started again
  await li.reload()
  await li.locator('[data-screen=index]').waitFor()
  await chatWith(li, '王芳')
  await bubble(li, '注意安全').waitFor()
})

test('a word that the keyboard still composes goes out with its message', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await chatWith(page, '王芳')
  await page.getByPlaceholder('输入消息').fill('禁止')
  const keyboard = await page.context().newCDPSession(page)
  // Leaves the word in the field as an input method does before the user has confirmed it.
  await keyboard.send('Input.imeSetComposition', { text: '登塔', selectionStart: 2, selectionEnd: 2 })
  await page.getByRole('button', { name: '发送', exact: true }).click()
  expect(await page.locator('.mine .bubble').textContent()).toBe('禁止登塔')
})
