import { reactive } from 'vue'
import { http } from '@/core/http'
import { namesOf } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import type { MonitoringRecord } from './requests'

/** One record of a monitoring device, with what it measured and photographed. */
export function onlineMonitoringCtrl(id: string) {
  const detail = reactive<MonitoringRecord>({ listOrPic: '1' })
  const state = loadOnce(async () => {
    const request = { method: 'post', url: '/onlineDevice/getRecordDtails', params: { id } } as const
    const { t } = await http<MonitoringRecord | undefined>(request)
    // when a reload brings nothing, the record stays as it was
    if (!t) return !!detail.record
    Object.assign(detail, t)
  })
  return { state, detail, typeName: namesOf('device_major_type'), statusName: namesOf('processing_status') }
}
