/*
 * Follows two journeys through the reports in a real browser. In the first, one phone keeps the
 * monthly report open while another checks in at a tower, and the team's rate and list of
 * unpatrolled towers must change accordingly. In the second, a drag of the finger must reload the
 * attendance list and drop the search.
 */
import { expect, test } from 'vitest'
import { checkIn, checkOut, login, openPhone, photographUnits, told } from '../../../test/e2e/browser'

test('a visit moves the plan report, which leads to the unpatrolled towers, their visits and the other reports', async () => {
  const leader = await openPhone()
  await login(leader, 'wangfang')
  await leader.evaluate(() => (window as any).goto('monthReport', { item: 'zhouqi' }))
  const team = leader.getByRole('button', { name: /输电运维一班/ })
  const tower = (no: string) => leader.getByRole('button', { name: new RegExp(`220kV泉东线${no}号杆塔`) })
  // `parseFloat` stops at the first character that is not part of the number, such as a percent
  // sign.
  const rate = async () => parseFloat(await team.locator('td').nth(1).innerText())
  const before = await rate()
  // The tower has to be listed before the visit; otherwise its absence afterwards would prove
  // nothing.
  await team.click()
  await tower('001').waitFor()
  await leader.getByRole('button', { name: '关闭' }).click()

  const lineman = await openPhone({ geolocation: { latitude: 36.66, longitude: 117.05 } })
  await login(lineman, 'liwei')
  await checkIn(lineman, '220kV泉东线001号杆塔')
  await photographUnits(lineman)
  await told(lineman, '巡视图片上传成功')
  await checkOut(lineman, '王芳')

  // The month that is already shown is tapped to ask for its figures again. `getMonth` counts from
  // 0, so May gives 4 + 1 and the pattern looks for "5月".
  await leader.getByRole('button', { name: new RegExp(`^\\d{4} ?${new Date().getMonth() + 1}月`) }).click()
  await expect.poll(rate).toBeGreaterThan(before)
  await leader.locator('[data-screen=monthReport] .chart canvas').waitFor()
  await team.click()
  // early in a month all towers are listed, and his is among the first
  const open = leader.getByRole('button', { name: /号杆塔$/ })
  // `count` does not wait, and a list that is still empty would also count 0, so another tower
  // must be there first.
  await open.first().waitFor()
  expect(await tower('001').count()).toBe(0)
  await open.first().click()
  await leader.getByText('专业(任务)').first().waitFor()
  await leader.getByRole('button', { name: '确定' }).click()
  await leader.getByRole('button', { name: '关闭' }).click()

  await leader.getByRole('tab', { name: '特殊巡视' }).click()
  await leader.locator('[data-screen=monthReport_teshu] .chart canvas').waitFor()
  await leader.getByRole('tab', { name: '监察巡视' }).click()
  await leader.locator('[data-screen=monthReport_jiancha]').getByText('220kV泉东线').waitFor()
  await leader.getByRole('button', { name: '返回' }).click()
  await leader.locator('[data-screen=index]:not([inert])').waitFor()
})

test('a pull on the attendance asks again, without the name that was searched for', async () => {
  const page = await openPhone()
  await login(page, 'wangfang')
  await page.evaluate(`goto('attendanceRate')`)
  const row = (name: string) => page.getByRole('cell', { name })
  await row('王芳').waitFor()
  await page.getByRole('button', { name: /筛选/ }).click()
  await page.locator('.filter-sheet input:not([readonly])').fill('李伟')
  await page.locator('.filter-sheet').getByRole('button', { name: '查询' }).click()
  await row('王芳').waitFor({ state: 'detached' })
  await row('李伟').click()

  // Playwright's own touchscreen offers only taps, so the drag is sent through the DevTools
  // protocol, which ties this test to Chromium.
  const finger = await page.context().newCDPSession(page)
  // One start at 300 and ten moves of 20 pixels each make a pull of 200 pixels downwards.
  for (let y = 300; y <= 500; y += 20) {
    const type = y === 300 ? 'touchStart' : 'touchMove'
    await finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: 200, y }] })
  }
  // The protocol wants an empty list of points when the finger is lifted. The row that the search
  // removed must then come back.
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await row('王芳').waitFor()
})
