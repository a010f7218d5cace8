import { expect, test } from 'vitest'
import { equipment } from '../../../demo/equipment/stock'
import { demoWorld, field, phoneOf, rowWith, screenOf, signOnPad, tap } from '../../../test/e2e/browser'

test('a lost drone is signed for and handed in; passed from the hub, it stands under the last tab', async () => {
  const reason = '山谷中失去信号'
  const pilot = await phoneOf('chenfei', '丢失申请')
  await tap(pilot, '申请丢失')
  const form = screenOf(pilot, 'bfAddApply')
  await field(form, '申请原因').locator('textarea').fill(reason)
  await field(form, '事故杆塔').click()
  await tap(pilot, '在地图上选择')
  const map = screenOf(pilot, 'gdMap')
  // the bare ground, away from the towers
  await map
    .locator('canvas')
    .first()
    .click({ position: { x: 80, y: 120 } })
  await map.getByText('选择此位置').click()
  expect(await field(form, '事故地点').locator('input').inputValue()).toMatch(/^东经117\.\d{5}°/)
  await tap(form, '选择设备')
  const sheet = pilot.locator('.row-sheet')
  await sheet.getByText('FX-300 四旋翼').click()
  await sheet.getByText('SN2600018').click()
  await tap(sheet, /确定/)
  await tap(form, '雾')
  await tap(form, '签名保存')
  await signOnPad(pilot)

  const list = screenOf(pilot, 'dsApply')
  await tap(rowWith(list, reason), '提交')
  const detail = screenOf(pilot, 'bfOrderCommit')
  await detail.getByText('SN2600018').waitFor()
  await tap(detail, '提交')
  await rowWith(list, reason).getByText('审批中').waitFor()

  const approver = await phoneOf('sunhao', '待我审批')
  await rowWith(screenOf(approver, 'approvalManage'), reason).click()
  const approval = screenOf(approver, 'bfApprovalDetail')
  await tap(approval, '通过')
  await tap(approval, '签名提交')
  await signOnPad(approver)
  await approval.waitFor({ state: 'detached' })

  await list.getByText('已通过').first().click()
  await rowWith(list, reason).waitFor()
  expect(equipment(demoWorld()).devices.find(one => one.id === 'ed-18')?.state).toBe('lost')
})
