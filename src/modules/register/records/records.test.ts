import { expect, test } from 'vitest'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import { recordsBegun } from '@/domain/local/waiting'
import { draftsNamed } from '@/kit/saving/keptDraft'
import { recordOf, records, statuses } from '../../../../demo/register/store'
import { addDanger } from '../../../../demo/risk/risk'
import { close } from '../../../../demo/risk/riskWorkflow'
import {
  answer,
  asked,
  askedAll,
  client,
  halfAMinutePasses,
  loseAnswers,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapThrough,
  toasts,
} from '../../../../test/client'
import { endClient, open } from '../../../../test/forms'
import { tapButton } from '../../../../test/lists'
import { defectsListNewCtrl } from './defectsNewList'
import { defectMyListCtrl, historyListCtrl, shListCtrl } from './lists'
import { reviewCtrl } from './review'
import { screens } from '../screens'

async function opened<T>(ctrl: () => T) {
  const screen = openScreen(ctrl)
  await settled()
  return screen
}

test('a hazard that was reported from a patrol stands in the register under the name of its reporter', () => {
  const danger = {
    id: 'h-9',
    recordUserId: 'u-liwei',
    recordTower: 'l-qd-004',
    recordRemarks: '堆土',
    dangerRecordType: '1',
    // 一般 there, 三级 here
    dangerScale: '1',
  }
  const reported = addDanger(danger, client.world)!
  const { recordStartTimeStr: createDate } = reported
  expect(recordOf(client.world, 'hazard', 'h-9')).toMatchObject({ foundUser: 'u-liwei', createDate, hazardLevel: '3' })
  // once it is refused there, nobody reviews it here
  close(client.world, reported)
  expect(recordOf(client.world, 'hazard', 'h-9')).toBeUndefined()
})

test('a row of my defects opens by its status, and decides the tab that the list comes back on', async () => {
  signIn('zhouqiang')
  const { ctrl, show } = await opened(() => defectMyListCtrl(screens.defectMyList.params))
  const [row] = ctrl.rows
  expect(asked('GET /bemrDefectRecord/getDefectList')).toEqual({
    pageNo: '1',
    pageSize: '12',
    foundUser: 'u-zhouqiang',
    findStatus: '1',
  })
  expect(ctrl.counts[1]).toEqual(ctrl.rows.length)
  expect(ctrl.look(row).lines).toEqual(expect.arrayContaining([row.defectContent!.slice('220kV泉东线006'.length)]))
  await ctrl.open(row)
  expect(shownScreen()).toMatchObject({ name: 'defectXg', params: { item: { task: row.task } } })
  await ctrl.open({ ...row, defectStatus: '1' })
  expect(shownScreen()?.name).toBe('defectMyDetail')
  await settled(show())
  expect(ctrl.tab).toBe('2')
  expect(ctrl.rows).toHaveLength(12)
  expect(ctrl.list.more).toBe(true)

  // what another screen asks for counts at the first opening only
  context.myDefectType = '2'
  expect((await opened(() => defectMyListCtrl(screens.defectMyList.params))).ctrl.tab).toBe('1')
})

test("the cloud's defect is deleted on the main server, and the pending ones are counted again", async () => {
  signIn('gaolin')
  const { ctrl } = await opened(() => defectMyListCtrl(screens.provinceDefectMyList.params))
  const before = ctrl.rows.length
  await tapButton(ctrl.actions(ctrl.rows[0]), '删除', '确定')
  expect(askedAll('POST /bemrDefectRecord/delDefect')[0].server).toBe('main')
  expect(toasts()).toEqual(['删除成功'])
  expect(ctrl.rows).toHaveLength(before - 1)
  expect(ctrl.counts[1]).toEqual(before - 1)
})

test('a defect whose deletion got no answer leaves the list at the next tap', async () => {
  signIn('gaolin')
  const url = 'POST /bemrDefectRecord/delDefect'
  const { ctrl } = await opened(() => defectMyListCtrl(screens.defectMyList.params))
  const [row] = ctrl.rows
  loseAnswers(url)
  await tapButton(ctrl.actions(row), '删除', '确定')
  await tapButton(ctrl.actions(row), '删除')
  expect(question()!.text).toBe('该记录刚有变化，请核对后再操作。')
  expect(ctrl.rows.map(({ id }) => id)).not.toContain(row.id)
})

