import { expect, test } from 'vitest'
import { labelText, personCode, stock } from '../../../demo/materials/stock'
import {
  agree,
  demoWorld,
  field,
  phoneOf,
  rowWith,
  screenOf,
  showCode,
  signOnPad,
  tap,
  told,
} from '../../../test/e2e/browser'

test('a lineman applies and signs; two approvers pass it, and the store has it', async () => {
  const page = await phoneOf('zhaolei', '领用申请')
  await tap(page, '新建申请')
  const form = screenOf(page, 'lysqTwoForm')
  await field(form, '库区').click()
  await tap(page, '备品备件库')
  await field(form, '领用事由').locator('input').fill('更换防振锤两只')
  await tap(form, /添加物资/)
  await page.getByPlaceholder('输入物资名称查找').fill('防振')
  await page.locator('.row-sheet').getByText('防振锤').click()
  await tap(page.locator('.row-sheet'), /确定/)
  await field(form, '申请数量').locator('input').fill('2')
  await tap(form, '手写签名')
  await signOnPad(page)
  await tap(form, '提交申请')
  await rowWith(screenOf(page, 'lyglTwoList'), '更换防振锤两只').waitFor()

  for (const who of ['sunhao', 'liuyang']) {
    const approver = await phoneOf(who, '领用审批')
    const list = screenOf(approver, 'lyglTwoList')
    await list.getByText('待审批').click()
    await tap(rowWith(list, '更换防振锤两只'), '去审批')
    const step = screenOf(approver, 'lysqTwoForm')
    if (who === 'sunhao') {
      await field(step, '拟发放数量').locator('input').fill('1')
      await tap(step, '手写签名')
      await signOnPad(approver)
    }
    await tap(step, '通过')
    await agree(approver, '确认审核通过？')
    await told(approver, '审核成功！')
  }
  expect(stock(demoWorld()).requisitions[0]).toMatchObject({
    provideStatus: '01',
    lines: [{ rNum: 2, plans: [{ pNum: 1 }] }],
  })
})

test('what was issued is signed for and passed on by a person code; the colleague registers where he used it', async () => {
  const page = await phoneOf('zhaolei', '签收与流转')
  const home = screenOf(page, 'qswzlb')
  await home.getByText('待签收').click()
  await tap(home, '去签收')
  await tap(page, '手写签名')
  await signOnPad(page)
  await tap(page, '确认签收')
  await home.getByText('已持有').click()
  await tap(rowWith(home, '悬垂线夹'), '流转给他人')
  await agree(page, '请扫描人物二维码')
  await showCode(page, personCode('u-zhouqiang'))
  await agree(page, '流转对象：周强')
  await told(page, '流转成功！')

  const colleague = await phoneOf('zhouqiang', '使用登记')
  const form = screenOf(colleague, 'userRegister')
  await tap(form, '扫码')
  await showCode(colleague, labelText(14))
  const [line] = demoWorld().lines
  for (const [label, choice] of [
    ['使用线路', line.name],
    ['使用杆塔', line.towers[0].towerName],
  ]) {
    await field(form, label).click()
    await colleague.getByText(choice, { exact: true }).last().click()
  }
  await tap(form, /^登记/)
  await agree(colleague, '是否继续登记?')
  expect(stock(demoWorld()).holdings.at(-1)).toMatchObject({ cUser: 'u-zhouqiang', registrant: 'u-zhouqiang' })
})
