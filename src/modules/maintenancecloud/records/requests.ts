import { context } from '@/core/context'
import { alert, loading, showToastTop } from '@/core/feedback'
import { type Params, tellFailed } from '@/core/http'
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
  stageOf,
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
 * The record, where it has been finished or cancelled meanwhile. That it is missing on a tab proves nothing: which records a
 * tab holds is the cloud's choice.
 */
export async function endedMeanwhile(record: DayRecord) {
  const before = await orNothing(recordOn(stageOf(record) === 'waiting' ? 'waiting' : 'underway', record))
  // the list of those that have ended is long
  const ended = before && !before.record && (await orNothing(recordOn('ended', record)))?.record
  return ended && hasEnded(ended) ? ended : undefined
}

/**
 * Takes a step of a day. Where its answer gets lost, `isTaken` asks the list what has become of it, before anything is
 * told: the same step would be refused a second time.
 */
async function takeStep(send: () => Promise<boolean>, isTaken: () => Promise<boolean>) {
  try {
    return await send()
  } catch (failure) {
    if (await orNothing(isTaken())) return true
    tellFailed(failure, () => alert(...lost))
    return false
  }
}
export function beginRecord(record: DayRecord, begun: Partial<DayRecord>) {
  async function isBegun() {
    const listed = (await recordOn('underway', record))?.record
    // which records a tab holds is the cloud's choice: this one may still wait there
    return !!listed && stageOf(listed) === 'started'
  }
  return takeStep(() => cloudSave('saveRecordTask', begun, { deed: '开工', user: 'header' }), isBegun)
}
/** Finishes or cancels a record as it stands on the server. */
export async function updateRecordTask(record: DayRecord, change: Pick<DayRecord, 'recordStatus'> & Params) {
  const { id, groupTaskId } = record
  async function send() {
    const answer = await cloudAsk('updateRecordTask', { id, groupTaskId, ...change }, true)
    const isDone = hasStored(answer, '0', true)
    if (!isDone) showToastTop(`操作失败!${refusalText(answer)}`)
    return isDone
  }
  async function isTaken() {
    const ended = await endedMeanwhile(record)
    return !!ended && stageOf(ended) === stageOf({ ...record, ...change })
  }
  const isDone = await loading(() => takeStep(send, isTaken))
  if (isDone) showToastTop('操作成功')
  return isDone
}
