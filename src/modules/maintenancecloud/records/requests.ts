import { context } from '@/core/context'
import { alert, showToastTop } from '@/core/feedback'
import { type Params, toldAs } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { allPages } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { cloudAsk, cloudList, cloudPage, cloudRead, cloudSave } from '../cloud'
import {
  type DayRecord,
  type Defect,
  hasEnded,
  type LineTower,
  type Recorder,
  type Section,
  type TeamUser,
  type Wire,
} from './record'

export const recordTaskDetail = ({ id, groupTaskId }: DayRecord) =>
  cloudRead<Partial<DayRecord>>('recordTaskDetail', { id, groupTaskId })
export const recordTeamUser = ({ groupTaskId }: DayRecord) => cloudRead<TeamUser[]>('recordTeamUser', { groupTaskId })
export const defectTowerList = ({ groupTaskId, lineId }: DayRecord) =>
  cloudList<Defect>('defectTowerList', { groupTaskId, lineId })
export const jdxRecordList = ({ proInfoId }: DayRecord) => cloudList<Wire>('jdxRecordList', { proInfoId })
export const zxJcTowerList = ({ groupTaskId, lineId }: DayRecord) =>
  cloudRead<LineTower[]>('zxJcTowerList', { groupTaskId, lineId })
export const recordSectionList = ({ groupTaskId }: DayRecord) =>
  cloudRead<Section[]>('recordSectionList', { groupTaskId })
export const recordCheckTower = (pageNum: number, { groupTaskId, lineId }: DayRecord, range: Params) =>
  cloudPage<LineTower>('recordCheckTower', { groupTaskId, lineId, ...range, pageFlag: '2', pageNum, pageSize: 12 })

const lost = ['失败', '失败，请稍后尝试重新尝试'] as const
export const saveRecordTask = (record: Partial<DayRecord>, deed: string) =>
  cloudSave('saveRecordTask', record, { deed, lost, user: 'header' })
export const saveRecording = (body: { groupTaskId: string; recordingList: Recorder[] }) =>
  cloudSave('saveRecording', body, { deed: '保存', lost, user: 'header' })

const tabs = { waiting: '1', underway: '2', ended: '3' }
/**
 * Looks for the record on one tab of the list: without `record` it is not there. Nothing when the cloud refuses to say.
 */
export async function recordOn(tab: keyof typeof tabs, { id }: DayRecord) {
  const params = { kvdUserId: context.user.id, appRecordStatus: tabs[tab], pageSize: 10 }
  const isIt = (record: DayRecord) => record.id === id
  const records = await allPages(pageNum => cloudPage<DayRecord>('recordTaskList', { ...params, pageNum }), isIt)
  return 'refused' in records ? undefined : { record: records.rows.find(isIt) }
}

/**
 * The record as the cloud lists it by now; nothing where it does not say. That it is missing on a tab proves nothing: which
 * records a tab holds is the cloud's choice.
 */
export async function listedNow(record: DayRecord) {
  // the list of those that have ended is long
  for (const tab of ['underway', 'waiting', 'ended'] as const) {
    const found = await recordOn(tab, record)
    if (!found || found.record) return found?.record
  }
}
/** The record, where it has been finished or cancelled meanwhile. */
export async function endedMeanwhile(record: DayRecord) {
  const now = await orNothing(listedNow(record))
  return now && hasEnded(now) ? now : undefined
}

/** Finishes or cancels a record as it stands on the server. */
export async function updateRecordTask({ id, groupTaskId }: DayRecord, change: Partial<DayRecord>) {
  const params = { id, groupTaskId, ...(change as Params) }
  const answer = await cloudAsk('updateRecordTask', params, true).catch(toldAs(() => alert(...lost)))
  return hasStored(answer, '0', true) || void showToastTop(`操作失败!${refusalText(answer)}`)
}
