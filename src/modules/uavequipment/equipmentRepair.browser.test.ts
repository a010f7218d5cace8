import { expect, test } from 'vitest'
import { repairs } from '../../../demo/equipment/repairs'
import { codeText, equipment } from '../../../demo/equipment/stock'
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
} from '../../../test/e2e/browser'

test('a damaged drone is reported with photos, passed with a case number, registered as repaired, and received back', async () => {
  const reason = '撞树后桨叶断裂'
  const pilot = await phoneOf('chenfei', '维保申请')
  await tap(pilot, '申请维修')
  const form = screenOf(pilot, 'addRepairApply')
  await field(form, '故障时间').click()
  await tap(pilot, /^确[定认]$/)
  await tap(form, '桨叶损坏')
  await tap(form, '云台失灵')
  await field(form, '申请备注').locator('textarea').fill(reason)
  await field(form, '事故杆塔').click()
  await tap(pilot, '按名称搜索杆塔')
  const [tower] = demoWorld().towers
  await pilot.getByPlaceholder('请输入杆塔名称').fill(tower.towerName)
  await pilot.locator('.row-sheet .rows').getByText(tower.towerName).click()
  await tap(form, '扫码添加')
  await showCode(pilot, codeText(18))
  await form.getByText('SN2600018').waitFor()
  await tap(form, /添加照片/)
  await shutter(pilot).click()
  await tap(form, '大风')
  await field(form, '事故概况').locator('textarea').fill('返航时触碰树枝')
  await tap(form, '签名提交')
  await signOnPad(pilot)
  await rowWith(screenOf(pilot, 'repairApply'), reason).getByText('处理中').waitFor()

  const approver = await phoneOf('sunhao', '待我审批')
  await rowWith(screenOf(approver, 'approvalManage'), reason).click()
  const approval = screenOf(approver, 'wxRepairApproval')
  await approval.getByText('返航时触碰树枝').waitFor()
  await field(approval, '案件编号').locator('input').fill('AJ-2026-18')
  await tap(approval, '通过')
  await tap(approval, '签名提交')
  await signOnPad(approver)
  await approval.waitFor({ state: 'detached' })

  const keeper = await phoneOf('tianjing', '维修记录')
  await tap(keeper, '扫码登记')
  const registration = screenOf(keeper, 'smDjRepair')
  await tap(registration, '扫码')
  await showCode(keeper, codeText(18))
  await registration.getByText('桨叶损坏、云台失灵').waitFor()
  await field(registration, '维修方式').click()
  await tap(keeper, '厂家维修')
  await field(registration, '维修金额').locator('input').fill('860')
  await tap(registration, '保存')
  await rowWith(screenOf(keeper, 'wxRecords'), 'SN2600018').getByText('已修复').waitFor()

  await pilot.getByText('待接收').first().click()
  await rowWith(screenOf(pilot, 'repairApply'), reason).click()
  const detail = screenOf(pilot, 'repairDetail')
  await detail.getByText('AJ-2026-18').waitFor()
  await tap(detail, /^接收$/)
  await detail.getByRole('button', { name: '接收' }).first().waitFor({ state: 'detached' })
  await tap(pilot, '返回')
  await screenOf(pilot, 'repairApply').getByText('已结束').first().click()
  await rowWith(screenOf(pilot, 'repairApply'), reason).waitFor()

  const world = demoWorld()
  expect(repairs(world).at(-1)).toMatchObject({ status: '7', positionName: tower.towerName })
  expect(equipment(world).devices.find(one => one.id === 'ed-18')).toMatchObject({
    state: 'issued',
    holder: 'u-chenfei',
  })
})
