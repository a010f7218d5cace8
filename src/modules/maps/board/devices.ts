/*
 * Draws devices on the board's map, one layer per device type. Switching a type flips its layer at
 * once, and the first time it also fetches the devices and turns them into marks. The reactive set
 * tells the menu what is on, while a plain set remembers which types need no further request.
 */
import { reactive } from 'vue'
import { asList } from '@/core/locals'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import type { Degrees } from '@/domain/towers/records'
import { unrefused } from '@/kit/load'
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
  const shown = (field: keyof Device) => textOr(device[field], '')
  // A device without a name is called after its tower and type: "T5" and "camera" give "T5camera".
  const name = shown('name') || shown('towerName') + shown('deviceTypeStr')
  const data: MapWindow = {
    title: shown('deviceTypeStr'),
    lines: [
      `设备类型:${shown('deviceTypeStr')}`,
      `设备名称:${name}`,
      `所属公司:${textOr(device.companyName)}`,
      `所属杆塔:${shown('towerName')}`,
      `设备状态:${shown('status')}`,
    ],
  }
  const picture = { ...devicePicture, url: onServer(device.icon) || devicePicture.url }
  // Without a usable place the result is an empty array, which `flatMap` drops.
  return at ? [{ id: device.id, at, name, picture, data }] : []
}

/** A layer for each type of device. Its devices are loaded when it is first switched on. */
export function deviceLayers(map: FieldMap) {
  /** The types that are switched on. */
  const active = reactive(new Set<string>())
  const fetched = new Set<string>()
  async function showHideDevice(deviceType: string) {
    const layer = map.layer(`device_${deviceType}`)
    const wasOn = active.has(deviceType)
    if (wasOn) active.delete(deviceType)
    else active.add(deviceType)
    layer.show(!wasOn)
    // `wasOn` was read before the set changed, so switching off ends here.
    if (wasOn || fetched.has(deviceType)) return
    const request = { method: 'post', url: '/basCDevice/getDeviceByType', params: { deviceType } } as const
    const devices = await unrefused<Device[]>(request)
    // An empty list counts as fetched; without an answer the next switching on asks again.
    if (devices) fetched.add(deviceType)
    layer.put(asList(devices).flatMap(device => deviceMark(map, device)))
  }
  return { active, showHideDevice }
}
