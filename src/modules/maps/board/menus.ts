import { computed, reactive, ref, shallowRef } from 'vue'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { dangerPictures, staffPictures } from '@/domain/maps/pictures'
import type { MapLayer, Switch } from '@/kit/map/map'
import { type Loading, loadOnce, unrefused } from '@/kit/load'
import { pictures } from '@/kit/map/pictures'
import { onServer } from '@/kit/record/storedFiles'
import type { AreaType } from '../areas/requests'
import type { DeviceType } from './assumed'
import type { board } from './board'
import { deviceLayers } from './devices'

/** The types that a menu lists, loaded when it is first opened. When there were none, the next opening asks again. */
function typesOf<T>(url: string) {
  const types = shallowRef<T[]>([])
  const loading = shallowRef<Loading>()
  async function fetchTypes() {
    types.value = asList(await unrefused<T[]>({ method: 'get', url, timeout: 30_000 }))
    return types.value.length > 0
  }
  function load() {
    if (!types.value.length) loading.value = loadOnce(fetchTypes)
  }
  return { types, loading, load }
}

/** The three menus over the city's board: layers, devices, types of control areas. One of them is open at a time. */
export function boardMenus({ map, staff, lineDiv, switchTowers }: ReturnType<typeof board>) {
  /** Of the layers with a `layerSwitch`, those that are switched off. */
  const off = reactive(new Set<string>())
  const layerSwitch = (layer: string, label: string, icon?: string): Switch => ({
    label,
    icon,
    on: !off.has(layer),
    tap() {
      const wasOff = off.has(layer)
      if (wasOff) off.delete(layer)
      else off.add(layer)
      map.layer(layer).show(wasOff)
    },
  })
  function staffSwitch(kind: keyof typeof staffPictures, label: string): Switch {
    const layer = map.layer(kind)
    const on = staff.isOn(layer)
    return { label, icon: staffPictures[kind].url, on, tap: () => staff.switchLayer(layer, !on) }
  }

  const devices = deviceLayers(map)
  const deviceTypes = typesOf<DeviceType>('/basCDevice/getDeviceTypes')
  const areaTypes = typesOf<AreaType>('/bascTowerArea/getTowerAreaConfigs')

  const menus = {
    layers: () => ({
      loading: undefined,
      switches: [
        staffSwitch('zhuanye_items', '专业'),
        staffSwitch('shudi_items', '属地'),
        staffSwitch('quzhong_items', '群众'),
        { label: '杆塔', icon: pictures.tower.url, on: lineDiv.value, tap: () => switchTowers(!lineDiv.value) },
        layerSwitch('yinhuan_items', '隐患', dangerPictures.yinhuan_items.url),
        layerSwitch('quexian_items', '缺陷', dangerPictures.quexian_items.url),
        layerSwitch('quyu_items', '特殊区域'),
        layerSwitch('guiji_items', '路线'),
      ],
    }),
    devices: () => ({
      loading: deviceTypes.loading.value,
      switches: deviceTypes.types.value.map(({ value, label }) => ({
        label,
        on: devices.active.has(value),
        tap: () => devices.showHideDevice(value),
      })),
    }),
    areas: () => ({
      loading: areaTypes.loading.value,
      switches: areaTypes.types.value.map(({ area, areaName, icon }) => ({
        label: areaName,
        icon: onServer(icon),
        tap: () => goto('bascTowerAreaList', { item: area }),
      })),
    }),
  }

  const opened = ref<keyof typeof menus>()
  /** Opens a menu, or closes the one that is open. */
  function showMenuList(name?: keyof typeof menus) {
    opened.value = opened.value === name ? undefined : name
    if (opened.value === 'devices') deviceTypes.load()
    if (opened.value === 'areas') areaTypes.load()
  }
  const menu = computed(
    (): { loading?: Loading; switches: Switch[] } | undefined => opened.value && menus[opened.value](),
  )
  /** Switches a layer on, if it is off, to show somebody whom the user has searched for. */
  function showStaffOf(layer: MapLayer) {
    if (!staff.isOn(layer)) staff.switchLayer(layer, true)
  }
  return { menu, showMenuList, showStaffOf }
}
