import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { recorders } from '../../../demo/maintenancecloud/records'
import {
  demoWorld,
  field,
  phoneOf,
  rowWith,
  screenOf,
  showCode,
  shutter,
  signOnPad,
  tap,
  told,
} from '../../../test/e2e/browser'

const sheet = (page: Page) => page.locator('.row-sheet').last()
async function photograph(page: Page, within: Locator) {
  await tap(within, /添加照片/)
  await tap(page, '相机')
  await shutter(page).click()
  await within.locator('.photos img').waitFor()
}
async function sign(page: Page, card: Locator, who: string | RegExp) {
  await tap(card.locator('.van-cell', { hasText: who }), '手写签名')
  await signOnPad(page)
}

test("a crew starts today's record, fills it, reports a defect and finishes; the reviewer sees the defect", async () => {
  const page = await phoneOf('zhouqiang', '每日检修记录')
  const list = screenOf(page, 'jxRecordTask')
  const row = rowWith(list, '009-016号')
  await tap(row, '开工')
  await tap(page.getByRole('alertdialog'), '确定')
  await row.getByText('晴 -2℃~8℃ 西北风2级').waitFor()

  await tap(row, /记录仪/)
  const devices = screenOf(page, 'jxRecorders')
  await tap(devices, '添加设备')
  await devices.getByPlaceholder('请输入设备名称').fill('1号记录仪')
  await tap(devices, '扫码填入编号')
  await showCode(page, 'JLY-0042')
  await tap(devices, '提交')
  await told(page, '保存成功!')
  expect(recorders(demoWorld())).toMatchObject([{ recordingCode: 'JLY-0042' }])

  await tap(row, '填写记录')
  const form = screenOf(page, 'jxRecordStart')
  await tap(form, '添加登检杆塔')
  for (const name of ['009', '010', /^确定/]) await tap(sheet(page), name)
  await tap(form, '添加走线区段')
  for (const [end, tower] of Object.entries({ 起始杆塔: '009', 结束杆塔: '012' })) {
    await field(form, end).click()
    await tap(sheet(page), tower)
  }
  await tap(form, '添加接地线')
  await field(sheet(page), '操作类型').click()
  await tap(page.locator('.sheet'), '装设')
  await field(sheet(page), '操作人').click()
  await tap(sheet(page), /^马林/)
  await tap(sheet(page), '确定(1)')
  await field(sheet(page), '操作时间').click()
  await tap(page.locator('.date-sheet'), '确定')
  await tap(sheet(page), '009号塔接地线')
  await tap(sheet(page), '确定(1)')
  await tap(form, '添加图片类型')
  await tap(page.locator('.sheet'), '作业过程')
  await photograph(page, form)

  await tap(form, '添加未消除的缺陷')
  const report = screenOf(page, 'defectReport')
  await report.getByText('选择杆塔', { exact: true }).click()
  await tap(sheet(page), /010$/)
  const classes = {
    部件类型: '杆塔',
    部件种类: '角钢塔',
    缺陷部位: '塔身',
    缺陷类别: '锈蚀',
    缺陷分类: '镀锌层脱落，出现锈坑',
  }
  for (const [level, choice] of Object.entries(classes)) {
    await field(report, level).click()
    await tap(page.locator('.sheet'), choice)
  }
  await report.getByPlaceholder('选好杆塔和分类后自动生成').fill('220kV泉东线010检修中发现塔身锈蚀')
  await photograph(page, report)
  await tap(report, '提交')
  await tap(page.getByRole('alertdialog'), '取消')
  await report.waitFor({ state: 'detached' })
  await tap(form, '完工')
  await tap(page.getByRole('alertdialog'), '确定')
  await form.waitFor({ state: 'detached' })

  await list.getByRole('tab', { name: /已结束/ }).click()
  await row.click()
  const detail = screenOf(page, 'jxRecordDetail')
  for (const text of ['009、010', '009至012', '010#共1项。', '装设，马林']) await detail.getByText(text).waitFor()
  await expect
    .poll(() => detail.locator('.picture-grid img').evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBeGreaterThan(0)

  const reviewer = await phoneOf('wangfang', '登记缺陷审核')
  await rowWith(screenOf(reviewer, 'defectShList'), '检修中发现塔身锈蚀').waitFor()
})

test('a team signs a training card and a safety card; the work leader finds both and signs', async () => {
  const page = await phoneOf('zhouqiang', '现场培训卡')
  await tap(page, '新建培训卡')
  const training = screenOf(page, 'trainingForm')
  await training.getByText('工作任务').click()
  await tap(sheet(page), /JX2026001-1/)
  await tap(training, '添加培训内容')
  await training.getByPlaceholder('请输入内容').fill('验电与挂接地线')
  for (const name of ['马林', '培训人']) await sign(page, training, name)
  await tap(training, '提交负责人')
  await training.waitFor({ state: 'detached' })

  const second = await phoneOf('zhouqiang', '作业安全控制卡')
  await tap(second, '单班组卡')
  const safety = screenOf(second, 'workSafetyForm')
  await safety.getByText('工作任务').click()
  await tap(sheet(second), /JX2026001-1/)
  await tap(safety, '添加风险分析及预控')
  for (const name of [/感应电伤人/, /^确定/]) await tap(sheet(second), name)
  await sign(second, safety, '马林')
  await sign(second, safety, '分工作票负责人')
  await tap(safety, '提交负责人')
  await safety.waitFor({ state: 'detached' })

  for (const [menu, state, number, card, slot, save] of [
    ['现场培训卡', 'trainingList', 'PX', 'trainingForm', /^负责人/, '完成'],
    ['作业安全控制卡', 'workSafetyList', 'JX2026001', 'workSafetyDetail', '工作负责人', '提交签名'],
  ] as const) {
    const leader = await phoneOf('wujun', menu)
    const [list, shown] = [screenOf(leader, state), screenOf(leader, card)]
    await list.getByRole('tab', { name: /负责人签名/ }).click()
    await rowWith(list, number).getByText('轮到您：负责人签名').click()
    await shown.getByRole('img', { name: '马林' }).waitFor()
    await sign(leader, shown, slot)
    await tap(shown, save)
    await shown.waitFor({ state: 'detached' })
    await rowWith(list, number).waitFor({ state: 'detached' })
  }
})
