import { beforeEach, expect, test } from 'vitest'
import { scraps } from '../../../../demo/equipment/scraps'
import {
  answer,
  asked,
  askedAll,
  client,
  loseAnswers,
  opened,
  question,
  settled,
  shownScreen,
  signIn,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { endClient, form, open } from '../../../../test/forms'
import { labels, tapButton } from '../../../../test/lists'
import { signOnTop } from '../../../../test/signature'
import { tapTree } from '../../../../test/trees'
import { goto } from '@/core/screens'
import type { ModelRow } from '../common/groups'
import { bfAddApplyCtrl } from './application'
import { withDevices } from './chooseMatCode'
import { commitCtrl } from './commit'
import { applyCtrl, searchCtrl } from './lists'

beforeEach(() => {
  signIn('chenfei')
  goto('index')
})
const device = (id: string, modelName = 'FX-300') => ({ id, tdCode: `code ${id}`, modelId: 'm', modelName })

test('chosen devices join the rows of their models, each code once', () => {
  const rows: ModelRow[] = [{ id: 'm', materialName: 'FX-300', materialList: [device('1')] }]
  const chosen = [device('1'), device('2'), device('3', 'GY-5'), device('4', 'GY-5')]
  expect(withDevices(rows, chosen)).toMatchObject([
    { materialName: 'FX-300', materialList: [{ id: '1' }, { id: '2' }] },
    { materialName: 'GY-5', materialList: [{ id: '3' }, { id: '4' }] },
  ])
})

test('devices that were chosen are there again after the phone has ended the client', async () => {
  const scrap = form({
    as: 'chenfei',
    state: 'bfAddApply',
    open: () => bfAddApplyCtrl({}),
    async fill({ chooseMatCode }) {
      await settled(chooseMatCode())
      await tapTree('FX-200 四旋翼', 'SN2600037')
    },
    entered: ({ draft }) =>
      draft.form.modelList.flatMap(({ materialList = [] }: ModelRow) => materialList.map(({ id }) => id)),
  })
  const first = await open(scrap)
  await scrap.fill(first.ctrl)
  await settled()
  endClient()
  expect(scrap.entered((await open(scrap)).ctrl)).toEqual(['ed-37'])
})

test('a loss needs devices and a weather, nothing else; it is saved by the signature and stands in its own list', async () => {
  const ctrl = await opened(() => bfAddApplyCtrl({ scarpType: '2' }))
  const { form } = ctrl.draft
  const said = async () => {
    await settled(ctrl.save())
    const text = question()?.text
    await tapQuestion('确定')
    return text
  }
  expect(await said()).toBe('请先选择设备!')
  ctrl.draft.entered.modelList = withDevices([], [device('ed-18')])
  expect(await said()).toBe('请先选择天气!')
  form.accident.weatherCondition = '晴,雾'

  const save = 'POST /uavMaterialApp/bfSignSave'
  answer(save, () => ({ status: '3', flag: '设备已报废' }))
  await settled(ctrl.save())
  await signOnTop()
  // back on the form, which still holds all
  expect(toasts().at(-1)).toBe('设备已报废')
  expect(shownScreen()?.name).toBe('index')
  expect(form.modelList).toHaveLength(1)

  answer(save, (_params, _world, { json }) => ({ status: '0', t: json }))
  await settled(ctrl.save())
  await signOnTop()
  expect(askedAll(save).at(-1)!.json).toMatchObject({
    scrapType: '2',
    applicant: 'u-chenfei',
    scDate: '',
    accidentPosition: '',
    filePath: '',
    accident: { weatherCondition: '晴,雾' },
  })
  expect(toasts().at(-1)).toBe('保存成功!')
  expect(shownScreen()?.name).toBe('dsApply')
})

test.each([
  [
    'scrap',
    { operatorId: 'u-chenfei', applyType: '1' },
    { 提交或删除: 'bfOrderCommit' },
    '0',
    ['申请丢失', '申请报废'],
  ],
  ['loss', { operatorId: 'u-chenfei' }, { 删除: 'bfComit', 提交: 'bfOrderCommit' }, '1', ['申请丢失']],
] as const)('the list of %s counts, and leads on, in its own way', async (kind, sent, steps, item, applies) => {
  const request = `POST /uavMaterialApp/${kind === 'scrap' ? 'getBfOrder' : 'getDsOrder'}`
  answer(request, () => ({ t: ['0', '3', '5', '7', '1'].map(status => ({ id: status, status })) }))
  const list = await opened(() => applyCtrl({ kind }))
  expect(list.counts).toEqual({ 1: 2, 2: 1, 3: 1 })
  expect(labels(list.buttons())).toEqual(applies)
  await tapButton(list.actions(list.rows[4]), '撤回（暂未开放）')
  expect(question()?.text).toBe('敬请期待！')
  expect(labels(list.actions(list.rows[0]))).toEqual(Object.keys(steps))
  for (const [label, name] of Object.entries(steps)) {
    await tapButton(list.actions(list.rows[0]), label)
    expect(shownScreen()).toMatchObject({ name, params: { item, scrapId: '0' } })
  }
  await list.show('1')
  const { orderStatus: _, ...params } = asked(request)!
  expect(params).toEqual(sent)
})

test('a search that is pulled keeps what it found, and asks nobody', async () => {
  const search = await opened(() => searchCtrl({ kind: 'loss' }))
  search.text = '水库'
  await search.search()
  await search.pull()
  expect(search.rows.map(row => row.id)).toEqual(['ez-5'])
  expect(askedAll('POST /uavMaterialApp/getDsOrder')).toHaveLength(1)
})

test('an application is handed in or deleted without a question; a refusal is said, and the list shows what stands', async () => {
  const loss = await opened(() => commitCtrl({ item: '1', scrapId: 'ez-5', brief: false }))
  expect(loss.title).toBe('丢失详情')
  expect(loss.maySubmit()).toBe(true)
  loss.steps()
  expect(shownScreen()).toMatchObject({ name: 'bdApprovalRecord', params: { relaId: 'ez-5' } })
  const elsewhere = await opened(() => commitCtrl({ item: '1', scrapId: 'ez-5', brief: true }))
  await loss.commitScrap()
  expect(scraps(client.world)[4].status).toBe('1')
  expect(shownScreen()?.name).toBe('dsApply')
  expect(question()).toBeUndefined()
  // its detail may still be open on another phone, and the service is not known to refuse
  await loss.commitScrap()
  expect(await tapQuestion('确定')).toBe('该记录刚被修改，请核对后重新提交')
  await elsewhere.deleteScrap()
  expect(question()?.text).toBe('该记录刚被修改，没有删除，请核对。')
  expect(askedAll('POST /uavMaterialApp/commitScrap')).toHaveLength(1)
  expect(askedAll('POST /uavMaterialApp/deleteScrap')).toEqual([])

  goto('index')
  const byItem = await opened(() => commitCtrl({ item: 'ez-2', brief: false }))
  expect(byItem.title).toBe('')
  expect(byItem.record.value.id).toBe('ez-2')
  answer('POST /uavMaterialApp/deleteScrap', () => ({ status: '9', flag: '操作失败，请重试' }))
  await byItem.deleteScrap()
  expect(question()?.text).toBe('操作失败，请重试')
  await byItem.commitScrap()
  expect(shownScreen()?.name).toBe('index')
  expect(byItem.maySubmit()).toBe(false)

  const refused = await opened(() => commitCtrl({ item: '0', scrapId: 'ez-1', brief: false }))
  answer('POST /uavMaterialApp/commitScrap', () => ({ status: '9', flag: '操作失败，请重试' }))
  await refused.commitScrap()
  expect([question()?.text, shownScreen()?.name]).toEqual(['操作失败，请重试', 'bfApply'])
})

test('an application that was handed in without an answer is found, and does not pass for a change by somebody else', async () => {
  const loss = await opened(() => commitCtrl({ item: '1', scrapId: 'ez-5', brief: false }))
  const commit = 'POST /uavMaterialApp/commitScrap'
  loseAnswers(commit)
  await loss.commitScrap().catch(() => {})
  await loss.commitScrap()
  expect(shownScreen()?.name).toBe('dsApply')
  expect(question()).toBeUndefined()
  expect(askedAll(commit)).toHaveLength(1)
})
