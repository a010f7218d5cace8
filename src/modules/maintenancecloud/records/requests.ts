import { context } from '@/core/context'
import { loading, showToastTop } from '@/core/feedback'
import type { Params } from '@/core/http'
import { allPages } from '@/kit/draft/lookUps'
import { refusalText } from '@/kit/list/serverPage'
import { cloudAsk, cloudList, cloudPage, cloudRead, cloudSave, type Posting, succeeded } from '../cloud'
import {
  type DayRecord,
  type Defect,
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

const posting: Omit<Posting, 'deed'> = { user: 'header', lost: ['失败', '失败，请稍后尝试重新尝试'] }
export const saveRecordTask = (record: Partial<DayRecord>, deed: string) =>
  cloudSave('saveRecordTask', record, { ...posting, deed })
export const saveRecording = (body: { groupTaskId: string; recordingList: Recorder[] }) =>
  cloudSave('saveRecording', body, { ...posting, deed: '保存' })

/**
 * Looks for the record on one tab of the list: without `record` it is not there. Nothing when the cloud refuses to say.
 */
export async function recordOn(tab: 'underway' | 'ended', { id }: DayRecord) {
  const params = { kvdUserId: context.user.id, appRecordStatus: tab === 'ended' ? '3' : '2', pageSize: 10 }
  const isIt = (record: DayRecord) => record.id === id
  const records = await allPages(pageNum => cloudPage<DayRecord>('recordTaskList', { ...params, pageNum }), isIt)
  return 'refused' in records ? undefined : { record: records.rows.find(isIt) }
}

/** Finishes or cancels a record as it stands on the server. */
export async function updateRecordTask({ id, groupTaskId }: DayRecord, change: Params) {
  const answer = await loading(() => cloudAsk('updateRecordTask', { id, groupTaskId, ...change }))
  showToastTop(succeeded(answer) ? '操作成功' : `操作失败!${refusalText(answer) || refusalText(answer.DTS)}`)
  return succeeded(answer)
}
