/*
 * Plays one session on the position board in a phone browser with a fixed position. It waits on
 * requests, on visible text and, for the track, on canvas pixels. The steps build on each other:
 * the drag needs a map at rest, and the track belongs to the colleague picked in the online list.
 */
import { expect, test } from 'vitest'
import { fromMenu, login, openPhone, standsStill } from '../../../test/e2e/browser'

test('a leader drags the board to other towers, finds a colleague and plays his day', async () => {
  const page = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(page, 'wangfang')
  await fromMenu(page, '位置看板')
  const ground = page.locator('.map-ground')
  await ground.locator('canvas').first().waitFor()
  const askedForTowers = () => page.waitForRequest(/findTowersForNearby/)
  // the second time the map is there already
  for (let time = 1; time <= 2; time++) {
    // The wait is registered together with the click, since a request that left before it would be
    // missed.
    await Promise.all([askedForTowers(), page.getByRole('button', { name: '定位', exact: true }).click()])
    await standsStill(ground)
  }
  await page.mouse.move(100, 450)
  await page.mouse.down()
  await page.mouse.move(100, 300, { steps: 5 })
  // The board asks about a second after the finger lifts, so this wait spans that delay.
  await Promise.all([askedForTowers(), page.mouse.up()])

  await page.getByRole('button', { name: /在线 \d/ }).click()
  await page.getByRole('dialog').getByText('马国庆').waitFor()
  await page.getByPlaceholder('输入姓名查找').fill('李')
  await page.getByRole('dialog').getByText('马国庆').waitFor({ state: 'detached' })
  await page.getByRole('dialog').getByText('李伟').click()
  await page.locator('.mark-panel').getByText('所在位置:220kV泉东线009号杆塔附近').waitFor()

  const asked = page.waitForRequest(/xunjianline\?type=0&id=u-liwei/)
  await page.getByRole('button', { name: '轨迹', exact: true }).click()
  await asked
  // his way is drawn, and flashes between yellow and cyan
  for (const colour of ['237,245,8', '0,255,255']) {
    await page.waitForFunction(
      wanted => {
        const [red, green, blue] = wanted.split(',').map(Number)
        return [...document.querySelectorAll<HTMLCanvasElement>('.map-ground canvas')].some(canvas => {
          const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
          // Each pixel takes four bytes; the fourth, its opacity, is not compared.
          for (let at = 0; at < data.length; at += 4)
            if (data[at] === red && data[at + 1] === green && data[at + 2] === blue) return true
          return false
        })
      },
      colour,
      { polling: 130 },
    )
  }

  await page.locator('.mark-panel').getByRole('button', { name: '关闭' }).click()
  await page.getByRole('button', { name: '一键签到' }).waitFor()
  // `count` does not wait, so the button above must have appeared first.
  expect(await page.locator('.mark-panel').count()).toBe(0)
})
