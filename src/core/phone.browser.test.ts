import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { login, openPhone } from '../../test/e2e/browser'

/** Share of white among the pixels of a part of the picture, given by shares of its width and height. */
const white = (page: Page, left: number, top: number, right: number, bottom: number) =>
  page.locator('.photos img').evaluate(
    async (image: HTMLImageElement, [left, top, right, bottom]) => {
      await image.decode()
      const { naturalWidth: width, naturalHeight: height } = image
      const canvas = new OffscreenCanvas(width, height)
      const pen = canvas.getContext('2d')!
      pen.drawImage(image, 0, 0)
      const part = [left * width, top * height, (right - left) * width, (bottom - top) * height] as const
      const { data } = pen.getImageData(...part)
      let found = 0
      for (let at = 0; at < data.length; at += 4) if (Math.min(...data.subarray(at, at + 3)) > 230) found++
      return found / (data.length / 4)
    },
    [left, top, right, bottom],
  )

test('the camera burns time, name and place into the photo; the viewer enlarges it and gives way to the back key', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await page.evaluate(() => (window as any).goto('suiShouPaiForUploadPic'))
  await expect.poll(() => page.getByLabel('地点').inputValue()).toContain('泉东线001号塔附近')
  await page.locator('.photos-add').click()
  await page.locator('.camera-shutter').click()
  await page.locator('.photos img').waitFor()
  expect(await white(page, 0, 0, 0.4, 0.06)).toBeGreaterThan(0.03)
  expect(await white(page, 0.85, 0, 1, 0.06)).toBeGreaterThan(0.03)
  expect(await white(page, 0, 0.94, 0.4, 1)).toBeGreaterThan(0.03)
  expect(await white(page, 0, 0.1, 1, 0.85)).toBe(0)

  await page.locator('.photos img').click()
  await page.getByText('1/1').waitFor()
  const picture = page.locator('.viewer img')
  await picture.waitFor()
  const fingers = await page.context().newCDPSession(page)
  const scale = async () => (await picture.boundingBox())!.width / 390
  const pinch = async (from: number, to: number, becomes: number) => {
    for (const [type, apart] of [['touchStart', from] as const, ['touchMove', to] as const]) {
      const touchPoints = [-1, 1].map((side, id) => ({ x: 195 + side * apart, y: 420, id }))
      await fingers.send('Input.dispatchTouchEvent', { type, touchPoints })
    }
    await expect.poll(scale).toBeCloseTo(becomes, 1)
    await fingers.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  await pinch(120, 30, 0.8)
  await expect.poll(scale).toBeCloseTo(1, 2)
  await pinch(40, 120, 3)

  await page.goBack()
  await picture.waitFor({ state: 'detached' })
  await page.locator('[data-screen=suiShouPaiForUploadPic]').waitFor()
})
