import { http, type Params, type Request } from '@/core/http'
import { asList } from '@/core/locals'
import { dropDraft } from '@/kit/saving'
import { sendAndTell } from '@/kit/list'

/** One point of a node. In the details of a record it also has what was found there. */
export interface Item {
  id: string
  name: string
  /** The dictionary that the judgement is chosen from. Without one it is 合格 or 不合格. */
  dictCode?: string
  value?: string
  valueName?: string
  /** The paths of its photos, joined by commas. */
  files?: string
}
/** One step of the checklist. */
export interface Node {
  id: string
  name: string
  kpis?: Item[]
}
/** The status of a record: open as long as nodes, or photos, are missing. */
export const recordStatus = { open: '1', done: '2' }
export interface SafetyRecord {
  id: string
  /** See `recordStatus`. */
  status: string
  /** The job type. */
  type?: string
  remark?: string
  /** The tower. */
  objId?: string
  towerName?: string
  userId?: string
  userName?: string
  createDate?: string
  /** The node to be filled next. */
  lastNode?: string
  relas?: Node[]
}
export const isOpen = ({ status }: Pick<SafetyRecord, 'status'>) => String(status) === recordStatus.open

/** The addresses for a record: one set for the company's records, one for those of a job type and of a scene. */
export interface Family {
  name: 'company' | 'job'
  checklist: Pick<Request, 'method' | 'url'>
  header: string
  unfinished: string
  details: string
  removal: string
}
export const companyFamily: Family = {
  name: 'company',
  checklist: { method: 'get', url: '/security/getRealKpisByType' },
  header: '/security/saveRecord1',
  unfinished: '/security/getKpiByRecordId',
  details: '/security/getDetailsById',
  removal: '/security/deleteOlvuJobRecordNew',
}
export const jobFamily: Family = {
  name: 'job',
  checklist: { method: 'post', url: '/olvuJobRec/getBaseData' },
  header: '/olvuJobRec/saveRecord1',
  unfinished: '/olvuJobRec/getBaseData1',
  details: '/olvuJobRec/getDetailsById',
  removal: '/security/deleteOlvuJobRecord',
}

/**
 * The checklist of a job type. Where the user has left a record of that type half done, the answer has its `id` too,
 * and the `lastNode` to go on with.
 */
export const getChecklist = async ({ checklist }: Family, type: string) =>
  (await http<Partial<SafetyRecord> | undefined>({ ...checklist, params: { type } })).t
export const getUnfinished = async ({ unfinished: url }: Family, id: string) =>
  (await http<SafetyRecord | undefined>({ method: 'get', url, params: { id } })).t
export const getDetails = async ({ details: url }: Family, id: string) =>
  (await http<SafetyRecord | undefined>({ method: 'post', url, params: { id } })).t
export const saveHeader = (url: string, params: Params) => http<string>({ method: 'post', url, params })

/** Deletes a record, with what was begun in it on this phone. The id stands in the address, as the body is empty. */
export async function deleteRecord({ removal: url }: Family, id: string) {
  const isDeleted = await sendAndTell({
    method: 'post',
    url: `${url}?id=${encodeURIComponent(id)}`,
    wait: '删除中...',
    success: '1',
    done: '删除成功!',
    tellBy: 'toast',
  })
  if (isDeleted) await Promise.all([dropDraft(`safetyNode_${id}`), dropDraft(`safetyPhotos_${id}`)])
  return isDeleted
}

export const nodesOf = (record?: Pick<SafetyRecord, 'relas'>) => asList(record?.relas)
