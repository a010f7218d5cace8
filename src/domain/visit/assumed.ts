import { httpBare, type Request } from '@/core/http'
import type { StoredRecord } from './target'

/** The only request that names the files of a patrol record. It is known for channels, and assumed for towers. */
export const towerRecordRequest = (id?: string): Request => ({
  method: 'post',
  url: '/xunshi/getOlvuJobOpForTdkh',
  params: { id },
})
/** Nothing when the server does not say. */
export const towerRecord = (opid: string) =>
  httpBare<{ ttop?: StoredRecord }>({ ...towerRecordRequest(opid), quiet: true }).then(
    answer => answer.ttop ?? undefined,
    () => undefined,
  )
