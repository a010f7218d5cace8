import type { Locator, Page } from 'playwright-core'
import { test } from 'vitest'
import { field, phoneOf, rowWith, screenOf, shutter, tap } from '../../../test/e2e/browser'

async function projectsOf(who: string) {
  const page = await phoneOf(who, '工程管理')
  return { page, projects: screenOf(page, 'olvuJobProjectList') }
}
async function choose(page: Page, form: Locator, choices: [label: string, choice: string][]) {
  for (const [label, choice] of choices) {
    await field(form, label).click()
    await tap(page, choice)
  }
}
const type = (form: Locator, label: string, text: string) =>
  field(form, label).locator('input, textarea').first().fill(text)

test('a manager adds a project and a scene; it is supervised, its lead reports the day, and the manager reads both', async () => {
  const name = '泉东线改造'
  const { page, projects } = await projectsOf('sunhao')
  await tap(projects, '新增工程')
  const project = screenOf(page, 'addProject')
  await choose(page, project, [
    ['停电设备', '220kV泉东线'],
    ['班组', '输电检修班'],
    ['监督负责人', '吴军'],
    ['现场负责人', '周强'],
    ['风险等级', '三级'],
    ['作业类型', '停电检修'],
    ['工程状态', '已开工'],
  ])
  await type(project, '工程名称', name)
  await type(project, '施工单位', '泉城送变电公司')
  await type(project, '施工负责人', '郑涛')
  await type(project, '项目内容', '更换导线')
  await tap(project, '保存')
  await tap(rowWith(projects, name), '更多')
  await tap(page, '添加现场')
  const scene = screenOf(page, 'addScene')
  await choose(page, scene, [
    ['班组', '输电检修班'],
    ['负责人', '周强'],
    ['作业类型', '停电检修'],
    ['开工状态', '已开工'],
  ])
  await type(scene, '地址', '泉东线004号塔下')
  await type(scene, '工作内容', '放线')
  await type(scene, '开工说明', '人员到位')
  await scene.getByRole('button', { name: '拍照' }).first().click()
  await shutter(page).click()
  await scene.getByRole('img', { name: '照片' }).waitFor()
  await tap(scene, '保存')
  await rowWith(screenOf(page, 'olvuJobSenceList1'), '泉东线004号塔下').waitFor()

  const supervisor = await projectsOf('wujun')
  await tap(rowWith(supervisor.projects, name), '监督记录')
  await tap(supervisor.page, '新增监督')
  const record = screenOf(supervisor.page, 'addJobRecord')
  await type(record, '监督内容', '放线旁站监督')
  for (const title of ['新增监督', '作业准备', '现场作业', '作业终结']) {
    await record.getByRole('heading', { name: title, exact: true }).waitFor()
    await tap(record, '下一步')
    // nothing has been judged, which the user has to confirm
    if (title !== '新增监督') await tap(supervisor.page.getByRole('alertdialog'), '确定')
  }
  await rowWith(screenOf(supervisor.page, 'olvuJobRecordList1'), '放线旁站监督').getByText('已完成').waitFor()

  const lead = await projectsOf('zhouqiang')
  await tap(rowWith(lead.projects, name), '每日上报')
  const reports = screenOf(lead.page, 'olvuJobDayReportList1')
  await tap(reports, '新增上报')
  const report = screenOf(lead.page, 'addDayReport')
  await type(report, '现场进度', '20')
  await type(report, '上报内容', '完成两档放线')
  await report.getByRole('button', { name: '拍照' }).first().click()
  await shutter(lead.page).click()
  await report.getByRole('img', { name: '照片' }).waitFor()
  await tap(report, '上报')
  await rowWith(reports, '完成两档放线').waitFor()
  await tap(reports, '新增上报')
  await screenOf(lead.page, 'modifyDayReport').getByRole('button', { name: '修改' }).waitFor()

  const list = screenOf(page, 'olvuJobSenceList1')
  await tap(list, '返回')
  await tap(rowWith(projects, name), '每日上报')
  await rowWith(screenOf(page, 'olvuJobDayReportList1'), '完成两档放线').click()
  await screenOf(page, 'dayReportDetails').getByText('完成两档放线').waitFor()
  await tap(screenOf(page, 'dayReportDetails'), '返回')
  await tap(screenOf(page, 'olvuJobDayReportList1'), '返回')
  await tap(rowWith(projects, name), '监督记录')
  await rowWith(screenOf(page, 'olvuJobRecordList1'), '放线旁站监督').click()
  await screenOf(page, 'aqgkDetails2').getByText('作业终结').waitFor()
})