test.each([
  [{ status: '0', msg: '记录已提交审核' }, '记录已提交审核'],
  [{ status: '0' }, '删除失败，请重试！'],
])('a refused deletion is told: %j', async (refusal, told) => {
  signIn('gaolin')
  answer('POST /bemrDefectRecord/delDefect', () => refusal)
  const { ctrl } = await opened(() => defectMyListCtrl(screens.defectMyList.params))
  await tapButton(ctrl.actions(ctrl.rows[0]), '删除', '确定')
  expect(toasts()).toEqual([told])
})

test.each([
  ['defectShList', 'defectSh', '', '/bemrDefectRecord/shenheDefect', 'defectMyDetail'],
  ['defectShList', 'defectSh', '1', '/defect/app/shenheDefect', 'defectMyDetail'],
  ['hazardShList', 'hazardSh', '1', '/bemrDangerRecord/shenheHazard', 'hazardMyDetail'],
  ['provinceDefectShList', 'provinceDefectSh', '1', '/defect/app/shenheDefect', 'provinceDefectMyDetail'],
  [
    'provinceHazardShList',
    'provinceHazardSh',
    '',
    '/defect/app/bemrDangerRecord/shenheHazard',
    'provinceHazardMyDetail',
  ],
] as const)('%s and %s (provincial "%s") decide by %s', async (listName, reviewName, provincial, url, detail) => {
  signIn('wangfang')
  context.provincial = provincial
  const list = await opened(() => shListCtrl(screens[listName].params))
  const [[item], waiting] = [list.ctrl.rows, Number(list.ctrl.counts[1])]
  await list.ctrl.open(item)
  expect(shownScreen()?.name).toBe(reviewName)

  const { ctrl } = await opened(() => reviewCtrl({ ...screens[reviewName].params, item }))
  for (const [actFlag, lacking] of [
    ['', '请选择审核结果！'],
    ['0', '请选择审核意见！'],
  ]) {
    ctrl.form.actFlag = actFlag
    await ctrl.tjshSave()
    expect(feedback.overlays.pop()?.text).toBe(lacking)
  }
  ctrl.form.actFlag = '1'
  await ctrl.tjshSave()
  expect(asked(`POST ${url}`)).toMatchObject({ procInsId: `proc-${item.id}`, reviewComment: '' })
  expect({ toasts: toasts(), screen: shownScreen()?.name }).toEqual({ toasts: ['审核成功!'], screen: listName })

  list.show()
  await settled()
  expect({ tab: list.ctrl.tab, waiting: list.ctrl.counts[1] }).toEqual({ tab: '1', waiting: waiting - 1 })
  await list.ctrl.show('2')
  await list.ctrl.open(list.ctrl.rows[0])
  expect(shownScreen()).toMatchObject({ name: detail, params: { item: { id: item.id } } })
  // all lists of reviews share their memory, for one opening
  const other = async () => (await opened(() => shListCtrl(screens.hazardShList.params))).ctrl.tab
  expect(await other()).toBe('2')
  expect(await other()).toBe('1')
})

/** The server does not say whether a record still waits for its review. */
const isBusy = () => answer('GET /bemrDangerRecord/getHazardList', () => ({ flag: '系统繁忙' }))

test('a refused decision is told and keeps the form; without its record none is sent', async () => {
  signIn('wangfang')
  isBusy()
  const review = async (id: string) => {
    const { ctrl } = await opened(() => reviewCtrl({ ...screens.hazardSh.params, item: { id } }))
    ctrl.form.actFlag = '1'
    await ctrl.tjshSave()
  }
  await review('gone')
  expect(asked('POST /bemrDangerRecord/shenheHazard')).toBeUndefined()
  await review('hazard-l-tq-002')
  expect(toasts()).toEqual(['审核失败：该记录不在待审核状态'])
  expect(shownScreen()).toBeUndefined()
  expect(recordOf(client.world, 'hazard', 'hazard-l-tq-002')?.reviewUser).toBe('u-sunhao')
})

test('a decision without an answer is sent again only when the user says so, where no list tells', async () => {
  signIn('wangfang')
  const send = 'POST /bemrDangerRecord/shenheHazard'
  goto('hazardShList')
  goto('hazardSh', { item: { id: 'hazard-l-tq-002' } })
  const { ctrl } = await opened(() => reviewCtrl({ ...screens.hazardSh.params, item: { id: 'hazard-l-tq-002' } }))
  ctrl.form.actFlag = '1'
  isBusy()
  answer(send, silence)
  await ctrl.tjshSave().catch(() => {})
  halfAMinutePasses()
  // neither a refusal nor an answer without a list says that it waits no more
  for (const says of [{ flag: '系统繁忙' }, { status: '1' }]) {
    answer('GET /bemrDangerRecord/getHazardList', () => says)
    await settled(ctrl.tjshSave())
    expect(sheet()).toEqual(['没有成功，再次提交', '已经成功', '先做别的'])
  }
  expect(askedAll(send)).toHaveLength(1)
  await tapThrough(() => ctrl.tjshSave().catch(() => {}), '没有成功')
  expect(askedAll(send)).toHaveLength(2)
})

