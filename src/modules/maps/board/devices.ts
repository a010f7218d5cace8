import { reactive } from 'vue'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import type { Degrees } from '@/domain/towers/records'
import type { FieldMap, Mark } from '@/kit/map/map'
import { onServer } from '@/kit/record/storedFiles'
import { devicePicture } from './pictures'

interface Device {
  id: string
  icon?: string
  longitudeGps?: Degrees
  latitudeGps?: Degrees
  deviceTypeStr?: string
  name?: string
  companyName?: string
  towerName?: string
  status?: string
}

function deviceMark(map: FieldMap, device: Device): Mark[] {
  const at = map.place(`device ${device.id}`, device.longitudeGps, device.latitudeGps)
  const of = (field: keyof Device) => textOr(device[field], '')
  const name = of('name') || of('towerName') + of('deviceTypeStr')
  const data: MapWindow = {
    title: of('deviceTypeStr'),
    lines: [
      `设备类型:${of('deviceTypeStr')}`,
      `设备名称:${name}`,
      `所属公司:${textOr(device.companyName)}`,
      `所属杆塔:${of('towerName')}`,
      `设备状态:${of('status')}`,
    ],
  }
  const picture = { ...devicePicture, url: onServer(device.icon) || devicePicture.url }
  return at ? [{ id: device.id, at, name, picture, data }] : []
}

/** A layer for each type of device, fetched when it is first switched on. */
export function deviceLayers(map: FieldMap) {
  const active = reactive(new Set<string>())
  const fetched = new Set<string>()
  async function showHideDevice(deviceType: string) {
    const layer = map.layer(`device_${deviceType}`)
    const on = !active.delete(deviceType)
    layer.show(on)
    if (on) active.add(deviceType)
    if (!on || fetched.has(deviceType)) return
    const what = { method: 'post', url: '/basCDevice/getDeviceByType', params: { deviceType } } as const
    const { t } = await http<Device[] | undefined>(what)
    if (t) fetched.add(deviceType)
    layer.put(asList(t).flatMap(device => deviceMark(map, device)))
  }
  return { active, showHideDevice }
}
