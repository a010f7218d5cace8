import { computed, onScopeDispose, ref } from 'vue'
import { context } from '@/core/context'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition, type Position, utils } from '@/core/position'
import { goto, onShown } from '@/core/screens'
import { mapTowers } from '@/domain/maps/towers'
import { loadOnce } from '@/kit/load/loadOnce'
import { type Point, point } from '@/kit/map/map'
import type { Channel, MapTower } from '@/domain/towers/records'
import { drawTongdaoPoint } from './channels'
import { mapLayers, type StaffCounts } from './layers'
import { drawPeople, type Person, type UserPosition } from './people'
import { towerWindow } from './towers'
import { peopleTracks } from '@/domain/maps/dayTrack'
import { mapWithWindows, type MapWindow } from '@/domain/maps/windows'

export interface ChannelMapItem {
  /** Opened from the tabs of the channel pages, not for one channel: the tabs stay below the map. */
  showBottom: boolean
  /** What the map is about: a channel's sign point, or where the user is. */
  position: Partial<Pick<Position, 'lontitude' | 'latitude'>>
  userPosition: UserPosition
  towers?: MapTower[]
  users?: Person[]
  tongdaoList?: Channel[]
  userPositonNums?: StaffCounts
}

/** From the ground up: what lies on top is seen and tapped first. */
const order =
  'quyu_items guiji_items lines towers yinhuan_items quexian_items channels quzhong_items shudi_items zhuanye_items'

/** The channels that a lineman patrols, the towers around them, and himself. */
export function tongdaoXunshiMapCtrl({ item }: { item: ChannelMapItem }) {
  const { position, userPosition } = item
  const here = (at: ChannelMapItem['position']) => point(at.lontitude, at.latitude)
  const map = mapWithWindows({ center: here(position) ?? here(userPosition), rested })
  for (const layer of order.split(' ')) map.layer(layer)

  const towers = mapTowers(map, towerWindow)
  towers.draw(asList(item.towers))

  // a second after the map was moved its towers are asked for; from afar they are hidden, as they would cover it
  let asked: Point = map.center
  let waiting: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(waiting))
  function rested() {
    const near = map.zoom > 13
    towers.marks.show(near)
    const [x, y] = map.center
    if (!near || waiting || utils.getGPSDisance(asked[1], asked[0], y, x) < 100) return
    waiting = setTimeout(() => {
      waiting = undefined
      asked = map.center
      void towers.queryTowerByDrag({ x: asked[0], y: asked[1] })
    }, 1000)
  }

  // a patrol may have been begun at one of them
  onShown(() => void towers.queryTowerByDrag({ x: asked[0], y: asked[1] }))

  const showXunjianline = peopleTracks(map)
  const drawMe = drawPeople(map, asList(item.users), userPosition, showXunjianline)
  async function getMyPosition() {
    const fix = await getPosition()
    drawMe(fix)
    const at = here(fix)
    if (at) map.moveTo(at, 14)
  }

  const tongdaoList = ref(asList(item.tongdaoList))
  const channels = loadOnce(async () => {
    if (!tongdaoList.value.length) {
      const { lontitude: signLng, latitude: signLat } = await getPosition()
      const params = { signLng, signLat, opuserid: context.user.id }
      const near = await httpBare<Channel[]>({ method: 'get', url: '/xunshi/getTongdaoXunShiListForRenwu', params })
      item.tongdaoList = tongdaoList.value = asList(near)
      showNearest(point(signLng, signLat), point(near?.[0]?.signLng, near?.[0]?.signLat))
    }
    drawTongdaoPoint(map, tongdaoList.value)
  })
  /** Makes room for the nearest channel when it lies outside, but not so much that the towers would vanish. */
  function showNearest(me?: Point, channel?: Point) {
    const metres = me && channel ? utils.getGPSDisance(me[1], me[0], channel[1], channel[0]) : 0
    if (metres > 1200 && metres < 4000) map.fit([me!, channel!], 100)
  }
  /** Opens the check-in of a channel. It gets the list's own record, and notes the visit in it. */
  function tongdaoxunshi(id: string) {
    const channel = item.tongdaoList?.find(listed => listed.id === id)
    if (channel) goto('qianDao_tdkh', { tongdaoItem: channel })
  }

  const searchText = ref('')
  return {
    map,
    showBottom: item.showBottom,
    searchText,
    serchTowers: () => towers.serchTowers(searchText.value),
    qiandaotowerNum: computed(() => towers.canYjqdTowers.value.length),
    getMyPosition,
    channels,
    tongdaoList,
    /** The channel whose window is open. */
    chosen: computed(() => (map.info as MapWindow | undefined)?.channel),
    tongdaoxunshi,
    layers: mapLayers(map, item),
  }
}
