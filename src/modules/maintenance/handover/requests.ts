import { uriText } from '@/core/decodedTwice'
import { http, httpBare, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { allPages, counted, earlierThan, type Rows, serverPage } from '@/kit/list'
import { timeText } from '../sheet'
import type { AssumedLogMembers, Note } from './assumed'

export interface Work {
  workTime?: string
  workContent?: string
  remarks?: string
  /** Special work has this text in place of those three members. */
  workSpecial?: string
  /** "0" is not completed. */
  workCompletion?: string
  /** "1": copied from unfinished work of the day into the list for the next day. */
  status?: string
  /** The day ("1") or the next ("2"), then routine ("1"), temporary ("2") or special ("3"): "2-1". */
  workType?: string
  /** The duty task that it was taken from. */
  workInfoId?: string
  nextWorkInfoId?: string
}
export interface Dispatch extends Note {
  schedulingType?: string
  schedulingDateStStr?: string
  schedulingDateEdStr?: string
}
export interface Trip extends Note {
  lineId?: string
  lineName?: string
  towerSt?: string
  towerNoSt?: string
  towerEnd?: string
  towerNoEnd?: string
}
/** A shift hand-over log as a list has it. */
export interface LogRow extends AssumedLogMembers {
  id?: string
  /** "0" saved or withdrawn, "1" submitted. */
  status?: string | number
  /** "1": the user may edit it. */
  editFlag?: string | number
}
export interface Log extends LogRow {
  nextDutyDateStr?: string
  workInfo01List?: Work[]
  workInfo02List?: Work[]
  workInfo03List?: Work[]
  nextWorkInfo01List?: Work[]
  nextWorkInfo02List?: Work[]
  nextWorkInfo03List?: Work[]
  secondSchedulingList?: Dispatch[]
  riskControlList?: Note[]
  keepElecList?: Note[]
  materialOpList?: Note[]
  materialTripList?: Trip[]
}
interface DutyTask {
  id: string
  taskTime?: string
  workContent?: string
}

export const dutyDay = (log: LogRow) => timeText(log.dutyDate).slice(0, 10)
export const titleOf = (log: LogRow) => `${dutyDay(log)} 交接班日志`.trim()

const get = <T>(name: string, params?: Params) => http<T>({ method: 'get', url: `/jjbPlanLog/${name}`, params })
export const jjbAppForm = (dutyDateStr: string, id: string) => get<Log>('jjbAppForm', { dutyDateStr, id })
export const findPlanLogDetail = (id?: string) => get<Log>('findPlanLogDetail', { id })
export const savePlanLogSig = (params: Params) => get<string>('savePlanLogSig', params)
/** Whether a log may be added. `params` is then its duty date, otherwise `flag` the reason why not. */
export async function checkAdd() {
  const what = { method: 'get', url: '/jjbPlanLog/checkAdd' } as const
  const answer = await httpBare<{ status?: string; flag?: string; params?: string }>(what)
  return { ...answer, isAllowed: ok(answer, '1') && answer.flag === undefined }
}
/** The logs by fours, the latest first. */
export const logPages = (pageNo: number, workContents = '') =>
  serverPage<LogRow>(pageNo, {
    method: 'get',
    url: '/jjbPlanLog/findJjbPlanLogList',
    params: { workContents },
    success: null,
    paging: counted(4, { names: ['currentPage', 'pageNum'] }),
  })
/** The log of a day, if there is one: the list is read until it is found, or the logs of earlier days begin. */
export async function logsOfDay(day: string): Promise<Rows<LogRow>> {
  const isOfDay = (log: LogRow) => dutyDay(log) === day
  const isEarlier = earlierThan(day, dutyDay)
  const logs = await allPages(logPages, (log, rows) => isOfDay(log) || isEarlier(log, rows), 3)
  if ('refused' in logs) return logs
  // a list that does not name the days says nothing of this one
  const isNamed = !logs.rows.length || logs.rows.some(dutyDay)
  return isNamed ? { rows: logs.rows.filter(isOfDay) } : { refused: '' }
}

// For the three pickers: the server decodes their search texts twice, so they are encoded here once more. When it
// refuses, the picker has nothing to offer.

export async function chooseLSWork(dutyDateStr: string | undefined, search: string) {
  const params = { dutyDateStr, workContent: uriText(search) }
  const answer = await httpBare<{ workDutyList?: DutyTask[] }>({
    method: 'post',
    url: '/jjbPlanLog/chooseLSWork',
    params,
  })
  return { rows: ok(answer, '1') ? asList(answer.workDutyList) : [], more: false }
}
async function pickerPage<R>(name: string, pageNo: number, params: Params) {
  const url = `/jjbPlanLog/${name}`
  const page = await serverPage<R>(pageNo, { method: 'post', url, params, success: '1', paging: counted(12) })
  return 'refused' in page && pageNo === 1 ? undefined : page
}
const searched = (text: string) => uriText(text) || undefined
export const linePages = (pageNo: number, search: string) =>
  pickerPage<{ lineId: string; lineName: string }>('changeLineByDyAndCpm', pageNo, { lineName: searched(search) })
export const towerPages = (lineId: string) => (pageNo: number, search: string) =>
  pickerPage<{ towerId: string; towerNo: string }>('changeTowerByLine', pageNo, { lineId, towerNo: searched(search) })
