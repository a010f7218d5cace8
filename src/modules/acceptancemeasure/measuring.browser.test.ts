import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { backHome } from '../../../test/browserPhone'
import { fromMenu, phoneOf, tap } from '../../../test/e2e/browser'

/** The acceptance measurements have an entry that ends in the same words. */
const earthing = /(?<!验收|离线)接地电阻$/
const on = (page: Page, state: string) => page.locator(`[data-screen=${state}]`)
async function choose(page: Page, label: string, ...texts: string[]) {
  await page.getByLabel(label).last().click()
  for (const text of texts) await tap(page, text)
}

test('a failed earthing is signed and filed as a problem, retrofitted by a crew, and accepted', async () => {
  const liwei = await phoneOf('liwei', earthing)
  await liwei.getByRole('button', { name: '添加' }).click()
  await choose(liwei, '线路名称', '220kV泉东线')
  await choose(liwei, '杆塔编号', '003')
  await choose(liwei, '结构类型', '双杆')
  await liwei.getByLabel('接地电阻值A').fill('4')
  await liwei.getByLabel('接地电阻值B').fill('6.25')
  const verdict = liwei.locator('.verdict')
  await expect.poll(() => verdict.innerText()).toBe('合格')
  await tap(liwei, '增加季节系数')
  await expect.poll(() => verdict.innerText()).toBe('不合格')
  await choose(liwei, '负责人', '王芳')
  await tap(liwei, '签名并保存')
  await on(liwei, 'signaDetectCtrl')
    .locator('canvas')
    .hover({ position: { x: 60, y: 60 } })
  await liwei.mouse.down()
  await liwei.mouse.move(220, 320, { steps: 8 })
  await liwei.mouse.up()
  await tap(liwei, '确定')
  await tap(liwei, '提交检测并加入问题库')
  await on(liwei, 'olvuDetectionRroblemList')
    .getByText(/泉东线.*003/)
    .waitFor()

  async function measureAgain(page: Page, step: string) {
    await page
      .getByRole('button', { name: /泉东线 003/ })
      .getByRole('button', { name: step })
      .click()
    await page.getByLabel('接地电阻值A').fill('3.8')
    await page.getByLabel('接地电阻值B').fill('4.1')
    if (step === '改造') await choose(page, '改造方式', '增加接地极')
    await tap(page, '提交')
    await page.getByText(`${step}结果为合格确定提交吗?`).waitFor()
    await tap(page, '确定')
    await page.getByLabel('接地电阻值A').waitFor({ state: 'detached' })
    await page.getByText('泉东线 003').waitFor({ state: 'detached' })
  }
  await measureAgain(await phoneOf('zhouqiang', '接地改造'), '改造')
  await measureAgain(await phoneOf('sunhao', '接地验收'), '验收')

  await backHome(liwei)
  await fromMenu(liwei, earthing)
  await liwei.getByRole('button', { name: /泉东线 003.*已验收/ }).click()
  const detail = on(liwei, 'addDetectionClresistanceReadonly')
  await detail.getByAltText('签名').waitFor()
  expect(await detail.getByLabel('换算值B').inputValue()).toBe('6.97')
})

test('a crossing is entered and measured; a manager finds it in the ledger of its line and at its tower', async () => {
  const sunhao = await phoneOf('sunhao', '交跨台账')
  await sunhao.getByRole('button', { name: '添加' }).click()
  await choose(sunhao, '电压等级', '110kV', '110kV东山线', '007')
  await choose(sunhao, '跨越物类型', '铁路', '高速铁路')
  await sunhao.getByLabel('跨越物名称').fill('京沪高铁')
  await choose(sunhao, '跨越方式', '上跨')
  await choose(sunhao, '跨越状态', '正常')
  await tap(sunhao, '保存')
  await sunhao
    .getByRole('button', { name: /京沪高铁/ })
    .getByRole('button', { name: '检测记录' })
    .click()
  await on(sunhao, 'jcgljiaokuataizhangRecode').getByRole('button', { name: '添加' }).click()
  await sunhao.getByLabel('导线对地最近距离').fill('.')
  await sunhao.getByLabel('被跨物高度').click()
  await sunhao.getByText('导线对地最近距离为数字').waitFor()
  await tap(sunhao, '确定')
  await sunhao.getByLabel('导线对地最近距离').fill('21.5')
  await sunhao.getByLabel('被跨物高度').fill('9.25')
  await choose(sunhao, '测量负责人', '孙浩')
  await choose(sunhao, '测量日期', '确认')
  expect(await sunhao.getByLabel('测量日期').inputValue()).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/)
  await tap(sunhao, '保存')
  await sunhao.getByText('净空距离12.3m').waitFor()

  const wangfang = await phoneOf('wangfang', '线路台账')
  await wangfang.getByRole('button', { name: '110kV东山线' }).first().click()
  await tap(wangfang, '交跨')
  await wangfang.getByText('京沪高铁').click()
  await wangfang.getByText('净空距离12.3m').waitFor()

  const again = await phoneOf('sunhao', '运检站')
  await on(again, 'deptList').getByText('输电运维二班').click()
  await on(again, 'deptTzTj')
    .getByRole('button', { name: /^杆塔 \d/ })
    .click()
  await on(again, 'towerTzList').getByText('110kV东山线007号杆塔').click()
  await tap(again, '展开')
  await again.getByRole('tab', { name: '交跨' }).click()
  await on(again, 'towerTzTj').locator('#crossings').getByRole('button', { name: '更多' }).click()
  await on(again, 'jckyrecordList').getByText('净空距离12.3m').waitFor()
})
