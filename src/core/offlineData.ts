import { context, keptAtLogout } from './context'
import { defineTable, ensureTables, insertInto, qavdb, type Value } from './database'
import { getNowDate } from './dates'
import { showToastTop } from './feedback'
import { http, httpBare, ok, RequestFailed } from './http'
import { locals } from './locals'

declare module './locals' {
  interface Stored {
    local_checkedTable_flag: { checked: number }
  }
}

declare module './context' {
  interface Context {
    /** True when the download of the group's towers has finished. */
    towerOfflineFlag?: boolean
    /** True while today's task towers may be refreshed. */
    canUpdateTaskFlag?: boolean
    /** The company's local towers, as the offline drone list keeps them; empty, it reads them anew. */
    towerAll_uav?: unknown[]
  }
}
keptAtLogout('canUpdateTaskFlag')

type Item = Record<string, Value>
/** Columns of a local table, each with the member of the server's record it is filled from. */
const taskColumns = {
  id: 'id',
  work_id: 'workId',
  user_id: 'userId',
  tower_id: 'towerId',
  status: 'status',
  optime: 'optime',
  remark: 'remark',
  type: 'type',
  reason: 'reason',
  xjopid: 'xjopid',
  ismyflag: 'ismyflag',
  TOWER_NAME: 'towerName',
  TOWER_NO: 'towerNo',
  LINE_ID: 'lineId',
  LINE_NAME: 'lineName',
  VOLTAGE_GRADE: 'voltageGrade',
  LONGITUDE_GB: 'longitudeGb',
  LATITUDE_GB: 'latitudeGb',
  LONGITUDE_BAIDU: 'longitudeBaidu',
  LATITUDE_BAIDU: 'latitudeBaidu',
  LONGITUDE_GPS: 'longitudeGps',
  LATITUDE_GPS: 'latitudeGps',
  ORDER_NUM: 'orders',
  workContent: 'workContent',
  workType: 'workType',
}
const towerColumns = {
  line_name: 'lineName',
  towerProp: 'towerProp',
  ttshFlag: 'ttshFlag',
  ttshIds: 'ttshIds',
  company_id: 'companyId',
  id: 'id',
  tower_name: 'towerName',
  line_id: 'lineId',
  VOLTAGE_GRADE: 'voltageGrade',
  tower_no: 'towerNo',
  longitude_gps: 'jdgps',
  latitude_gps: 'wdgps',
  longitude_gb: 'longitudeGb',
  latitude_gb: 'latitudeGb',
  longitude_baidu: 'longitudeBaidu',
  latitude_baidu: 'latitudeBaidu',
  order_num: 'orders',
}
const text = (columns: object) => Object.fromEntries(Object.keys(columns).map(column => [column, 'varchar(500)']))
const numbers = (...columns: string[]) => Object.fromEntries(columns.map(column => [column, 'integer']))

defineTable('WH_TASK_DAY', { ...text(taskColumns), plan_type: 'varchar(2)', ...numbers('ORDER_NUM') })
defineTable('bas_c_tower', { ...text(towerColumns), unitid: 'varchar(64)', ...numbers('order_num') })
// written by the offline screens; here they are only counted
defineTable('OLVU_DANGER_RECORD', { id: 'varchar(64)', danger_sources: 'varchar(2)' })
defineTable('olvu_job_op', {
  id: 'varchar(64)',
  opuserid: 'varchar(64)',
  remark: 'varchar(500)',
  sspflag: 'varchar(2)',
  outtime: 'varchar(32)',
})
defineTable('olvu_pat_record', { id: 'varchar(64)', pat_user: 'varchar(64)' })

