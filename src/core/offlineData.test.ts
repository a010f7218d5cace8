import { expect, test, vi } from 'vitest'
import { answer, asked, askedAll, client, shownScreen, signIn, silence, toasts } from '../../test/client'
import { context } from './context'
import { defineTable, qavdb } from './database'
import { getNowDate } from './dates'
import { locals, saveSetting } from './locals'
import { checkOfflineDbTable, getTtshTower, offlineDataFlag, offlineTowerData, updateTask } from './offlineData'
import { centerOffLine, isOffLine, quitOffLine } from './offlineMode'
import { replaceTable, screen } from './screens'

const ids = async (table: string) => (await qavdb.all(`SELECT id FROM ${table} ORDER BY id`)).map(row => row.id)
const tasks = 'GET /offline/findTaskDataList'
const towers = 'GET /offline/getTowerByOffice'

/** A day plan, which every refresh leaves alone, and a task of today. */
async function stored() {
  signIn()
  context.canUpdateTaskFlag = true
  await qavdb.run(`INSERT INTO WH_TASK_DAY (id, plan_type, user_id, optime) VALUES
    ('plan', '1', 'u-liwei', '${getNowDate()}'), ('old', NULL, 'u-liwei', '${getNowDate()} 08:00'),
    ('past', '', 'u-liwei', '2020-01-01')`)
}

test('the task towers of today are replaced, the day plans stay', async () => {
  await stored()
  const item = { id: 'new', workId: 'w', towerId: 't-1', towerNo: '001', longitudeGps: '117.1', orders: 3 }
  answer(tasks, () => ({ status: 1, t: { list: [item] } }))
  await updateTask()
  expect(asked(tasks)).toEqual({ userId: 'u-liwei', counts: '2' })
  expect(await ids('WH_TASK_DAY')).toEqual(['new', 'plan'])
  expect(await qavdb.one(`SELECT * FROM WH_TASK_DAY WHERE id = 'new'`)).toMatchObject({
    work_id: 'w',
    tower_id: 't-1',
    TOWER_NO: '001',
    LONGITUDE_GPS: '117.1',
    ORDER_NUM: 3,
    plan_type: null,
  })
})

test.each([
  ['an empty list', () => ({ status: '1', t: { list: [] } }), ['plan']],
  ['a refusal', () => ({ status: '0', t: { list: [] } }), ['old', 'past', 'plan']],
  ['no list', () => ({ status: '1' }), ['old', 'past', 'plan']],
  ['silence', silence, ['old', 'past', 'plan']],
])('after %s there are the tasks %3$j', async (_case, reply, left) => {
  await stored()
  answer(tasks, reply)
  await updateTask()
  expect(await ids('WH_TASK_DAY')).toEqual(left)
})

test('the tasks are refreshed once in 100 seconds', async () => {
  vi.useFakeTimers()
  await stored()
  context.serverFlag = true
  await updateTask()
  await updateTask()
  vi.advanceTimersByTime(99_999)
  await updateTask()
  expect(askedAll(tasks)).toHaveLength(1)
  vi.advanceTimersByTime(1)
  await updateTask()
  expect([askedAll(tasks).length, context.serverFlag]).toEqual([2, false])
})

test("the group's towers are replaced together", async () => {
  signIn()
  await qavdb.run(`INSERT INTO bas_c_tower (id, unitid) VALUES ('gone', 'o-1'), ('theirs', 'o-2')`)
  answer(towers, () => [{ id: 't-1', towerName: '1号', jdgps: '117.1', wdgps: '36.6', orders: 1 }, { id: 't-2' }])
  context.towerAll_uav = ['kept']
  await offlineTowerData()
  expect(asked(towers)).toEqual({ unitid: 'o-1' })
  expect(await ids('bas_c_tower')).toEqual(['t-1', 't-2', 'theirs'])
  expect(await qavdb.one(`SELECT * FROM bas_c_tower WHERE id = 't-1'`)).toMatchObject({
    tower_name: '1号',
    longitude_gps: '117.1',
    unitid: 'o-1',
  })
  expect([context.towerAll_uav, context.towerOfflineFlag]).toEqual([[], true])
})

