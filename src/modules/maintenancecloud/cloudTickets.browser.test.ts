import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { tickets } from '../../../demo/maintenancecloud/papers'
import { demoWorld, phoneOf, signOnPad, told } from '../../../test/e2e/browser'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).filter({ visible: true })
/** Gives every signature that the paper's step takes, and confirms it. */
async function step(page: Page, paper: string, name: string, signatures: number) {
  await button(page, new RegExp(paper)).click()
  await button(page, `确认${name}`).waitFor()
  for (let given = 0; given < signatures; given++) {
    await button(page, '手写签名').first().click()
    await signOnPad(page)
  }
  await button(page, `确认${name}`).click()
}
const saved = (page: Page) => page.getByText('保存成功!').last().waitFor()
/** Shows the list as it is now. */
const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click()
async function renew(page: Page) {
  await tab(page, '进行中')
  await tab(page, '待处理')
}

test('a ticket is issued, accepted and permitted, and ends only after its sheet', async () => {
  const sunhao = await phoneOf('sunhao', '检修工作票')
  await sunhao.getByRole('button', { name: '签发', exact: true }).click()
  await button(sunhao, '签名并签发').click()
  await signOnPad(sunhao)
  await told(sunhao, '签名成功!')

  const wujun = await phoneOf('wujun', '检修工作票')
  await step(wujun, 'JX2026001', '接票', 3)
  await saved(wujun)
  // written along the upright phone, it lies on the paper wider than high
  const png = Buffer.from(tickets(demoWorld())[0].kpWorkLeaderSign!.split(',')[1], 'base64')
  expect(png.readUInt32BE(16)).toBeGreaterThan(png.readUInt32BE(20))

  const hejing = await phoneOf('hejing', '检修工作票')
  await step(hejing, 'JX2026001', '许可', 1)
  await saved(hejing)

  await renew(wujun)
  await step(wujun, 'JX2026001', '工作终结', 0)
  await wujun.getByRole('alertdialog').getByText('该工作票下1张小组任务单暂未终结!').waitFor()
  await button(wujun, '确定').click()

  const [leader, zhouqiang] = [await phoneOf('wujun', '小组任务单'), await phoneOf('zhouqiang', '小组任务单')]
  const turns = [
    [leader, '签发', 1],
    [zhouqiang, '接单', 3],
    [leader, '许可', 1],
    [zhouqiang, '终结', 0],
  ] as const
  for (const [page, name, signatures] of turns) {
    await renew(page)
    await step(page, `待${name}.*JX2026001-1`, name, signatures)
    await button(page, `确认${name}`).waitFor({ state: 'hidden' })
  }

  await button(wujun, '确认工作终结').click()
  await button(wujun, '确认工作终结').waitFor({ state: 'hidden' })
  await renew(hejing)
  await step(hejing, 'JX2026001', '终结许可', 1)
  await tab(hejing, '已完成')
  await button(hejing, /JX2026001/).click()
  await hejing.getByText('工作票详情').waitFor()
})

test('a supervisor fills in a card at the site, and the work leader countersigns it', async () => {
  const liuyang = await phoneOf('liuyang', '到岗到位监督卡')
  await button(liuyang, '新增监督卡').click()
  await button(liuyang, '带电作业').click()
  await button(liuyang, /工作任务/).click()
  await button(liuyang, /JX2026004-2/).click()
  await liuyang.getByText('绝缘工具试验合格').click()
  await liuyang.getByText('全部合格').click()
  await button(liuyang, '手写签名').click()
  await signOnPad(liuyang)
  await button(liuyang, '保存').click()
  await saved(liuyang)

  const wujun = await phoneOf('wujun', '到岗到位监督卡')
  await button(wujun, / 合格.*带电作业/).click()
  await wujun.getByText('轮到您：确认签名').waitFor()
  await button(wujun, '手写签名').click()
  await signOnPad(wujun)
  await button(wujun, '提交签名').click()
  await told(wujun, '签名成功!')
})
