import { beforeEach, expect, test } from 'vitest'
import { yes } from '../../../../demo/answers'
import { arrivals, damages, inspections } from '../../../../demo/materials/arrivals'
import { code, labelText } from '../../../../demo/materials/stock'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { goto } from '@/core/screens'
import { enterInto } from '@/kit/form/entries'
import { tapButton } from '../../../../test/lists'
import { damageHandleFormCtrl, type DamageParams } from './damageHandleForm'
import { dhysCtrl } from './dhys'
import { dhysAddCtrl } from './dhysAdd'
import { dhysInfoCtrl } from './dhysInfo'
import { dhysSignCtrl } from './dhysSign'
import { materialSignCtrl } from './materialSign'
import { materialVisualInspectionInfoCtrl, scanVisualInspectionInfoCtrl } from './materialVisualInspectionInfo'
import type { Arrival, ScannedItem } from './requests'
import { sskcCtrl } from './sskc'

beforeEach(() => {
  signIn('tianjing')
  goto('index')
})
const png = 'data:image/png;base64,AAAA'
const showing = (serial: number) => (client.script['BarcodeScanner scan'] = { text: labelText(serial) })
async function told(_work: unknown, text: string) {
  await settled()
  expect(await tapQuestion('确定')).toBe(text)
}

test('the stock is asked for by what is filled in, and no result empties the list', async () => {
  const ctrl = await opened(sskcCtrl)
  ctrl.query.material = { id: 'wz-clamp', materialName: '悬垂线夹' }
  await ctrl.inventorysearch()
  expect(asked('POST /Material/findInventoryList')).toEqual({ wzId: 'wz-clamp' })
  expect(ctrl.rows.value).toHaveLength(3)
  ctrl.query.sdNo = 'SB1012 '
  await ctrl.inventorysearch()
  expect(ctrl.rows.value).toHaveLength(1)
  ctrl.query.sdNo = 'none'
  await told(ctrl.inventorysearch(), '无查询结果')
  expect(ctrl.rows.value).toEqual([])
})

test('a tool is scanned, looked over, and the next can be scanned', async () => {
  goto('scanVisualInspectionInfo')
  const scan = () => tapButton(openScreen(scanVisualInspectionInfoCtrl).ctrl.buttons(), '扫码')
  showing(45)
  await told(scan(), '无对应物资')
  showing(27)
  await scan()
  const { item } = shownScreen()!.params
  const ctrl = await opened(() => materialVisualInspectionInfoCtrl(item))
  ctrl.form.jcResult = ' '
  await told(ctrl.save(), '检查结论不可为空')
  Object.assign(ctrl.form, { jcResult: '合格', jcContent: '无破损' })
  await told(ctrl.save(), '请继续添加或退出')
  expect(inspections(client.world)).toEqual([{ ...ctrl.form, mCId: item.mcrId, operaterId: 'u-tianjing' }])
  expect(shownScreen()?.name).toBe('scanVisualInspectionInfo')
})

test('what was written about one belt does not come back in the form of another', async () => {
  const of = (mcrId: string) => () => materialVisualInspectionInfoCtrl({ id: 'wz-belt', mcrId } as ScannedItem)
  const { form } = await opened(of('mcr-17'))
  form.jcResult = '不合格，停用'
  await settled()
  expect((await opened(of('mcr-18'))).form.jcResult).toBe('')
  expect((await opened(of('mcr-17'))).form.jcResult).toBe('不合格，停用')
})

async function editing() {
  const list = await opened(dhysCtrl)
  await list.actions(list.rows[0])[0].tap()
  return opened(() => dhysAddCtrl(shownScreen()!.params.item))
}
test.each<[Arrival, string]>([
  [{ mCode: '', leader: '' }, '质量标准代号不可为空!'],
  [{ rNum: 0 }, '交货量不可为空!'],
  [{ aNum: '' }, '合格数不可为空!'],
  [{ aNum: 0, mah: '' }, '发现不合格时处理意见不可为空!'],
  [{ rNum: '10', pNum: '9', aNum: '11' }, '请输入小于抽签数的合格数!'],
  [{ rNum: '9', pNum: '12' }, '请输入大于抽签数的交货量!'],
  [{ rNum: 10, pNum: 10, aNum: 10, mah: '' }, '添加到货验收记录记录成功'],
  [{ aNum: 0 }, '添加到货验收记录记录成功'],
  [{ rNum: '12.5' }, '添加到货验收记录记录成功'],
])('an arrival with %j: %s', async (values, text) => {
  const ctrl = await editing()
  enterInto(ctrl.form, values)
  await told(ctrl.save(), text)
})

