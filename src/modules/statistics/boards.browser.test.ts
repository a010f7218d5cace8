/*
 * Exercises two statistics screens in a real browser. The first test reads a manager's figures,
 * lets a second phone report a defect, and expects the same figures to be one higher on the board
 * that stayed open. The second answers the request for figures itself and judges the chart by
 * images of its canvas, since what is drawn there cannot be found as text.
 */
import { expect, test } from 'vitest'
import { fromMenu, login, openPhone, shutter } from '../../../test/e2e/browser'

test("a defect that is reported today stands in the manager's board, also under its team", async () => {
  const manager = await openPhone()
  await login(manager, 'sunhao')
  await fromMenu(manager, '缺陷统计')
  const board = manager.locator('[data-screen=defectStatisticalDS]')
  // The tower reported on below is a 220kV one, so its defect must also count under this grade.
  await board.getByRole('button', { name: /电压等级/ }).click()
  await manager.getByRole('button', { name: '220kV' }).click()
  await board.getByRole('button', { name: /220kV/ }).waitFor()
  const total = board.locator('dd')
  const before = Number(await total.innerText())
  // Waiting for the response starts together with the tap; begun after it, a quick answer could be
  // missed. `list1` holds today's new records by grade, so place 1 is the serious ones.
  const today = async (tap: () => Promise<unknown>) => {
    const [answer] = await Promise.all([manager.waitForResponse(/todayDangerDataDS.*deptId=o-1/), tap()])
    return (await answer.json()).list1[1] as number
  }
  // the name of the first team, at the left of its bars
  const tapTeam = () =>
    board
      .locator('canvas')
      .first()
      .click({ position: { x: 50, y: 84 } })
  const serious = await today(tapTeam)

  const page = await openPhone({ geolocation: { latitude: 36.662728, longitude: 117.060329 } })
  await login(page, 'liwei')
  await page.getByRole('button', { name: '日常巡视' }).click()
  await page.locator('.row:visible', { hasText: '220kV泉东线003号杆塔' }).getByRole('button', { name: '上报' }).click()
  const form = page.locator('[data-screen=defectsUpgradesReport]')
  await form.getByRole('button', { name: '缺陷', exact: true }).click()
  await form.getByText('缺陷类别').click()
  await page.getByRole('button', { name: '本体缺陷' }).click()
  await form.getByRole('button', { name: '严重', exact: true }).click()
  await form.getByPlaceholder('请输入问题描述...').fill('B相绝缘子伞裙破损')
  await form.getByRole('button', { name: '添加照片' }).click()
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
  await form.locator('.photos img').waitFor()
  await form.getByRole('button', { name: '提交' }).click()
  await page.getByText('是否继续上报？').waitFor()

  // The total still shows the old number until a new answer is drawn, hence the poll instead of
  // one reading.
  await board.getByRole('button', { name: '返回泉城供电公司' }).click()
  await expect.poll(() => total.innerText()).toBe(String(before + 1))
  expect(await today(tapTeam)).toBe(serious + 1)
  await board.getByRole('tab', { name: '按月' }).click()
  await board.locator('.caption', { hasText: '输电运维一班' }).waitFor()
})

test("a chart's tools show the server's names as text, draw other shapes and figures, take them back and save", async () => {
  const page = await openPhone()
  // The name is markup on purpose: put into the page as HTML it would become an image, and the
  // exact search for its text would find nothing.
  const name = '<img src=x onerror=alert(1)>'
  const json = { nameList: [name, '二班'], countList: [{ lineCount: 4, lineArvCount: 3 }], rateList: [75] }
  await page.context().route('**/getDeptLineTourData*', route => route.fulfill({ json }))
  await login(page, 'liuyang')
  await page.evaluate(`goto('lineTourStatDS')`)
  const canvas = page.locator('[data-screen=lineTourStatDS] canvas')
  const drawn = () => canvas.evaluate((element: HTMLCanvasElement) => element.toDataURL())
  const tap = (text: string) => page.getByRole('button', { name: text, exact: true }).click()
  // Every picture so far is kept, and a new one must differ from them all. The first is also what
  // the chart must return to at the end.
  const seen = [await drawn()]
  async function drawsAnother(button: string) {
    await tap(button)
    await expect.poll(async () => seen.includes(await drawn())).toBe(false)
    seen.push(await drawn())
  }
  await drawsAnother('折线图')
  await drawsAnother('柱状图')

  await tap('数据')
  await page.getByText(name, { exact: true }).waitFor()
  // The second unit has a name but no counts, and its field must be empty, not 0.
  expect(await page.getByLabel('二班 到位数').inputValue()).toBe('')
  await page.getByLabel('二班 到位数').fill('2')
  await drawsAnother('确定')
  const edited = page.getByText('已手动修改')
  await edited.waitFor()
  await tap('查询')
  await edited.waitFor({ state: 'detached' })

  // Another shape is drawn first, so that there is something to take back.
  await tap('折线图')
  await tap('还原')
  await expect.poll(async () => (await drawn()) === seen[0]).toBe(true)
  const [saved] = await Promise.all([page.waitForEvent('download'), tap('保存图片')])
  expect(saved.suggestedFilename()).toMatch(/\.png$/)
})
