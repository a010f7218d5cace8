import { context } from '@/core/context'
import { ok } from '@/core/http'
import { counted, serverPage } from '@/kit/list'
import { post } from '../tickets/requests'
import { type AssumedNames, type AssumedSignature, linesAPage, ofJob } from './assumed'

/** The texts of a record sheet that its save carries. */
export const sentTexts = [
  'id',
  'recordCode',
  'lineId',
  'lineName',
  'planJobId',
  'inspectDateStr',
  'weatherInfo',
  'windSpeed',
  'temperature',
  'manipulationHand',
  'spcHand',
  'taskHand',
  'workWriter',
  'workLicensors',
  'maintenance',
  'flights',
  'flightTime',
  'useSystem',
  'systemState',
  'routeInformation',
  'otherInformation',
] as const
/** The texts that the form only shows. */
export const shownTexts = ['jobCode', 'workWriterName', 'workLicensorsName'] as const
type Texts = Record<(typeof sentTexts | typeof shownTexts)[number], string>
type Lists = 'arrRecordPics' | 'checkLineTowers'

export interface Sheet extends Texts {
  arrRecordPics: string[]
  /** The chosen towers in the order of their ticks; `checkLineIds` has the line's id and "_" before each. */
  checkTowerIds: string[]
  checkLineIds: string[]
  signPath: string
  signName: string
}
/** A sheet in the list; its own lists may be joined by commas. */
export interface SheetRow
  extends Partial<Texts>, Partial<Record<Lists | 'checkTowers', string | string[]>>, AssumedSignature {
  id: string
  inspectDate?: string
}

export interface Job extends AssumedNames {
  jobCode: string
}
/** A stretch of line that a job ticket covers. */
export interface JobLine extends AssumedNames {
  lineId: string
  jobId: string
  workLeader?: string
  workLeaderName?: string
  permitUser?: string
  permitUserName?: string
  startOrderNum?: string | number
  endOrderNum?: string | number
}
export interface LineTower extends AssumedNames {
  towerId: string
  lineId: string
}

const posted = { method: 'post', success: '0' } as const
/** One page of the user's record sheets, or of his daily plans. */
export const ownPage = <R>(url: string, pageNo: number) =>
  serverPage<R>(pageNo, { ...posted, url, params: { taskHand: context.user.id }, paging: counted(5) })
export const sheetsPage = (pageNo: number) => ownPage<SheetRow>('/uav/recordSheetList', pageNo)

export async function getRecordCode() {
  const answer = await post<string>('/uav/getRecordCode')
  return ok(answer, '0') ? (answer.t ?? '') : ''
}
export const jobTicketLists = (jobCode: string) =>
  serverPage<Job>(1, { method: 'get', url: '/uav/recordJobTicketList', params: { jobCode }, success: '0' })

export function jobLinesPage(pageNo: number, jobCode: string, lineName: string) {
  const params = { ...ofJob(jobCode), lineName }
  return serverPage<JobLine>(pageNo, { ...posted, url: '/uav/recordJobLineList', params, paging: counted(linesAPage) })
}
/** What a job's first line says of the whole job: which one it is, who leads it and who permits it. */
export const factsOfJob = (first: JobLine) => ({
  planJobId: first.jobId,
  workWriter: first.workLeader ?? '',
  workWriterName: first.workLeaderName ?? '',
  workLicensors: first.permitUser ?? '',
  workLicensorsName: first.permitUserName ?? '',
})
export function towersPage(pageNo: number, { lineId, startOrderNum, endOrderNum }: JobLine, towerNo: string) {
  const params = { lineId, towerNo, startOrderNum, endOrderNum }
  return serverPage<LineTower>(pageNo, { ...posted, url: '/uav/recordLineTowerList', params, paging: counted(12) })
}