test("an edited arrival goes without the server's copies, and a refusal keeps the form", async () => {
  const ctrl = await editing()
  enterInto(ctrl.form, { oTime: '2026-03-04 08:30' })
  answer('POST /Material/saveDhys', () => ({ status: '1' }))
  await told(ctrl.save(), '保存失败！')
  const [{ json }] = askedAll('POST /Material/saveDhys')
  expect(json).toMatchObject({ id: 'dhys-1', bjFlag: false, mId: 'wz-insulator', oTimeStr: '2026-03-04 08:30:00' })
  for (const key of ['oTime', 'otime', 'anum', 'pnum', 'rnum', 'createDate', 'operater'])
    expect(json[key]).toBeUndefined()
  expect(shownScreen()?.name).toBe('dhysAdd')
})

test.each<Arrival & { oTime?: string }>([{ leader: '韩梅' }, { oTime: '2026-03-04 08:30' }, { rNum: '12.50' }])(
  'a correction that has arrived unanswered does not take back what is signed since: %j',
  async values => {
    const [save, detail] = ['POST /Material/saveDhys', 'POST /Material/infoDhys']
    const ctrl = await editing()
    enterInto(ctrl.form, values)
    const answered = client.answers[detail]
    loseAnswers(save, () => (answer(detail, silence), silence()))
    await settled(ctrl.save().catch(() => {}))
    answer(detail, answered)
    arrivals(client.world)[0].pFlag = '02'
    await tapSheet('再查一次')
    expect([question()?.text, askedAll(save).length]).toEqual(['添加到货验收记录记录成功', 1])
  },
)

test('the inspector signs from the record, and the head from a message', async () => {
  const info = await opened(() => dhysInfoCtrl({ item: 'dhys-1' }))
  await told(info.leader1Sign(), '请联系物资部门主管签名!')
  await info.leaderSign()
  const signing = await opened(() => dhysSignCtrl({ item: shownScreen()!.params.item }))
  await signing.store!(png)
  expect(toasts()).toContain('保存签名成功!')
  expect(askedAll('POST /Material/dhysSignaSave')[0].json).toEqual({
    approverId: 'u-tianjing',
    id: 'dhys-1',
    base64Str: png,
  })
  await signing.store!(png)
  expect(toasts()).toContain('保存签名失败!')
  expect(asked('POST /Material/updateMessPushStatus')).toBeUndefined()

  signIn('sunhao')
  await opened(dhysCtrl)
  expect(asked('POST /Material/getDhysList')).toEqual({ pFlag: "'01','02'", pageNo: '1', pageSize: '5' })
  const pushed = await opened(() => dhysInfoCtrl({ item: 'dhys-1', messageId: 'm-1' }))
  expect(asked('POST /Material/updateMessPushStatus')).toEqual({ businessId: 'dhys-1' })
  await told(pushed.leaderSign(), '请联系当前验收记录创建人签名!')
  await (
    await opened(() => dhysSignCtrl({ item: 'dhys-1' }))
  ).store!(png)
  expect(askedAll('POST /Material/dhysSignaSave1')[0].json).toEqual({ id: 'dhys-1', base64Str: png })
  expect(arrivals(client.world)[0].pFlag).toBe('11')
})

test('a head does not sign for numbers that the inspector has corrected since', async () => {
  signIn('sunhao')
  const [record] = arrivals(client.world)
  const info = await opened(() => dhysInfoCtrl({ item: 'dhys-1' }))
  Object.assign(record, { aNum: 2, pFlag: '02', signPath: '/1.png' })
  await settled(info.leader1Sign())
  expect(await tapQuestion('确定')).toContain('该记录刚被修改')
  expect(shownScreen()?.name).toBe('index')
  expect(info.record.value.aNum).toBe(2)
  record.signPath = undefined
  await info.leader1Sign()
  expect(shownScreen()?.name).toBe('dhysSign')
})

