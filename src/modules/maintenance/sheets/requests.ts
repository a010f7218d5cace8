import { context } from '@/core/context'
import { encodeParams, http, type Params } from '@/core/http'
import { store } from '@/core/refusals'
import { sayBelow } from '../answers'
import type { SheetPictures } from '../assumed'
import { type Sheet, type Time, timeText, type WorkText } from '../sheet'

/** A sheet as its own screen gets it. */
export interface SheetDetail extends Sheet, SheetPictures {
  /** All its grounding wires are mounted. */
  isguazai?: boolean
  /** All its grounding wires are removed again. */
  ischaichu?: boolean
  /** Its control card is accepted. */
  kzkIsYanShou?: boolean
  /** Its safety briefing is finished. */
  aqjdIsFinish?: boolean
  /** Its line card is finished. */
  xlsbkIsFinish?: boolean
  licenseMode?: string
  endType?: string
  finishTime?: Time
  wRemarks?: string
}

/** The requests under `/User/` are posts that have their parameters in the address. */
export const fromUser = (name: `/User/${string}`, params: Params) =>
  ({ method: 'post', url: `${name}?${encodeParams(params)}` }) as const
export const askUser = <T>(name: `/User/${string}`, params: Params, timeout = 5000) =>
  http<T>({ ...fromUser(name, params), timeout })

/** Stores what was chosen or entered on a sheet. */
export function saveGzrwdList(id: string, entered: Params) {
  const request = fromUser('/User/saveGzrwdList', { id, currentUserId: context.user.id, ...entered })
  return store({ ...request, timeout: 5000, success: null }, sayBelow)
}

export const getWwcZywb = (id: string) => askUser<WorkText[]>('/User/getWwcZywb', { id })

export const countOf = (joined = '', between = ',') => (joined ? joined.split(between).length : 0)

/** What both screens of a sheet say of it. */
export const sheetFacts = (sheet: Sheet) =>
  [
    ['设备名称', sheet.equipName],
    ['计划开始', timeText(sheet.planStartDate)],
    ['计划结束', timeText(sheet.planEndDate)],
    ['单位', sheet.unintName],
    ['任务单', sheet.workMode],
    ['工作票编号', sheet.ticketCode],
    ['工作票签名', timeText(sheet.lSignDateAq)],
    ['工作票许可', timeText(sheet.lSignDateXk)],
    ['工作票终结', timeText(sheet.lSignDateZj)],
  ] as const
