import { expect, test } from 'vitest'
import { clockedDays, duty } from '../../../demo/attendance/attendance'
import { demoWorld, fromMenu, login, openPhone, told } from '../../../test/e2e/browser'

test('a lineman comes late, says why, and finds it with the day', async () => {
  // whatever the time is, his duty has begun
  Object.assign(duty(demoWorld()), { upBtime: '00:00', tolerateTime: 0 })
  const page = await openPhone()
  await login(page, 'liwei')
  await fromMenu(page, '考勤打卡')
  const screen = page.locator('[data-screen=attendance]')
  await screen.getByText('已进入考勤范围：输电运检中心').waitFor()
  await screen.getByRole('button', { name: '上班打卡' }).click()
  const question = page.getByRole('alertdialog').filter({ hasText: '迟到打卡' })
  await question.getByPlaceholder('请填写打卡备注(选填)').fill('经十路堵车')
  await question.getByRole('button', { name: '确定' }).click()
  await told(page, '打卡成功')
  const day = screen.locator('article', { hasText: '上班' })
  await day.getByText('经十路堵车').waitFor()
  expect(await day.textContent()).toContain('迟到')
  await screen.getByRole('button', { name: '上班打卡' }).waitFor({ state: 'detached' })
  await screen.getByRole('button', { name: '下班打卡' }).waitFor()
  expect(clockedDays(demoWorld()).at(-1)).toMatchObject({ userId: 'u-liwei', upTstatus: '4', upRemarks: '经十路堵车' })
})
