import { expect, test } from 'vitest'
import { login, openPhone, rowWith, screenOf } from '../../../test/e2e/browser'

test('a spot photo taken by one user is audited by another', async () => {
  const lineman = await openPhone()
  await login(lineman, 'liwei')
  await lineman.evaluate(() => (window as any).goto('suiShouPai'))
  await lineman.getByRole('button', { name: '拍照' }).click()
  await expect.poll(() => lineman.getByLabel('地点').inputValue()).toContain('220kV泉东线001号塔附近')
  await lineman.getByRole('button', { name: '拍照' }).click()
  await lineman.locator('.camera-shutter').click()
  await lineman.getByRole('img', { name: '照片' }).waitFor()
  await lineman.getByPlaceholder('说点什么').fill('塔基被雨水冲刷')
  await lineman.getByRole('button', { name: '上传', exact: true }).click()
  const made = rowWith(screenOf(lineman, 'suiShouPai'), '塔基被雨水冲刷')
  await made.getByText('待审核').waitFor()

  const leader = await openPhone()
  await login(leader, 'wangfang')
  await leader.evaluate(() => (window as any).goto('suiShouPai'))
  await leader.getByText('塔基被雨水冲刷').click()
  await leader.getByRole('img', { name: '照片' }).last().waitFor()
  await leader.getByPlaceholder('请输入审核意见').fill('已安排加固')
  await leader.getByRole('button', { name: '提交审核' }).click()
  await rowWith(screenOf(leader, 'suiShouPai'), '塔基被雨水冲刷').getByText('已审核').waitFor()

  await lineman.locator('.week-days .on').click()
  await made.getByText('已审核').waitFor()
  await made.getByText('已审核').click()
  await lineman.getByText('审核意见').waitFor()
})