test.each([
  ['decided', '该记录已进入下一步，您的提交未被采用。', []],
  ['corrected', '该记录刚被修改，请核对后重新提交', ['1']],
])('a hazard that was %s since the review was opened', async (what, told, sent) => {
  signIn('wangfang')
  const hazard = records(client.world, 'hazard').find(({ status }) => status === statuses.inReview)!
  const { ctrl } = await opened(() => reviewCtrl({ ...screens.hazardSh.params, item: { id: hazard.id } }))
  ctrl.form.actFlag = '1'
  if (what === 'decided') hazard.status = statuses.accepted
  else hazard.hazardLevel = '1'
  const decide = 'POST /bemrDangerRecord/shenheHazard'
  await settled(ctrl.tjshSave())
  expect({ told: question()?.text, sent: askedAll(decide) }).toEqual({ told, sent: [] })
  if (what === 'decided') return
  // he has looked at it as it is now
  await ctrl.tjshSave()
  expect(askedAll(decide).map(({ params }) => params.hazardLevel)).toEqual(sent)
})

test("the province's history of defects is asked for in a provincial deployment only", async () => {
  signIn('gaolin')
  const history = async () =>
    (await opened(() => historyListCtrl({ ...screens.provinceDefectHistoryList.params, towerId: 'l-qd-002' }))).ctrl
  expect({ rows: (await history()).rows, requests: client.requests }).toEqual({ rows: [], requests: [] })
  context.provincial = '1'
  const ctrl = await history()
  await ctrl.open(ctrl.rows.at(-1)!)
  expect(shownScreen()).toMatchObject({ name: 'defectMyDetail', params: { item: { id: 'defect-l-qd-002' } } })
})

test.each([
  [{ status: '1', t: { defect: [{ id: 'd' }] } }, ['defect'], false],
  [{ status: '1', t: { defect: [], hazard: [] } }, ['defect', 'hazard'], false],
  [{ status: '0', t: { defect: [{ id: 'd' }] } }, [], true],
])("a tower's records, answered %j", async (given, sections, refused) => {
  signIn('zhouqiang')
  answer('GET /bemrDefectRecord/getDefectListByTowerId', () => given)
  const { ctrl } = await opened(() => defectsListNewCtrl({ item: { id: 'l-qd-002' } }))
  expect(ctrl.sections().map(one => one.what)).toEqual(sections)
  expect(ctrl.loading.refused).toEqual(refused)
})

test('a reviewer who was overtaken sees the record among the reviewed', async () => {
  signIn('wangfang')
  const hazard = records(client.world, 'hazard').find(({ status }) => status === statuses.inReview)!
  const { ctrl } = await opened(() => reviewCtrl({ ...screens.hazardSh.params, item: { id: hazard.id } }))
  ctrl.form.actFlag = '1'
  hazard.status = statuses.accepted
  await settled(ctrl.tjshSave())
  await tapQuestion('确定')
  expect((await opened(() => shListCtrl(screens.hazardShList.params))).ctrl.tab).toBe('2')
})

const params = { item: { id: 'defect-l-qd-002' } }
const openVerdict = () =>
  open({
    as: 'sunhao',
    state: 'defectSh',
    params,
    open: () => reviewCtrl({ ...screens.defectSh.params, ...params }),
    fill() {},
    entered() {},
  })
test('a verdict that was begun is no record that is on this phone alone: the logout does not count it', async () => {
  const { ctrl } = await openVerdict()
  ctrl.form.reviewComment = '请补拍'
  await settled()
  expect(draftsNamed('')).toHaveLength(1)
  expect(recordsBegun()).toBe(0)
})

test('a verdict whose answer got lost is not repeated for a record that has been corrected since', async () => {
  const { ctrl } = await openVerdict()
  Object.assign(ctrl.form, { actFlag: '0', reviewComment: '请补拍' })
  answer('POST /bemrDefectRecord/shenheDefect', silence)
  await settled(ctrl.tjshSave())
  endClient()
  // it had arrived, and the reporter has sent the defect on again
  recordOf(client.world, 'defect', params.item.id)!.reviewComment = '请补拍'
  await openVerdict()
  expect(question()?.text).toContain('已成功，之后该记录又回到本环节')
})
