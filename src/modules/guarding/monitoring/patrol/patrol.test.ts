import { beforeEach, expect, test } from 'vitest'
import { tapChoice } from '../../../../../test/choices'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  loseAnswers,
  opened,
  question,
  settled,
  signIn,
  tapQuestion,
} from '../../../../../test/client'
import { http } from '@/core/http'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import { tapButton } from '../../../../../test/lists'
import { fill, shownText } from '@/kit/form/fields'
import { transPictureInfoIndexCtrl } from './transPictureInfoIndex'

beforeEach(() => void signIn('sunhao'))
const list = 'GET /trans/findMsEquiplinetxListForUserTransPage'
const open = () => opened(transPictureInfoIndexCtrl)

test('the devices are numbered through all pages; outside a cycle that is said', async () => {
  const { screen, xunshiCycle } = await open()
  expect(xunshiCycle.value).toMatch(/本巡视周期/)
  await screen.list.loadMore()
  answer(list, () => ({
    status: 1,
    t: { list: [{ equipId: 'a' }, { equipId: 'b' }], count: 22, pageNo: '3', pageSize: '10' },
  }))
  await screen.list.loadMore()
  expect(screen.rows.map(row => row.index)).toEqual(Array.from({ length: 22 }, (_, at) => at + 1))
  expect(xunshiCycle.value).toBe('当前不在有效巡视周期内！')
})

test('a search leads to the devices that are not patrolled, by a tower that its camera has named', async () => {
  const { screen } = await open()
  await screen.show('1')
  const { form, conditions, search } = screen.filter!
  async function choose(key: string, ...texts: string[]) {
    await settled(
      fill(
        conditions.find(one => one.key === key)!,
        form,
      ),
    )
    for (const text of texts) await tapChoice(text)
  }
  await choose('voltageGrade', '220kV')
  await choose('lineId', '220kV泉东线', '001')
  await search()
  expect(screen.filter!.summary()).toBe('220kV泉东线 · 001')
  await choose('equip', '041')
  await search()
  expect(screen.tab).toBe('0')
  expect(asked(list)).toMatchObject({ pageNo: '1', sortType: '0', lineId: 'l-qd', towerId: 'l-qd-041', towerNo: '' })
  expect(screen.filter!.summary()).toBe('220kV泉东线 · 041')
  await choose('voltageGrade', '500kV')
  expect(conditions.slice(2).map(one => shownText(one, form))).toEqual(['', '', ''])
})

test('a device without pictures is reported once, and stays in the list when the server refuses', async () => {
  const { screen } = await open()
  const report = 'POST /trans/reportXunshiEquip'
  const [row] = screen.rows
  const tap = () => tapButton(screen.actions(row), '上报无图片')
  answer(report, () => ({ flag: '上报失败' }))
  await tap()
  await tapQuestion('确定')
  expect(question()?.text).toBe('上报失败')
  expect(screen.rows.includes(row)).toBe(true)
  await tapQuestion('确定')
  // the demo decodes twice, and knows the device only by its right name
  delete client.answers[report]
  const { answers } = await import('../../../../../demo/monitoring/devices')
  answer(report, answers[report])
  expect(row.name).toContain('+')
  await tap()
  await tapQuestion('确定')
  expect(question()?.text).toBe('设备未上传图片，上报成功！')
  expect(screen.rows.includes(row)).toBe(false)
  await tapQuestion('确定')

  const { length } = askedAll(report)
  for (const flag of ['1', undefined]) {
    const next = Object.assign(screen.rows[0], { haveReportFlag: flag })
    await tapButton(screen.actions(next), '上报无图片')
    expect(await tapQuestion('确定')).toBe('该设备已上报，不需再次上报！')
  }
  expect(askedAll(report)).toHaveLength(length)
})

test('a device that a colleague has reported since the list was loaded is not reported again', async () => {
  const [mine, theirs] = [await open(), await open()]
  for (const { screen } of [theirs, mine]) {
    await tapButton(screen.actions(screen.rows[0]), '上报无图片', '确定')
  }
  expect(feedback.questions.map(({ text }) => text)).toContain('该设备已上报，不需再次上报！')
  expect(askedAll('POST /trans/reportXunshiEquip')).toHaveLength(1)
})

test('a device is reported all the same where the list cannot be read again', async () => {
  const { screen } = await open()
  answer(list, failure)
  await tapButton(screen.actions(screen.rows[0]), '上报无图片', '确定')
  expect(question()?.text).toBe('设备未上传图片，上报成功！')
})

test('a device whose report got no answer is not reported a second time', async () => {
  const { screen } = await open()
  const report = 'POST /trans/reportXunshiEquip'
  const [row] = screen.rows
  loseAnswers(report)
  for (const _ of [1, 2]) {
    await tapButton(screen.actions(row), '上报无图片', '确定')
  }
  expect(question()?.text).toBe('设备未上传图片，上报成功！')
  expect(screen.rows.includes(row)).toBe(false)
  expect(askedAll(report)).toHaveLength(1)
})

test('a device that has left the list moves the others up, and does not keep the user from deciding on them', async () => {
  goto('transPictureInfoIndex')
  const { screen } = await open()
  await tapButton(screen.actions(screen.rows[0]), '上报无图片', '确定', '确定')
  screen.ticks!.tap(screen.rows[0])
  await tapButton(screen.tickActions(), '误报', '确定')
  expect(askedAll('POST /trans/plcl')).toHaveLength(1)
})

test('who decides on a warning that a colleague has confirmed reads that first', async () => {
  const { screen } = await open()
  const row = screen.rows.find(({ picFilePath }) => picFilePath)!
  screen.ticks!.tap(row)
  await tapButton(screen.tickActions(), '忽略')
  expect(question()?.emphasis).toBeUndefined()
  await tapQuestion('取消')
  await http({ method: 'post', url: '/trans/plcl', params: { ids: row.id, clFlag: 1, scgd: 1 } })
  await tapButton(screen.tickActions(), '忽略')
  expect(question()?.emphasis).toMatch(/^已有人处理：\n.+：.*确认/)
  await tapQuestion('取消')
  expect(askedAll('POST /trans/plcl')).toHaveLength(1)
})

test('pictures are shared as one text', async () => {
  const { screen } = await open()
  const shown = screen.rows.filter(row => row.picFilePath).slice(0, 2)
  for (const row of shown) screen.ticks!.tap(row)
  await tapButton(screen.tickActions(), '分享', '确定')
  expect(client.native[0][2].slice(0, 2)).toEqual(['99', JSON.stringify({ data: shown.map(row => row.picFilePath) })])
})