test('a head who signs before the inspector reads for whom he has to wait', async () => {
  signIn('sunhao')
  const info = await opened(() => dhysInfoCtrl({ item: 'dhys-1' }))
  expect(info.facts.value.at(-1)).toContain('待检验员签名')
  await info.leader1Sign()
  const signing = await opened(() => dhysSignCtrl({ item: shownScreen()!.params.item }))
  await signing.store!(png)
  expect(toasts().at(-1)).toBe('保存签名失败!\n请等检验员签名后再签')
})

test('who signs from a message reads above the pad what he signs, and nothing else goes out', async () => {
  signIn('sunhao')
  const [record] = arrivals(client.world)
  Object.assign(record, { pFlag: '02', signPath: '/1.png' })
  const signing = await opened(() => dhysSignCtrl({ item: 'dhys-1' }))
  expect(signing.caption).toContain('合格 4')
  record.aNum = 2
  await settled(signing.store!(png))
  expect(await tapQuestion('确定')).toContain('该记录刚被修改')
  expect(askedAll('POST /Material/dhysSignaSave1')).toEqual([])
  expect(shownScreen()).toMatchObject({ name: 'dhysInfo', params: { item: 'dhys-1' } })
})

test.each([
  ['for numbers that were corrected and signed anew', { aNum: 2, signPath: '/2.png' }],
  ['over another head who has signed', { pFlag: '11', signPath1: '/head.png' }],
])('a head does not sign %s while he had the pad', async (_, change) => {
  signIn('sunhao')
  const [record] = arrivals(client.world)
  Object.assign(record, { pFlag: '02', signPath: '/1.png' })
  const info = await opened(() => dhysInfoCtrl({ item: 'dhys-1' }))
  await info.leader1Sign()
  const signing = await opened(() => dhysSignCtrl({ item: shownScreen()!.params.item }))
  Object.assign(record, change)
  await settled(signing.store!(png))
  expect(question()?.text).toContain('该记录刚被修改')
  expect(askedAll('POST /Material/dhysSignaSave1')).toEqual([])
  expect(shownScreen()?.name).not.toBe('dhysSign')
})

test('a head signs what he has read also where the server fails to give the record once more', async () => {
  signIn('sunhao')
  Object.assign(arrivals(client.world)[0], { pFlag: '02', signPath: '/1.png' })
  await (await opened(() => dhysInfoCtrl({ item: 'dhys-1' }))).leader1Sign()
  const signing = await opened(() => dhysSignCtrl({ item: shownScreen()!.params.item }))
  answer('POST /Material/infoDhys', failure)
  await signing.store!(png)
  expect(toasts()).toContain('保存签名成功!')
  expect(askedAll('POST /Material/dhysSignaSave1')).toHaveLength(1)
})

test('a head who signs his own inspection from a message does not sign as the head by a second tap', async () => {
  signIn('sunhao')
  arrivals(client.world)[0].operaterId = 'u-sunhao'
  const signing = await opened(() => dhysSignCtrl({ item: 'dhys-1' }))
  const sign = 'POST /Material/dhysSignaSave'
  loseAnswers(sign)
  await signing.store!(png)
  await signing.store!(png)
  expect(toasts()).toContain('保存成功!')
  expect(askedAll('POST /Material/dhysSignaSave1')).toEqual([])
  expect(arrivals(client.world)[0].pFlag).toBe('02')
})

test('an inspector who signs anew is not told that it is saved when it never left', async () => {
  Object.assign(arrivals(client.world)[0], { pFlag: '02', signPath: '/1.png' })
  await (await opened(() => dhysInfoCtrl({ item: 'dhys-1' }))).leaderSign()
  const signing = await opened(() => dhysSignCtrl({ item: shownScreen()!.params.item }))
  answer('POST /Material/dhysSignaSave', failure)
  for (const _ of [1, 2]) await signing.store!(png)
  expect(askedAll('POST /Material/dhysSignaSave')).toHaveLength(2)
  expect(toasts()).not.toContain('保存签名成功!')
})

test('a refusal does not pass for the record that a head is to sign', async () => {
  signIn('sunhao')
  answer('POST /Material/infoDhys', () => ({ status: '1', t: '没有权限' }))
  await settled((await opened(() => dhysSignCtrl({ item: 'dhys-1' }))).store!(png))
  expect(question()?.text).toBe('未找到该验收记录!')
})

