import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, fromMenu, login, openPhone, screenOf, shutter } from '../../../test/e2e/browser'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const dialog = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()
const part = (page: Page, title: string) => page.locator(`[data-section="${title}"]`)

/** On a phone at the third tower of the 220kV line. */
async function person(name: string) {
  const page = await openPhone({ geolocation: { latitude: 36.662728, longitude: 117.060329 } })
  await login(page, name, '泉城供电公司(运检版)')
  return page
}
/** Taps a field of a part, and then those choices. */
const chooseIn = (page: Page, title: string, label: string, ...answers: string[]) =>
  choose(part(page, title), label, ...answers)
/** Answers the address of the photo once it has gone up. */
async function photograph(page: Page, title: string) {
  await part(page, title).getByRole('button', { name: '添加照片' }).click()
  await button(page, '相机').click()
  await shutter(page).click()
  return (await part(page, title).locator('img[src^=http]').getAttribute('src'))!
}
const shows = (page: Page, state: string, photo: string) =>
  screenOf(page, state).locator(`img[src="${photo}"]`).waitFor()

/** Sends the defect report that a failed detection has opened, with its photos and no other. */
async function report(page: Page, text: string, photos: string[]) {
  const form = screenOf(page, 'defectsReportYJ')
  for (const photo of photos) await shows(page, 'defectsReportYJ', photo)
  await form.getByPlaceholder('请输入关键字').fill('钢帽')
  await button(page, '评估').click()
  await page.getByText('钢帽锈蚀见麻坑').click()
  await form.getByLabel('检修类型').click()
  await button(page, '计划检修').click()
  await form.getByPlaceholder('请输入问题描述...').fill(text)
  await button(page, '提交').click()
  await page.getByText('是否继续上报？').waitFor()
  await dialog(page, '取消')
}
const problem = (page: Page, tower: string, kind: string) =>
  screenOf(page, 'olvuDetectionRroblemList').locator('.row', { hasText: tower }).filter({ hasText: kind })

test('a failed zero-value detection becomes a defect, whose reviewer sees its photo', async () => {
  const lineman = await person('liwei')
  await fromMenu(lineman, '零值检测')
  await lineman.getByRole('button', { name: '新增' }).click()
  await lineman.getByRole('button', { name: '附近杆塔' }).click()
  await button(lineman, '220kV泉东线002号杆塔').click()
  await chooseIn(lineman, '基本信息', '管控人员', '王芳')
  await chooseIn(lineman, '检测内容', '相别', 'B相')
  await lineman.getByLabel('绝缘串序号').fill('2')
  const photo = await photograph(lineman, '检测内容')
  await chooseIn(lineman, '检测内容', '是否合格', '不合格')
  await button(lineman, '保存').click()
  await button(lineman, '提交检测并生成缺陷').click()
  await lineman.getByRole('button', { name: '选择杆塔 220kV泉东线#002' }).waitFor()
  await report(lineman, 'B相第2串有零值绝缘子', [photo])

  const technician = await person('sunhao')
  await fromMenu(technician, '缺陷管理')
  await technician.getByRole('tab', { name: '我的待办' }).click()
  await technician.getByText('B相第2串有零值绝缘子').click()
  await shows(technician, 'recordShenHeDetailYJ', photo)
})

test('a walk with an anomaly waits in the problem library, where a technician reads it and ignores it', async () => {
  const lineman = await person('liwei')
  await fromMenu(lineman, '走线检测')
  await lineman.getByRole('button', { name: '新增' }).click()
  await chooseIn(lineman, '基本信息', '电压等级', '220kV')
  await chooseIn(lineman, '基本信息', '线路名称', '220kV泉东线', '003')
  await chooseIn(lineman, '基本信息', '终止杆塔', '004')
  await chooseIn(lineman, '基本信息', '管控人员', '王芳')
  for (const title of ['绝缘子', '导、地线', '其他']) await chooseIn(lineman, title, '有无异常', '无异常')
  await chooseIn(lineman, '金具', '有无异常', '有异常')
  await lineman.locator('.verdict', { hasText: '不合格' }).waitFor()
  await chooseIn(lineman, '金具', '情况说明', '销钉缺失', '防振锤移位')
  await lineman.getByRole('button', { name: /^确定/ }).click()
  const photo = await photograph(lineman, '金具')
  await button(lineman, '保存').click()
  await button(lineman, '提交检测并加入问题库').click()
  await problem(lineman, '220kV泉东线 003', '走线检测').waitFor()

  const technician = await person('sunhao')
  await fromMenu(technician, '问题库')
  const row = problem(technician, '220kV泉东线 003', '走线检测')
  await row.getByText('走线检测').click()
  await shows(technician, 'olvuDetectionZxjcForm', photo)
  expect(await part(technician, '金具').getByLabel('情况说明').inputValue()).toBe('防振锤移位;销钉缺失;')
  await technician.goBack()
  await row.getByRole('button', { name: '忽略' }).click()
  await dialog(technician, '确定')
  await technician.getByText('忽略成功').waitFor()
  await dialog(technician, '确定')
  await technician.getByRole('tab', { name: '已忽略' }).click()
  await row.waitFor()
})

test('the climb of a task fails and becomes a defect with its photos; a manager can only read the check', async () => {
  const lineman = await person('liwei')
  await fromMenu(lineman, '检测任务')
  const task = screenOf(lineman, 'detectionTask').locator('.row', { hasText: '登塔检测' })
  await task.getByRole('button', { name: '去检测' }).click()
  await chooseIn(lineman, '基本信息', '管控人员', '王芳')
  await chooseIn(lineman, '基本信息', '是否合格', '不合格')
  for (const title of ['接地装置', '导线横担', '附属设施']) await chooseIn(lineman, title, '是否异常', '否')
  const photos = []
  for (const title of ['杆塔', '地线、光缆金具']) {
    await chooseIn(lineman, title, '是否异常', '是')
    photos.push(await photograph(lineman, title))
  }
  await button(lineman, '保存').click()
  await button(lineman, '提交检测并生成缺陷').click()
  await report(lineman, '塔材与线夹锈蚀', photos)
  await lineman.goBack()
  await lineman.getByRole('tab', { name: '已完成' }).click()
  await task.filter({ hasText: '003号杆塔' }).getByText('不合格').waitFor()

  const manager = await person('wangfang')
  await fromMenu(manager, '问题库')
  await manager.getByRole('tab', { name: '已生成缺陷' }).click()
  await problem(manager, '220kV泉东线 003', '登塔检测').getByText('登塔检测').click()
  for (const photo of photos) await shows(manager, 'olvuDetectionDtjcForm', photo)
  const form = screenOf(manager, 'olvuDetectionDtjcForm')
  expect(await form.getByRole('button', { name: /保存|照片|删除|附近杆塔/ }).count()).toBe(0)
})
