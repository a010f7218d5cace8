import { shallowRef } from 'vue'
import { httpBare } from '@/core/http'
import { towerRecordRequest } from '@/domain/visit/assumed'
import type { StoredRecord } from '@/domain/visit/requests'
import { loadOnce } from '@/kit/load'

/** A tower of a task. The task's details and its daily control open this screen with it. */
export interface PatrolDetail {
  opobjid: string
  opobjname?: string
  /** Empty until somebody has checked in. */
  opid?: string
  workType?: string | number
  workTypeStr?: string
  workContentStr?: string
  major: '1' | '2'
  basCTower: { latitudeBaidu?: string; longitudeBaidu?: string }
  towerLandformStr?: string
  workIdForDay?: string
  isRenWuXunJian?: 1
}

/** The patrol record of one tower of a task, for the publisher to read. */
export function xunjiandetailCtrl({ opid }: PatrolDetail) {
  const record = shallowRef<StoredRecord>()
  const state = loadOnce(async () => {
    if (!opid) return
    record.value = (await httpBare<{ ttop?: StoredRecord }>(towerRecordRequest(opid))).ttop
    return !!record.value
  })
  return { record, state }
}
