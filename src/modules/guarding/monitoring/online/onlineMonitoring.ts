import { reactive } from 'vue'
import type { DictItem } from '@/core/dicts'
import { http } from '@/core/http'
import { dictItems } from '@/kit/form/dictionaries'
import { loadOnce } from '@/kit/load/loadOnce'
import type { MonitoringRecord } from './requests'

const labelIn = (items: readonly DictItem[] = [], value?: string | number) =>
  value ? items.find(item => String(item.value) === String(value))?.label : undefined

/** One record of a monitoring device, with what it measured and photographed. */
export function onlineMonitoringCtrl(id: string) {
  const detail = reactive<MonitoringRecord & { typeName?: string; statusName?: string }>({ listOrPic: '1' })
  const state = loadOnce(async () => {
    const request = { method: 'post', url: '/onlineDevice/getRecordDtails', params: { id } } as const
    const { t } = await http<MonitoringRecord | undefined>(request)
    // when a reload brings nothing, the record stays as it was
    if (!t) return !!detail.record
    Object.assign(detail, t)
    await nameCodes()
  })
  /** Puts the device's type and the status into words. If a dictionary cannot be had, its word is missing. */
  async function nameCodes() {
    const { deviceType, status } = detail.record ?? {}
    const [types, statuses] = await Promise.allSettled(['device_major_type', 'processing_status'].map(dictItems))
    if (types.status === 'fulfilled') detail.typeName = labelIn(types.value, deviceType)
    if (statuses.status === 'fulfilled') detail.statusName = labelIn(statuses.value, status)
  }
  return { state, detail }
}
