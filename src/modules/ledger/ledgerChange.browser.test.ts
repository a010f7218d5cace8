import { expect, test } from 'vitest'
import { login, openPhone, told } from '../../../test/e2e/browser'

test('apply for a change of a conductor as one user, approve it as another, see the changed ledger', async () => {
  const [liwei, sunhao] = [await openPhone(), await openPhone()]
  await login(liwei, 'liwei')
  const openConductors = async (page: typeof liwei) => {
    await page.getByText('线路台账').click()
    await page.getByRole('button', { name: '500kV泰泉I线' }).first().click()
    await page.getByRole('button', { name: '导线', exact: true }).click()
  }
  await openConductors(liwei)
  await liwei.getByRole('button', { name: '修改', exact: true }).first().click()
  const model = (page: typeof liwei) => page.getByLabel('设备型号')
  await model(liwei).fill('JL/G1A-630/45')
  await liwei.getByRole('button', { name: '返回' }).last().click()
  await liwei.getByRole('button', { name: '继续填写' }).click()
  await liwei.getByRole('button', { name: '提交审批' }).click()
  await liwei.getByPlaceholder('输入汉字或拼音查找').fill('sunh')
  await liwei.getByRole('button', { name: '孙浩', exact: true }).click()
  await liwei.getByRole('button', { name: '确定(1)' }).click()
  await told(liwei, '提交成功')

  await login(sunhao, 'sunhao')
  await sunhao.getByText('台账变动申请').click()
  await sunhao.locator('[data-screen=dsjTzApplyList]').getByText('待我审批').click()
  await sunhao.getByRole('button', { name: '去审批', exact: true }).click()
  await sunhao.getByText('修改后JL/G1A-630/45').waitFor()
  await sunhao.getByRole('button', { name: '手写签名' }).click()
  const pad = (await sunhao.locator('[data-screen=sign] canvas').boundingBox())!
  await sunhao.mouse.move(pad.x + 60, pad.y + 60)
  await sunhao.mouse.down()
  await sunhao.mouse.move(pad.x + 200, pad.y + 160, { steps: 8 })
  await sunhao.mouse.up()
  // turned on its side and back, the phone still has the strokes, on white
  const upright = sunhao.viewportSize()!
  const paper = sunhao.locator('[data-screen=sign] canvas')
  for (const size of [{ width: upright.height, height: upright.width }, upright]) {
    const before = await paper.getAttribute('width')
    await sunhao.setViewportSize(size)
    await expect.poll(() => paper.getAttribute('width')).not.toBe(before)
  }
  const pixels = await paper.evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    return { corner: Array.from(data.subarray(0, 4)), ink: data.some(value => value < 50) }
  })
  expect(pixels).toEqual({ corner: [255, 255, 255, 255], ink: true })
  await sunhao.getByRole('button', { name: '确定', exact: true }).click()
  await sunhao.getByAltText('签名').waitFor()
  await sunhao.getByRole('button', { name: '同意' }).click()
  await told(sunhao, '提交成功')

  await liwei.getByRole('button', { name: '确定', exact: true }).click()
  await liwei.getByText('500kV泰泉I线001-031导线').click()
  expect(await model(liwei).inputValue()).toBe('JL/G1A-630/45')
})
