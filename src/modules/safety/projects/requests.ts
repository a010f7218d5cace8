import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { alert, notice } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { asList } from '@/core/locals'
import { stationUsers, teamItems } from '@/domain/pick/staff'
import { listIn, type Rows, rowsWith } from '@/kit/list'
import { dictionaries, type Member } from '@/kit/form'
import { unlessLost } from '@/kit/load'

/** A piece of line work that is supervised. */
export interface Project {
  id: string
  /** The id of its own scene, to which its supervision records and daily reports belong. */
  sceneId: string
  projectName: string
  /** The line that is taken out of service. */
  lineId: string
  lineName: string
  deptId: string
  deptName: string
  /** Who supervises the work. */
  sceneUserId: string
  sceneUserName: string
  /** Who leads the work, and reports each day. */
  dayReportUserId: string
  dayReportUserName: string
  constructionUnit: string
  constructionSupervisor: string
  riskLevel: string
  content: string
  jobType: string
  status: string
  percent: string
  startDate: string
  endDate: string
  deviceId: string
  controlMeasures: string
  sceneAddress: string
  planSerialNumber: string
}
/** A site of a project. */
export interface Scene {
  id: string
  /** The project's id. */
  dutyId: string
  deptId: string
  userId: string
  companyId: string
  address: string
  lngGps: string
  latGps: string
  lngBaidu: string
  latBaidu: string
  lngGb: string
  latGb: string
  jobType: string
  jobRemarks: string
  status: string
  percent: string
  startRemarks: string
  /** Paths of photos, joined by commas. */
  startFiles: string
  endRemarks: string
  endFiles: string
  deviceId: string
  sceneDate: string
}

export const post = <T = string>(name: string, params: Params) =>
  http<T>({ method: 'post', url: `/olvuJobRec/${name}`, params })
/** Members as they are sent. Those in `texts` are encoded here too, as the server decodes them twice. */
export const sentMembers = <R>(record: R, plain: readonly Member<R>[], texts: readonly Member<R>[]): Params => {
  const text = (key: Member<R>) => String(record[key] ?? '')
  return Object.fromEntries([...plain.map(key => [key, text(key)]), ...texts.map(key => [key, uriText(text(key))])])
}

/** The devices of a type, as the choices of a field. */
export const devicesOf = dictionaries(async deviceType => {
  const request = { method: 'post', url: '/basCDevice/getDeviceByType', params: { deviceType } } as const
  const { t } = await http<{ id: string; name: string }[]>(request)
  return asList(t).map(({ id, name }) => ({ value: id, label: name }))
})
export const getScene = async (id: string) =>
  (await http<Partial<Scene> | undefined>({ method: 'get', url: '/olvuJobRec/getSceneDetails', params: { id } })).t

/** The names of a scene's team and of the person in charge: the record has their ids only, and opens without them too. */
export async function whoOf({ deptId, userId }: Partial<Scene>) {
  const [teams, people] = await Promise.all([unlessLost(teamItems()), stationUsers(deptId)])
  return {
    deptName: teams?.find(({ value }) => value === deptId)?.label ?? '',
    userName: people?.find(({ id }) => id === userId)?.empName ?? '',
  }
}

/** A row of the list of scenes, or of reports. */
export type Listed = Pick<Scene, 'id' | 'startFiles' | 'sceneDate'>
/**
 * For a scene or report whose answer got lost: looks for it among the latest by its photos, which no other has. One of
 * them is enough, as a colleague may have added or deleted others since.
 */
export async function findByPhotos(
  list: 'findScenePage' | 'findDayReportPage',
  { startFiles, ...params }: Params & { startFiles: string },
): Promise<Rows<Listed>> {
  const asked = { ...params, pageNo: 1, pageSize: 200 }
  const latest = listIn(await post<{ list?: Listed[] } | undefined>(list, asked))
  if ('refused' in latest) return latest
  const sent = startFiles.split(',')
  const rows = latest.rows.filter(row => (row.startFiles ?? '').split(',').some(path => sent.includes(path)))
  return rows.length ? { rows } : rowsWith(latest, { startFiles })
}
export const tellNotSaved = (answer?: unknown) => void notice(withReason('保存失败，请联系管理员！', answer))
/** True when the server has taken the record. */
export async function sendRecord(name: 'saveScene' | 'saveDayReport', params: Params) {
  const answer = await post(name, params)
  if (hasStored(answer, '1')) return true
  tellNotSaved(answer)
}

/** Deletes a project or a scene. A user who may not do that is told why. */
export async function deleteOne(name: 'deleteProject' | 'deleteSceneById', params: Params) {
  const answer = await post(name, params)
  if (ok(answer, '1')) return true
  void alert('温馨提示', answer.t || '删除失败，请联系管理员！')
  return false
}
export const ownCompany = () => context.user.companyId ?? ''