test.each([
  ['no towers', () => [], []],
  ['another shape', () => ({ status: '0' }), []],
  ['silence', silence, ['网络超时，请稍后再试!']],
  [
    'a tower that cannot be stored',
    () => [{ id: 't-1' }, { id: { rubbish: true } }],
    [expect.stringMatching(/^SELECT error: /)],
  ],
])('with %s the towers of before stay', async (_case, reply, said) => {
  signIn()
  await qavdb.run(`INSERT INTO bas_c_tower (id, unitid) VALUES ('before', 'o-1')`)
  answer(towers, reply)
  await offlineTowerData()
  expect(await ids('bas_c_tower')).toEqual(['before'])
  expect([toasts(), context.towerOfflineFlag]).toEqual([said, true])
})

test.each([
  ['a risk record', `OLVU_DANGER_RECORD (id, danger_sources) VALUES ('1', '0')`, true],
  ['an acceptance defect', `OLVU_DANGER_RECORD (id, danger_sources) VALUES ('1', '1')`, false],
  ['a finished patrol', `olvu_job_op (id, opuserid, sspflag, outtime) VALUES ('1', 'u-liwei', '0', '9:00')`, true],
  ['a patrol still going on', `olvu_job_op (id, opuserid, sspflag) VALUES ('1', 'u-liwei', '0')`, false],
  [
    'a patrol already sent',
    `olvu_job_op (id, opuserid, sspflag, outtime, remark) VALUES ('1', 'u-liwei', '0', '9', 'x')`,
    false,
  ],
  ['a spot patrol', `olvu_job_op (id, opuserid, sspflag, outtime) VALUES ('1', 'u-liwei', '1', '9:00')`, false],
  ["somebody else's record", `olvu_pat_record (id, pat_user) VALUES ('1', 'u-wangfang')`, false],
  ['an inspection record', `olvu_pat_record (id, pat_user) VALUES ('1', 'u-liwei')`, true],
])('%s waits for its upload: %3$s', async (_case, row, waits) => {
  signIn()
  expect(await offlineDataFlag()).toBe(false)
  await qavdb.run(`INSERT INTO ${row}`)
  expect(await offlineDataFlag()).toBe(waits)
})

test('offline mode belongs to the user, lasts, and ends on the plain home', async () => {
  const page = () => Promise.reject(new Error('not drawn'))
  replaceTable({ index: screen(page, {}, { root: true }), offlineIndex: screen(page) })
  signIn('liwei')
  expect(isOffLine()).toBe(false)
  centerOffLine()
  expect([isOffLine(), shownScreen()?.name]).toEqual([true, 'offlineIndex'])
  signIn('wangfang')
  expect(isOffLine()).toBe(false)
  signIn('liwei')
  saveSetting('app_index_page', 'indexForDishi')
  client.network = 'none'
  await quitOffLine()
  expect([isOffLine(), shownScreen()?.name]).toEqual([false, 'index'])
})

test('the towers of one structure come as a bare list', async () => {
  signIn()
  answer('POST /bas/getTtshTower', ({ id }) => [{ id }])
  expect(await getTtshTower('t-1')).toEqual([{ id: 't-1' }])
})

test('a task that the table refuses does not keep the old ones', async () => {
  await stored()
  await qavdb.run('CREATE UNIQUE INDEX one_task ON WH_TASK_DAY (id)')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  answer(tasks, () => ({ status: 1, t: { list: [{ id: 'a' }, { id: 'a' }, null, { id: 'b' }] } }))
  await updateTask()
  expect(await ids('WH_TASK_DAY')).toEqual(['a', 'b', 'plan'])
})

test('the tables count as checked only when all of them are there', async () => {
  await checkOfflineDbTable()
  expect(locals.getObject('local_checkedTable_flag')).toEqual({ checked: 1 })
  defineTable('cannot_be_made', { id: 'varchar(' })
  await checkOfflineDbTable()
  expect(locals.getObject('local_checkedTable_flag')).toEqual({})
})
