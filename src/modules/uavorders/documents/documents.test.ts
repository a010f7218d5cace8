import { expect, test } from 'vitest'
import { no, yes } from '../../../../demo/answers'
import { documents } from '../../../../demo/uavorders/documents'
import {
  answer,
  asked,
  client,
  failure,
  opened,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapSheet,
} from '../../../../test/client'
import { endClient, form, open } from '../../../../test/forms'
import { feedback } from '@/core/feedback'
import { fill, isReadonly, visible } from '@/kit/form/fields'
import { files } from '@/plugins/files'
import { wjcyxjxlCtrl } from './lists'
import { openDocument } from './requests'
import { wjshCtrl } from './wjsh'

async function review(login: string, id: string, status: string) {
  signIn(login)
  const ctrl = await opened(() => wjshCtrl({ wjItem: { id, status } }))
  const field = (key: string) => ctrl.fields.find(one => one.key === key)!
  async function choose(key: string, text: string) {
    await settled(fill(field(key), ctrl.form))
    await tapSheet(text)
  }
  return { ...ctrl, field, choose, asksReviewer: () => visible(ctrl.fields, ctrl.form).includes(field('appssrid')) }
}

test('the new lines are searched by their encoded name, and lead to their files', async () => {
  signIn()
  const { ctrl } = openScreen(() => wjcyxjxlCtrl({ type: '2' }))
  ctrl.text = '泉北'
  await ctrl.restart()
  expect(asked('GET /Wjcy/findxjxlList')).toEqual({
    sjlx: '2',
    linename: encodeURI('泉北'),
    pageNo: '1',
    pageSize: '10',
  })
  await ctrl.open(ctrl.rows[0])
  expect(shownScreen()).toMatchObject({ name: 'wjlist', params: { item: { id: 'new-line-1' }, type: '2' } })
})

test('a passed document goes to the next reviewer with its next users; one that has not passed goes to none', async () => {
  const first = await review('sunhao', 'document-1', '2')
  await first.choose('appssrid', '刘洋')
  await first.choose('result', '不通过')
  expect(first.asksReviewer()).toBe(false)
  answer('POST /Wjcy/savewjsh', () => no('保存失败'))
  await first.save()
  expect(question()!.text).toBe('保存失败')
  expect(shownScreen()).toBeUndefined()
  expect(asked('POST /Wjcy/savewjsh')!.appssrid).toBeUndefined()

  answer('POST /Wjcy/savewjsh')
  await first.choose('result', '通过')
  void fill(first.field('teamMember'), first.form)
  const { props, done } = feedback.popups[0]
  await settled(done((await props.pages(1, '李')).rows))
  expect(asked('POST /Wjcy/getSysList')).toMatchObject({ userName: encodeURI('李'), pageSize: '12' })
  await first.save()
  expect(shownScreen()!.name).toBe('dshwjlistDangerRecord')
  expect(documents(client.world)[0].reviewer).toBe('u-liuyang')

  const last = await review('liuyang', 'document-1', '5')
  expect(last.form).toMatchObject({ teamMember: 'u-liwei', teamMemberNames: '李伟' })
  expect(isReadonly(last.field('teamMember'), last.form)).toBe(true)
  expect(last.folds.value.map(fold => fold.records.map(record => record.userName))).toEqual([['孙浩'], ['吴军']])
  await last.choose('result', '通过')
  expect(last.asksReviewer()).toBe(false)
})

test.each([
  ['refused', () => ({}), false],
  ['lost, and asked for again after the review', silence, true],
])('records that were %s do not tell whether a review has arrived', async (_case, first, again) => {
  const records = 'GET /Wjcy/findssjlList'
  answer(records, first)
  const { form, save, getwjspjllist } = await review('sunhao', 'document-1', '2')
  Object.assign(form, { result: '1', appssrid: 'u-liuyang' })
  answer('POST /Wjcy/savewjsh', failure)
  await save().catch(() => {})
  answer(records)
  if (again) await getwjspjllist.again()
  await settled(save())
  expect(sheet()).toEqual(['没有成功，再次提交', '已经成功', '先做别的'])
})

test('a document is fetched once, and another of the same name does not open in its place', async () => {
  signIn()
  const one = { fileName: '方案.pdf', filePath: '/file/基础施工图.pdf' }
  await openDocument(one)
  client.network = 'none'
  await openDocument(one)
  expect(files.open).toHaveBeenLastCalledWith(expect.stringMatching(/Download\/.*方案.pdf$/), 'application/pdf')
  await settled(openDocument({ ...one, filePath: '/file/铁塔总图.pdf' }))
  expect(feedback.overlays.map(overlay => overlay.text)).toEqual(['下载失败'])
  expect(files.open).toHaveBeenCalledTimes(2)
})

test('a builder who signs after a review got lost has not reviewed the document', async () => {
  const { form, save } = await review('sunhao', 'document-1', '2')
  Object.assign(form, { result: '1', appssrid: 'u-liuyang' })
  answer('POST /Wjcy/savewjsh', failure)
  await save().catch(() => {})
  answer('POST /Wjcy/savewjsh')
  documents(client.world)[0].records.push({ czlx: '方案签名', userName: '周强' })
  await save()
  expect(documents(client.world)[0].reviewer).toBe('u-liuyang')
  expect(shownScreen()!.name).toBe('dshwjlistDangerRecord')
})

test('a result that was chosen before a restart does not stand in the next review of the document', async () => {
  const records = [{ czlx: '审核' }]
  answer('GET /Wjcy/findssjlList', () => yes([...records]))
  const params = { wjItem: { id: 'document-1', status: '2' } }
  const page = form({
    as: 'sunhao',
    state: 'wjsh',
    params,
    open: () => wjshCtrl(params),
    fill: ctrl => (ctrl.form.result = '2'),
    entered: ctrl => ctrl.form.result,
  })
  await page.fill((await open(page)).ctrl)
  await settled()
  endClient()
  records.push({ czlx: '方案签名' })
  expect(page.entered((await open(page)).ctrl)).toBe('2')
  endClient()
  records.push({ czlx: '审核' })
  expect(page.entered((await open(page)).ctrl)).toBe('')
})
