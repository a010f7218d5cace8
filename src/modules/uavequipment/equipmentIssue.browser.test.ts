import { expect, test } from 'vitest'
import { codeText, equipment } from '../../../demo/equipment/stock'
import { personCode } from '../../../demo/materials/stock'
import {
  agree,
  demoWorld,
  field,
  fromMenu,
  phoneOf,
  rowWith,
  screenOf,
  showCode,
  signOnPad,
  tap,
  told,
} from '../../../test/e2e/browser'

test('a pilot applies for a drone; it is granted, scanned out, signed for, and passed on to a colleague', async () => {
  const reason = '台风后特巡'
  const pilot = await phoneOf('chenfei', '领用申请')
  await tap(pilot, '申请设备')
  const form = screenOf(pilot, 'addReqApply')
  await field(form, '申请类型').click()
  await tap(pilot, '应急抢修')
  await field(form, '申请原因').locator('textarea').fill(reason)
  await tap(form, '选择型号')
  for (const name of ['无人机', '多旋翼无人机', 'FX-200 四旋翼'])
    await pilot.locator('.row-sheet').getByText(name, { exact: true }).click()
  await tap(pilot.locator('.row-sheet'), /确定/)
  await tap(form, '签名提交')
  await signOnPad(pilot)
  await rowWith(screenOf(pilot, 'reqApply'), reason).getByText('审批中').waitFor()

  const approver = await phoneOf('sunhao', '待我审批')
  await rowWith(screenOf(approver, 'approvalManage'), reason).click()
  const approval = screenOf(approver, 'approvalDetail')
  await approval.getByText('通过', { exact: true }).click()
  await tap(approval, '签名提交')
  await signOnPad(approver)
  await approval.waitFor({ state: 'detached' })

  const keeper = await phoneOf('tianjing', '设备出库')
  await tap(rowWith(screenOf(keeper, 'deviceOut'), reason), '出库')
  const issue = screenOf(keeper, 'shebchuku')
  await tap(issue, '扫描设备')
  await showCode(keeper, codeText(13))
  await issue.getByText('SN2600013').waitFor()
  await keeper.getByText('扫一扫', { exact: true }).waitFor()
  await tap(keeper, '返回')
  await tap(issue, '确认出库')
  await rowWith(screenOf(keeper, 'deviceOut'), reason).getByText('已出库').waitFor()

  await tap(screenOf(pilot, 'reqApply'), '返回')
  await fromMenu(pilot, '签收流转')
  const receipts = screenOf(pilot, 'signCircle')
  await tap(receipts.locator('.row').first(), '去签收')
  await screenOf(pilot, 'qsCkDetail').getByText('SN2600013').waitFor()
  await tap(screenOf(pilot, 'qsCkDetail'), '签名确认')
  await signOnPad(pilot)
  await receipts.getByText('已签收').click()
  await tap(receipts.locator('.row').first(), '流转')
  const signature = screenOf(pilot, 'ckOrderDet').getByAltText('领用人签名')
  await signature.evaluate((picture: HTMLImageElement) => picture.decode())
  await tap(screenOf(pilot, 'ckOrderDet'), '流转给他人')
  await agree(pilot, '请扫描人物二维码')
  await showCode(pilot, personCode('u-xuming'))
  await agree(pilot, '流转对象：徐明')
  await told(pilot, '保存成功！')

  const colleague = await phoneOf('xuming', '我的设备')
  await screenOf(colleague, 'queryMaterial').getByText('SN2600013').waitFor()
  expect(equipment(demoWorld()).devices.find(one => one.id === 'ed-13')).toMatchObject({ holder: 'u-xuming' })
})
