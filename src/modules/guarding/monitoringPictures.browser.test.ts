import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { agree, login, openPhone, phoneOf, screenOf, tap } from '../../../test/e2e/browser'

/** A row is a button too, and its name holds those of its own buttons. */
const tapFirst = (within: Locator, name: string) => within.getByRole('button', { name, exact: true }).first().click()

test('a watcher has a picture taken and passes it on, confirms warnings, and patrols a device by its picture', async () => {
  const page = await phoneOf('sunhao', '实时图像')
  const pictures = screenOf(page, 'transPictureInfo')
  await tapFirst(pictures, '抓拍')
  await page.getByText('抓拍指令已下发').waitFor()
  await tapFirst(pictures, '推送')
  const push = screenOf(page, 'messagePush')
  await tap(push, '李伟')
  await tap(push, '推送给1人')
  await page.getByText('已推送给李伟').waitFor()
  await pictures.waitFor()

  // the colleague is asked about it at once
  const colleague = await openPhone()
  await login(colleague, 'liwei')
  await tap(colleague, '查看')
  await screenOf(colleague, 'warnPictureDetail').getByText('人工推送').first().waitFor()

  await page.evaluate(() => (window as any).goto('sfPictureInfo'))
  const warnings = screenOf(page, 'sfPictureInfo')
  const first = warnings.locator('.row').first()
  await first.waitFor()
  for (const at of [0, 1]) await warnings.locator('.with-tick').nth(at).getByRole('checkbox').click()
  const handled = await warnings.locator('.row strong').nth(1).textContent()
  await tap(warnings, '确认')
  await agree(page, '您确定确认这些告警吗？')
  await page.getByText('处理成功！').waitFor()
  await warnings.locator('.row').first().waitFor()
  expect(await warnings.locator('.row strong').allTextContents()).not.toContain(handled)

  await page.evaluate(() => (window as any).goto('transPictureInfoIndex'))
  const index = screenOf(page, 'transPictureInfoIndex')
  await tapFirst(index, '查看图片')
  const patrol = screenOf(page, 'weipaiTransPictureInfo')
  await tapFirst(patrol, '标记已巡视')
  await patrol.locator('.row').getByText('已巡视', { exact: true }).waitFor()
  await tap(patrol, '返回')
  await index.getByText('已巡视', { exact: true }).click()
  await index.locator('.row', { hasText: '1. 500kV泰泉I线 001' }).waitFor()
})

test('a further page of cameras takes the place of the one before, and begins at its top', async () => {
  const page = await openPhone()
  await login(page, 'sunhao')
  await page.route('**/video/findVideoList*', route => {
    const at = Number(new URL(route.request().url()).searchParams.get('currentPage'))
    const camera = (_: unknown, place: number) => ({ id: `${at}-${place}`, name: `${at}页${place}号` })
    return route.fulfill({ json: { status: '1', t: { basCVideos: Array.from({ length: at < 4 ? 600 : 0 }, camera) } } })
  })
  await page.evaluate(() => (window as any).goto('videoInfo'))
  const cameras = screenOf(page, 'videoInfo')
  await cameras.getByText('1页599号', { exact: true }).scrollIntoViewIfNeeded()
  const second = cameras.getByText('2页0号', { exact: true })
  await second.waitFor({ timeout: 10_000 })
  await page.waitForTimeout(500)
  expect(await second.isVisible()).toBe(true)
  expect(await cameras.locator('.screen-body').evaluate(body => body.scrollTop)).toBe(0)
})
