import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { spotRecords } from '../../../demo/patrol/notes'
import { openState } from '../../../test/browserPhone'
import { demoWorld, login, openPhone, shutter, speak } from '../../../test/e2e/browser'

/** From here on no server answers; the client's own files stay within reach. */
const loseSignal = (page: Page) => page.context().route(/\/qav\//, route => route.abort('internetdisconnected'))
async function restart(page: Page) {
  await page.reload()
  await page.locator('[data-screen]').first().waitFor()
}
const loaded = (page: Page, picture: string) =>
  page.waitForFunction(selector => document.querySelector<HTMLImageElement>(selector)?.naturalWidth, picture)

test('without signal a problem is photographed and classified, outlasts a restart, and is found on the phone', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await openState(page, 'offLine')
  const base = page.getByRole('region', { name: '基础数据' })
  await base.getByRole('button', { name: '下载' }).click()
  await base.getByText('已完成').waitFor()
  await loseSignal(page)

  const form = page.locator('[data-screen=defectsReport_offline]')
  async function openForm() {
    await openState(page, 'defectsList_offline')
    await page.getByRole('button', { name: '风险上报' }).click()
  }
  await openForm()
  await form.getByText('选择杆塔').click()
  await page.getByRole('button', { name: '220kV泉东线001号杆塔' }).click()
  await form.getByPlaceholder('请输入问题描述...').fill('B相绝缘子伞裙破损')
  await form.getByPlaceholder(/请输入关键字/).fill('绝缘子 破损')
  await form.getByRole('button', { name: '评估', exact: true }).click()
  await page.getByRole('button', { name: /伞裙破损3片以上/ }).click()
  await form.getByRole('button', { name: '添加照片' }).click()
  await page.getByRole('button', { name: '相机' }).click()
  await shutter(page).click()
  await page.getByRole('button', { name: '取消' }).click()

  await restart(page)
  await openForm()
  await form.getByText('未提交的内容').waitFor()
  await loaded(page, '.photos img')
  await form.getByRole('button', { name: '提交' }).click()
  await page.getByText('是否继续上报？').waitFor()
  await page.getByRole('button', { name: '取消' }).click()

  await restart(page)
  await openState(page, 'defectsList_offline')
  const row = page.getByRole('button', { name: /220kV泉东线001号杆塔/ })
  await row.getByText('线路本体 伞裙 破损 伞裙破损3片以上').waitFor()
  expect(await row.count()).toBe(1)
  await row.click()
  await loaded(page, '[data-screen=defectsDetail_offline] img')
})

test('without signal a spot photo is taken and stands under its day', async () => {
  const page = await openPhone()
  await login(page, 'liwei')
  await loseSignal(page)
  await openState(page, 'suiShouPai_offline')
  await page.getByRole('button', { name: '添加' }).click()
  await page.getByRole('button', { name: '拍照' }).click()
  const form = page.locator('[data-screen=suiShouPaiForUploadPic_offline]')
  await form.getByRole('button', { name: '拍照' }).click()
  await shutter(page).click()
  await form.locator('.photos img').waitFor()
  await form.getByPlaceholder(/说点什么/).fill('塔基旁有人取土')
  await form.getByRole('button', { name: '保存' }).click()
  await page.locator('.row').getByText('塔基旁有人取土').waitFor()
  await loaded(page, '.spot-media img')
})

test('a voice note and a clip outlast a restart, play from the phone, and reach the server', async () => {
  const page = await openPhone()
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await login(page, 'liwei')
  await loseSignal(page)
  await openState(page, 'suiShouPai_offline')
  await page.getByRole('button', { name: '添加' }).click()
  await tap('录音')
  await speak(page)
  await page.getByPlaceholder(/说点什么/).fill('导线有异响')
  await tap('保存')
  await page.locator('.row').getByText('导线有异响').waitFor()

  await page.getByRole('button', { name: '添加' }).click()
  await tap('录像')
  await page.locator('.clips').getByRole('button', { name: '录像' }).click()
  await tap('开始录像')
  await page.getByText(/^\d+ \/ 30 秒/).waitFor()
  // the way back does not throw the clip away unasked
  await page.locator('.native').getByLabel('返回').click()
  await tap('继续录像')
  await tap('停止')
  await page.locator('.clips video').waitFor()
  await page.getByPlaceholder(/说点什么/).fill('导线舞动')
  await tap('保存')
  await page.locator('.row').getByText('导线舞动').waitFor()

  await restart(page)
  await openState(page, 'suiShouPai_offline')
  const clip = page.locator('.spot-media video[poster]')
  await expect.poll(() => clip.evaluate((one: HTMLVideoElement) => one.readyState)).toBeGreaterThan(0)
  await page.evaluate(() => {
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      return play.call(this).then(() => void Object.assign(window, { heard: true }))
    }
  })
  await page.locator('.spot-media .voice-bar').click()
  await page.waitForFunction('window.heard')

  await page.context().unrouteAll()
  await openState(page, 'offLine')
  await page.getByRole('region', { name: '随手拍' }).getByRole('button', { name: '上传' }).click()
  await tap('确定')
  const filesOf = (words: string) => spotRecords(demoWorld()).find(one => one.content === words)?.photolists
  await expect
    .poll(() => [filesOf('导线有异响'), filesOf('导线舞动')])
    .toMatchObject([
      [{ fileType: '2', playTime: expect.stringMatching(/^\d{4,}$/) }],
      [{ fileType: '3', picPath: expect.any(String) }],
    ])
})