test('who also takes the next step of an appraisal does not sign it by a second tap', async () => {
  signIn('sunhao')
  const [damage] = damages(client.world)
  const filled = { expertOpinion: '不可用', damageHandle: '报废', 'leader.id': 'u-sunhao', leaderOpinion: '同意' }
  Object.assign(damage, filled)
  const open = () => materialSignCtrl({ item: 'damage-1,MATERIAL_DAMAGE_HANDLE', pFlag: '02' })
  const { store } = await opened(open)
  const sign = 'POST /Material/saveMaterialSign'
  loseAnswers(sign)
  await store!(png)
  await store!(png)
  expect(toasts()).toContain('保存签名成功!')
  expect(damage.pFlag).toBe('03')
  // nor does he when he has gone back to the form, and signs from there once more
  await settled((await opened(open)).store!(png))
  expect(question()?.text).toBe('您已处理过该记录，本次提交未被采用。')
  expect(askedAll(sign)).toHaveLength(1)
})

test('a damage appraisal goes through its three steps, each sending its own fields', async () => {
  const form = (params: DamageParams) => opened(() => damageHandleFormCtrl(params))
  async function sign(ctrl: Awaited<ReturnType<typeof form>>) {
    await told(ctrl.getFlow(), '签名前将保存表单信息')
    const params = { item: `${damages(client.world)[0].id},MATERIAL_DAMAGE_HANDLE`, pFlag: ctrl.form.pFlag! }
    expect(shownScreen()).toEqual({ name: 'materialSign', params })
    await (
      await opened(() => materialSignCtrl(params))
    ).store!(png)
  }
  const first = await form({})
  await told(first.save(), '请扫描物资二维码!')
  showing(27)
  await first.scan()
  expect(first.form.materialInfo?.mdName).toBe(code(27).name)
  first.form.shResult = '断裂'
  await told(first.save(), '请选择部门负责人!')
  first.form.officeLeader = { id: 'u-sunhao' }
  goto('damageHandleForm')
  await sign(first)
  expect(damages(client.world)).toHaveLength(2)
  const [{ id }] = damages(client.world)

  await told((await form({ item: { id } })).save(), '请填写物资技术性能鉴定意见!')
  signIn('sunhao')
  const second = await form({ item: id })
  const appraisal = { expertOpinion: '不可用', damageHandle: '报废' }
  Object.assign(second.form, appraisal, { leader: { id: 'u-liuyang' } })
  await sign(second)
  const sent = { id, pFlag: '02', userId: 'u-sunhao', ...appraisal, 'leader.id': 'u-liuyang' }
  expect(asked('POST /Material/saveDamageHandle')).toEqual(sent)
  await told(second.save(), '当前环节不由您处理')

  signIn('liuyang')
  const third = await form({ item: { id } })
  third.form.leaderOpinion = '同意'
  await sign(third)
  expect(damages(client.world)[0].pFlag).toBe('04')
})

test('an appraisal whose save got no answer raises no question at one of another item', async () => {
  // an empty id is none
  answer('POST /Material/getDamageHandleDetail', () => yes({ id: '', pFlag: '01' }))
  const key = 'POST /Material/saveDamageHandle'
  loseAnswers(key)
  for (const mCId of ['mc-1', 'mc-2']) {
    const { form, save } = await opened(() => damageHandleFormCtrl({}))
    Object.assign(form, { mCId, shResult: '断裂', officeLeader: { id: 'u-sunhao' } })
    await settled(save().catch(() => {}))
  }
  expect(askedAll(key)).toHaveLength(2)
})

test('an appraisal whose save got no answer is corrected from the list, and asks nothing', async () => {
  const first = await opened(() => damageHandleFormCtrl({}))
  showing(27)
  await first.scan()
  Object.assign(first.form, { shResult: '断裂', officeLeader: { id: 'u-sunhao' } })
  const key = 'POST /Material/saveDamageHandle'
  loseAnswers(key)
  await first.save().catch(() => {})
  answer(key)

  const [{ id }] = damages(client.world)
  const stored = await opened(() => damageHandleFormCtrl({ item: { id } }))
  stored.form.shResult = '锈蚀'
  await settled(stored.save())
  expect(damages(client.world)[0].shResult).toBe('锈蚀')
})
