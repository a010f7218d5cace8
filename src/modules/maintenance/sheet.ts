import { context } from '@/core/context'
import { http } from '@/core/http'

/** A work task sheet (`gzrwd`): one job of a maintenance team. Records name it by `rwdId`. */
export interface Sheet {
  id: string
  /** Its step, from "010" to "100". */
  workStatus: string
  /** What it is called. */
  workMode?: string
  equipName?: string
  unintName?: string
  ticketCode?: string
  planStartDate?: Time
  planEndDate?: Time
  /** User ids: the work leader, the group leader, the technician. */
  ticketManagerId?: string
  groupLeder?: string
  technicianUser?: string
  /** The members: their ids joined by ",", their names by "；". */
  ids?: string
  names?: string
  /** When its work ticket was signed: for safety, the permit, the end. */
  lSignDateAq?: Time
  lSignDateXk?: Time
  lSignDateZj?: Time
}
export type Time = string | number

export { timeText } from '@/core/dates'
export const hasEnded = (sheet?: Pick<Sheet, 'workStatus'>) => Number(sheet?.workStatus) === 100

/** The address of a picture by the path that `/JxImage/upload` has answered: it lies beside the application. */
export const uploadedPicture = (path = '') =>
  !path || /^\w+:/.test(path)
    ? path
    : `${context.serverUrl.replace('App', '').replace(/\/$/, '')}/${path.replace(/^\//, '')}`

export async function getGzrwdDetail(id: string): Promise<Sheet | undefined> {
  const url = '/jxWorkTask/getGzrwdDetail'
  return (await http<Sheet>({ method: 'post', url, params: { id }, timeout: 15_000 })).t ?? undefined
}

/** An unfinished record of a sheet, or one that is not even begun. */
export interface WorkText {
  /** Its kind, as `textKinds` lists them. */
  pageType: string
  id: string
  rwdId: string
  /** Of a control card. */
  ticketManagerId?: string
  groupLederId?: string
  technicianUser?: string
  /** Of a security line: the state that opens it. */
  form?: string
}
