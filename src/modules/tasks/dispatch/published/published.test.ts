/*
 * Follows published tasks from their list through the detail to the daily control, with emphasis
 * on answers that are refused, lost or out of date. The tests open the controllers directly, tap
 * buttons and answer questions, then compare rows, toasts, the screen stack and the requests sent.
 * Two means stand in for the server: `answer` replaces the reply to one request from then on,
 * while changes to `tasks(client.world)` alter the stored tasks as a colleague would. Whether such
 * a change comes before or after a controller is opened decides what that controller has already
 * seen.
 */
import { beforeEach, expect, test } from 'vitest'
import { getNowDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { goto, stack } from '@/core/screens'
import { tasks } from '../../../../../demo/tasks/work'
import { choices, closeChoices, tapChoice } from '../../../../../test/choices'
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
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../../test/client'
import { tapButton } from '../../../../../test/lists'
import type { PublishedTask } from '../requests'
import { faBuDetailCtrl } from './faBuDetail'
import { pictureOf, riguankongListCtrl } from './riguankongList'
import { wodefabuCtrl } from './wodefabu'

const day = 'GET /task/getMyPublish'
beforeEach(() => void signIn('wangfang'))

test('each filter replaces the one before, and another day begins without', async () => {
  // Kinds come both as strings and as numbers, and tasks of `workType` 4 are told apart by
  // `workContent`: 1 is special, 2 is supervision.
  const whTaskVisitaList = [
    { id: 'periodic', workType: '1', voltageLevel: '220', lineId: 'l-qd' },
    { id: 'special', workType: '4', workContent: '1', voltageLevel: '500', lineId: 'l-qd' },
    { id: 'supervision', workType: 4, workContent: 2, voltageLevel: '220', lineId: 'l-tq' },
  ]
  answer(day, () => ({ whTaskVisitaList }))
  const { screen, menus } = await opened(wodefabuCtrl)
  expect(asked(day)).toEqual({ statusFlag: '1', createDateString: getNowDate() })
  expect(toasts()).toEqual(['向左滑动可删除任务'])
  const shown = () => screen.rows.map(task => task.id).join()
  async function choose(menu: number, entry: string) {
    await settled(menus()[menu].open())
    await tapChoice(entry)
    return shown()
  }
  expect(await choose(1, '周期任务')).toBe('periodic')
  expect(await choose(1, '特殊任务')).toBe('special')
  expect(await choose(1, '监察任务')).toBe('supervision')
  // The supervision filter is gone here, or the periodic task could not be among the rows.
  expect(await choose(0, '220kV')).toBe('periodic,supervision')
  // The menu is still open at its second level. The special task has 500 kV, so its appearance
  // shows that the line replaces the level 220kV instead of narrowing it further.
  await tapChoice('220kV泉东线')
  expect(shown()).toBe('periodic,special')
  // The check narrows the type to the period that has `TurnRight`. With another kind the step is
  // skipped and the expectation below fails, because the line would still be chosen.
  if (screen.period?.kind === 'week') await screen.period.TurnRight()
  expect({ rows: screen.rows.length, chosen: menus()[0].chosen }).toEqual({ rows: 3, chosen: undefined })
})

test('a refusal does not pass for a day without tasks, which would be published once more', async () => {
  // A reply with a `flag` and no list is a refusal; its text is kept so that the screen can show
  // it.
  answer(day, () => ({ flag: '查询失败' }))
  expect((await opened(wodefabuCtrl)).screen.list).toMatchObject({ failed: true, refusal: '查询失败' })
})

test('a task that the server keeps leaves the list all the same, until the next load', async () => {
  answer('POST /task/deleteTask', () => 'N')
  const { screen } = await opened(wodefabuCtrl)
  // The row is looked up anew at each call, because deleting and loading change `screen.rows`.
  const today = () => screen.rows.find(task => task.id === 'task-today')
  await tapButton(screen.actions(today()!), '删除', '确定')
  expect(today()).toBeUndefined()
  expect(toasts().at(-1)).toBe('任务删除失败，请尝试重新删除！')
  // The stored task was not touched by the refused deletion, so a fresh load brings it back.
  await screen.pull()
  expect(today()).toBeDefined()
})

test('who deletes a task reads how much of it has been patrolled', async () => {
  const { screen } = await opened(wodefabuCtrl)
  // Only t1 counts as patrolled: an `opId` of "0" means the same as none at all.
  answer('GET /task/getTaskDetails', () => ({
    towers: [{ id: 't1', opId: 'op-1' }, { id: 't2', opId: '0' }, { id: 't3' }],
  }))
  await tapButton(screen.actions(screen.rows[0]), '删除')
  expect(question()?.emphasis).toBe('已完成巡视1处，删除后不再计入该任务')
})

test('a task whose deletion never arrived is listed again', async () => {
  answer('POST /task/deleteTask', silence)
  const { screen } = await opened(wodefabuCtrl)
  const ids = () => screen.rows.map(({ id }) => id)
  const before = ids()
  await tapButton(screen.actions(screen.rows[0]), '删除', '确定')
  // Unlike the refusal `N`, which takes the row away until the next load, a request without an
  // answer leaves the list as it was, in the same order.
  expect(ids()).toEqual(before)
})

test('a person whom a colleague has just added is not added twice', async () => {
  const { screen } = await opened(wodefabuCtrl)
  await tapButton(screen.actions(screen.rows[0]), '添加参与人')
  const task = tasks(client.world).at(-1)!
  // The choices are already on the screen when the server's task changes, so 王芳 is still offered.
  // The participants have to be read again after the tap, or her id would be stored twice.
  task.userIds.push('u-wangfang')
  await tapChoice('王芳')
  expect(question()?.text).toBe('所选人员已是该任务的参与人')
  expect(task.userIds).toEqual(['u-liwei', 'u-wangfang'])
})

test('a person is added also where the server fails to say who takes part by now', async () => {
  const { screen } = await opened(wodefabuCtrl)
  await tapButton(screen.actions(screen.rows[0]), '添加参与人')
  // Replaced only after the choices have come, so that the failure hits the second look at the
  // participants and not the first. That look is a precaution, and its failure must not prevent
  // the adding.
  answer('GET /task/getEmpByVisitaId', failure)
  await tapChoice('王芳')
  expect(tasks(client.world).at(-1)!.userIds).toEqual(['u-liwei', 'u-wangfang'])
})

test('only those who are not on a task can be added, and a refusal is no success', async () => {
  const { screen } = await opened(wodefabuCtrl)
  const add = () => tapButton(screen.actions(screen.rows[0]), '添加参与人')
  await add()
  expect(choices()).toEqual(['王芳'])
  expect(feedback.popups[0].props.title).toBe('添加参与人（已有：李伟）')
  await tapChoice('王芳')
  expect(question()?.text).toBe('修改成功!')
  expect(tasks(client.world).at(-1)!.userIds).toEqual(['u-liwei', 'u-wangfang'])
  await tapQuestion('确定')
  await add()
  // Both people are on the task by now, so nobody is left to offer; the empty choice still has to
  // be closed before the next step.
  expect(choices()).toEqual([])
  await closeChoices()

  // Emptying the participants makes 李伟 available again. The reply then holds a `flag` but no
  // success, and its text is appended to the message on a new line.
  tasks(client.world).at(-1)!.userIds = []
  answer('POST /task/changeCanyurenForVisita', () => ({ flag: '添加失败' }))
  await add()
  await tapChoice('李伟')
  expect(question()?.text).toBe('修改失败，请重试！\n添加失败')
})

test.each(['wodefabu', 'renwuxiadaIndex'] as const)(
  'a terminated task leads back to its list in %s; a refusal stays',
  async list => {
    const item = { id: 'task-today' }
    goto(list)
    goto('faBuDetail', { item })
    const detail = await opened(() => faBuDetailCtrl(item))
    // The refusal has to come first: it leaves both screens on the stack, whereas success removes
    // the detail and ends the sequence with the list alone.
    for (const [res, text, depth] of [
      ['N', '任务终止失败！', 2],
      ['Y', '任务终止成功！', 1],
    ] as const) {
      answer('GET /task/zhongzhi', () => ({ res }))
      // Not awaited, since `zhongzhi` waits for the confirmation that is tapped on the next line;
      // awaiting it here would block the test.
      void detail.zhongzhi()
      await tapQuestion('确定')
      expect({ toast: toasts().at(-1), screens: stack.length }).toEqual({ toast: text, screens: depth })
    }
    expect(asked('GET /task/zhongzhi')).toEqual({ id: 'task-today', status: '4' })
    expect(shownScreen()?.name).toEqual(list)
  },
)

test('a termination that gets no answer leads back to the list, which tells whether the task goes on', async () => {
  goto('wodefabu')
  goto('faBuDetail', { item: { id: 'task-today' } })
  const detail = await opened(() => faBuDetailCtrl({ id: 'task-today' }))
  answer('GET /task/zhongzhi', silence)
  // The expectation is attached before the tap, so the rejection finds a handler as soon as it
  // occurs. The controller looks the task up in the list, finds it not stopped, goes back and
  // throws the failure on.
  const stopping = expect(detail.zhongzhi()).rejects.toThrow()
  await tapQuestion('确定')
  await stopping
  expect(stack.map(({ name }) => name)).toEqual(['wodefabu'])
})

test('a task that is terminated, though the answer got lost, is said to be', async () => {
  const { screen } = await opened(wodefabuCtrl)
  screen.open!(screen.rows.find(task => task.id === 'task-today')!)
  const detail = await opened(() => faBuDetailCtrl(shownScreen()!.params.item))
  // Here the termination takes effect and just its answer is missing. The controller finds the
  // task stopped in the list and treats that like the answer `Y`, so the user reads of a success
  // and not of an error.
  loseAnswers('GET /task/zhongzhi')
  void detail.zhongzhi()
  await tapQuestion('确定')
  expect(toasts()).toEqual(['向左滑动可删除任务', '任务终止成功！'])
})

test('a task is revised only with what its detail adds; channels are no towers', async () => {
  answer('GET /task/getTaskDetails', silence)
  const detail = await opened(() => faBuDetailCtrl({ id: 't', workType: 4, lineName: '泉东线' }))
  // `xiuding` loads before it opens the form, so a failed load rejects and no form appears with
  // incomplete data.
  await expect(detail.xiuding()).rejects.toThrow()
  expect(shownScreen()).toBeUndefined()
  answer('GET /task/getTaskDetails', () => ({ type: '2', towers: [{ id: 'c' }], selectedCanrurenIds: 'u,' }))
  await detail.xiuding()
  expect(shownScreen()!.name).toBe('xiugairenwuForTeShu')
  // Type 2 turns the towers of the answer into `tongdaos`, and the line name, which the answer
  // lacks, stays as it was. `toEqual` passes over members that are undefined, such as `towers`
  // here.
  expect(shownScreen()!.params.item).toEqual({
    id: 't',
    workType: 4,
    lineName: '泉东线',
    tongdaos: [{ id: 'c' }],
    selectedCanrurenIds: 'u,',
  })
})

test('a task of channels that was changed to towers since shows its towers alone', async () => {
  answer('GET /task/getTaskDetails', () => ({ type: '2', towers: [{ id: 'c' }] }))
  const { task, state } = await opened(() => faBuDetailCtrl({ id: 't' }))
  expect(task.tongdaos).toEqual([{ id: 'c' }])
  answer('GET /task/getTaskDetails', () => ({ type: '1', towers: [{ id: 't1' }] }))
  await state.again()
  // Each load sets one of the two members and clears the other; otherwise the channel c would
  // remain beside the tower t1.
  expect([task.tongdaos, task.towers]).toEqual([undefined, [{ id: 't1' }]])
})

test('a revision begins with the task as it is now, and not at all where the server does not say', async () => {
  // Kept in a variable because `reactive` writes through to the object it wraps, so the test can
  // read the task from `item` at the end.
  const item: PublishedTask = { id: 'task-today' }
  const detail = await opened(() => faBuDetailCtrl(item))
  const [now] = tasks(client.world).filter(task => task.id === item.id)
  now.towerIds = ['l-qd-007']
  await detail.xiuding()
  expect(shownScreen()!.params.item.towers).toMatchObject([{ id: 'l-qd-007' }])
  // A reply without type, line and name makes the load return false before anything is assigned.
  // The one tower stays, and the stack keeps the single form opened by the first revision.
  answer('GET /task/getTaskDetails', () => ({ flag: '查询失败' }))
  await detail.xiuding()
  expect({ screens: stack.length, towers: item.towers?.length }).toEqual({ screens: 1, towers: 1 })
})

test('after a revision whose answer got lost, the next one begins with its day and text', async () => {
  const { screen } = await opened(wodefabuCtrl)
  screen.open!(screen.rows.find(task => task.id === 'task-today')!)
  const detail = await opened(() => faBuDetailCtrl(shownScreen()!.params.item))
  const [stored] = tasks(client.world).filter(task => task.id === 'task-today')
  // Changed after the detail was opened, so the form can know these values only from the load
  // within `xiuding`. The undefined `remarks` matters too: a text that was removed must not
  // survive from the earlier row.
  Object.assign(stored, { name: 'T(-003)', from: '2027-01-06', remarks: undefined })
  await detail.xiuding()
  const { weekname, startDate, remarks } = shownScreen()!.params.item
  expect({ weekname, startDate, remarks }).toEqual({ weekname: 'T(-003)', startDate: '2027-01-06' })
})

test('a task whose last tower was taken off can still be revised', async () => {
  // `towers` is null, yet type and name show that the task exists. The null becomes an empty list
  // and replaces the tower `gone` that the row brought along.
  const detail = { type: '1', taskName: 'T', towers: null, canrurenNames: '李伟', selectedCanrurenIds: 'u-liwei,' }
  answer('GET /task/getTaskDetails', () => detail)
  const { task, xiuding } = await opened(() => faBuDetailCtrl({ id: 't', towers: [{ id: 'gone' }] }))
  await xiuding()
  expect(task.towers).toEqual([])
  expect(task.canrurenNames).toBe('李伟')
  expect(shownScreen()?.name).toBe('xiugairenwu')
})

test('daily control: "0" is no picture and no record, only state 1 opens, and a delete loads again', async () => {
  const url = 'GET /task/getRiGuanKongList'
  const riGuanKongList = [
    { id: 'a', towerId: 'ta', status: 0, photo: '/x.jpg' },
    { id: 'b', towerId: 'tb', status: 1, photo: '0', opid: '0' },
  ]
  answer(url, () => ({ riGuanKongList }))
  const list = await opened(() => riguankongListCtrl({ id: 'w' }))
  expect(list.rows.map(pictureOf)).toEqual(['http://demo.test/static/x.jpg', ''])
  // The entry with status 0 opens nothing; the one with status 1 leads to the patrol, where its
  // `opid` of "0" is not passed on as a record.
  await list.open(list.rows[0])
  expect(shownScreen()).toBeUndefined()
  await list.open(list.rows[1])
  expect(shownScreen()!.params.stateParamsXunjiandetailCtrl).toMatchObject({
    opobjid: 'tb',
    opid: '',
    major: '1',
    workIdForDay: 'b',
  })
  // This deletion gets the client's own reply and counts as failed, as the first of the two toasts
  // below shows; the second attempt is answered with `Y`.
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(asked('GET /task/deleteTaskForDay')).toEqual({ id: 'a' })
  // before the request and after it
  expect(askedAll(url)).toHaveLength(3)
  answer('GET /task/deleteTaskForDay', () => ({ res: 'Y' }))
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(toasts()).toEqual(['删除失败，请重试！', '删除成功!'])
})

test('who deletes an entry of the daily control reads which tower that is, and whether it has been patrolled', async () => {
  const riGuanKongList = [
    { id: 'a', towerName: '泉东线003', status: 0 },
    { id: 'b', towerName: '泉东线004', status: 1 },
  ]
  answer('GET /task/getRiGuanKongList', () => ({ riGuanKongList }))
  const list = await opened(() => riguankongListCtrl({ id: 'w' }))
  const told = []
  for (const row of list.rows) {
    await tapButton(list.actions(row), '删除')
    told.push(question()?.emphasis)
    // Each question is cancelled before the next row is tried, so nothing is deleted and one
    // question at a time is open.
    await tapQuestion('取消')
  }
  expect(told).toEqual(['泉东线003', '泉东线004 已巡视，删除后不再计入该任务'])
})

test('an entry of the daily control is deleted all the same where the list cannot be read again', async () => {
  answer('GET /task/getRiGuanKongList', () => ({ riGuanKongList: [{ id: 'a', towerId: 'ta', status: 0 }] }))
  const list = await opened(() => riguankongListCtrl({ id: 'w' }))
  // The list fails from here on, both in the check before the deletion and in the load after it.
  // Neither may keep the request from being sent.
  answer('GET /task/getRiGuanKongList', failure)
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(asked('GET /task/deleteTaskForDay')).toEqual({ id: 'a' })
})

test.each([
  ['no answer', silence],
  ['an error', failure],
])('an entry whose deletion got %s is not shown as if it were still there', async (_, fails) => {
  // The reply above reads this variable at each request, so emptying it below acts like a deletion
  // that the server carried out before its answer went wrong. The row can then disappear only
  // through a new load after the failure.
  let riGuanKongList = [{ id: 'a', towerId: 'ta', status: 0 }]
  answer('GET /task/getRiGuanKongList', () => ({ riGuanKongList }))
  const list = await opened(() => riguankongListCtrl({ id: 'w' }))
  answer('GET /task/deleteTaskForDay', () => {
    riGuanKongList = []
    return fails()
  })
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(list.rows).toEqual([])
})

test('a tower that was patrolled since the daily control was loaded stays on its task', async () => {
  const entry = { id: 'a', towerId: 'ta', status: 0 }
  answer('GET /task/getRiGuanKongList', () => ({ riGuanKongList: [entry] }))
  const list = await opened(() => riguankongListCtrl({ id: 'w' }))
  // The screen still holds status 0, while the check before the deletion reads 1. The request is
  // therefore not sent, and the row takes over the newer state, so the user sees why the tower
  // stays.
  answer('GET /task/getRiGuanKongList', () => ({ riGuanKongList: [{ ...entry, status: 1 }] }))
  await tapButton(list.actions(list.rows[0]), '删除', '确定')
  expect(asked('GET /task/deleteTaskForDay')).toBeUndefined()
  expect(list.look(list.rows[0]).right).toBe('已巡视')
})