const refreshPause = 100_000
/** Refreshes the user's task towers of today; at most once in 100 seconds. What fails is tried again the next time. */
export async function updateTask() {
  context.serverFlag = false
  if (!context.canUpdateTaskFlag) return
  context.canUpdateTaskFlag = false
  setTimeout(() => (context.canUpdateTaskFlag = true), refreshPause)
  try {
    await refreshTasks()
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) console.warn('tasks not refreshed', failure)
  }
}
async function refreshTasks() {
  const mine = [`${getNowDate()}%`, context.user.id]
  const counts = await qavdb.count('SELECT count(1) FROM WH_TASK_DAY WHERE optime LIKE ? AND user_id = ?', mine)
  const params = { userId: context.user.id, counts }
  const answer = await http<{ list?: Item[] }>({
    method: 'get',
    url: '/offline/findTaskDataList',
    params,
    timeout: 30_000,
  })
  if (!ok(answer, '1') || !Array.isArray(answer.t?.list)) return
  // day plans carry a plan_type and stay
  const dropOld = `DELETE FROM WH_TASK_DAY WHERE plan_type IS NULL OR plan_type = ''`
  const insert = insertInto('WH_TASK_DAY', Object.keys(taskColumns))
  const rows = answer.t.list.filter(Boolean).map(item => Object.values(taskColumns).map(member => item[member]))
  try {
    await qavdb.transaction([{ sql: dropOld }, { sql: insert, rows }])
  } catch {
    // the shell's table may refuse a row: the others are today's tasks all the same
    await qavdb.run(dropOld)
    for (const row of rows) await qavdb.run(insert, row).catch(failure => console.warn('task not kept', failure))
  }
}

/** Downloads the towers of the user's group; they replace the group's old ones together or not at all. */
export async function offlineTowerData() {
  context.towerAll_uav = []
  context.towerOfflineFlag = false
  const unitid = context.user.office?.id
  try {
    const towers = await httpBare<Item[]>({ method: 'get', url: '/offline/getTowerByOffice', params: { unitid } })
    if (Array.isArray(towers) && towers.length) await storeTowers(towers, unitid)
  } catch (failure) {
    sayDatabase(failure)
  } finally {
    context.towerOfflineFlag = true
  }
}
/** Puts a work group's towers in the place of those it had. */
export const storeTowers = (towers: Item[], unitid?: string) =>
  qavdb.transaction([
    { sql: 'DELETE FROM bas_c_tower WHERE unitid = ?', params: [unitid] },
    {
      sql: insertInto('bas_c_tower', [...Object.keys(towerColumns), 'unitid']),
      rows: towers.map(tower => [...Object.values(towerColumns).map(member => tower[member]), unitid]),
    },
  ])
/** A refused request has been told already; what the database says the user must hear too. */
function sayDatabase(failure: unknown) {
  if (!(failure instanceof RequestFailed)) showToastTop(`SELECT error: ${(failure as Error).message}`)
}

/** True when records made without signal still wait for their upload. */
export async function offlineDataFlag(): Promise<boolean> {
  const user = context.user.id
  const waiting: [string, Value[]][] = [
    // acceptance defects have an upload of their own
    [`SELECT count(1) FROM OLVU_DANGER_RECORD WHERE danger_sources <> '1'`, []],
    [
      `SELECT count(1) FROM olvu_job_op WHERE coalesce(remark, '') = '' AND opuserid = ?
       AND sspflag <> '1' AND coalesce(outtime, '') <> ''`,
      [user],
    ],
    ['SELECT count(1) FROM olvu_pat_record WHERE pat_user = ?', [user]],
  ]
  try {
    for (const [sql, params] of waiting) if (await qavdb.count(sql, params)) return true
  } catch (failure) {
    sayDatabase(failure)
  }
  return false
}

/** Makes the offline tables that are missing, on a phone where the shell has not made them. */
export async function checkOfflineDbTable() {
  if (await ensureTables()) locals.setObject('local_checkedTable_flag', { checked: 1 })
  else locals.remove('local_checkedTable_flag')
}
/** The towers that stand on the same structure. */
export const getTtshTower = <T = unknown>(id: string) =>
  httpBare<T>({ method: 'post', url: '/bas/getTtshTower', params: { id } })
