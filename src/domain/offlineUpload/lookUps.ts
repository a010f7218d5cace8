import { http, httpBare, type Request } from '@/core/http'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import type { LocalVisit } from '@/domain/local/visits'
import { towerRecordRequest } from '@/domain/visit/assumed'
import { isOver, type StoredRecord } from '@/domain/visit/requests'

// After a lost answer the server is asked whether it has the record. It knows records by the ids they got on the phone.

export async function hasVisit({ opid, intime, sspflag }: LocalVisit) {
  const isOfChannel = sspflag === 'tdfile'
  if (!isOfChannel) return isOver({ opId: opid, intime }, { quiet: true })
  return !!(await httpBare<{ ttop?: StoredRecord }>({ ...towerRecordRequest(opid), quiet: true })).ttop?.intime
}

const problemDetail = (id: string): Request => ({ method: 'get', url: '/user/getDangerDetail', params: { id } })
export const problemAt = async (id: string) =>
  (await http<DangerRecord | undefined>({ ...problemDetail(id), quiet: true })).t
export const hasProblem = async (id: string) => (await problemAt(id))?.id === id

/** The request that names a problem's files of that type. */
export const problemFilesAt = (id: string, type?: string): Request =>
  type === '2' ? problemDetail(id) : { method: 'get', url: '/dangerUpgrades/imageAllDetailList', params: { id } }
