import { computed, onScopeDispose, ref } from 'vue'
import { context } from '@/core/context'
import { metresBetween } from '@/core/distance'
import { asList } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { goto, onShown } from '@/core/screens'
import { mapTowers } from '@/domain/maps/towers'
import { loadOnce, unrefusedBare } from '@/kit/load'
import { type Point, point } from '@/kit/map/map'
import type { Channel, MapTower } from '@/domain/towers/records'
import { checkInsEndWithDay } from '../channel/channel'
import { drawTongdaoPoint } from './channels'
import { mapLayers, type StaffCounts } from './layers'
import { drawPeople, type Person, type UserPosition } from './people'
import { towerWindow } from './towers'
import { peopleTracks } from '@/domain/maps/dayTrack'
import { mapWithWindows, type MapWindow } from '@/domain/maps/windows'

export interface ChannelMapItem {
  /** Whether the tabs of the channel pages stand below the map: it was opened from them, not for one channel. */
  showBottom: boolean
  /** The middle of the map: where a channel is checked in, or where the user is. */
  position: Partial<Pick<Position, 'lontitude' | 'latitude'>>
  userPosition: UserPosition
  towers?: MapTower[]
  users?: Person[]
  tongdaoList?: Channel[]
  userPositonNums?: StaffCounts
}

/** The layers, the lowest first. A mark on a higher one covers those below, and is tapped first. */
const layerNames =
  'quyu_items guiji_items lines towers yinhuan_items quexian_items channels quzhong_items shudi_items zhuanye_items'
const apart = (from: Point, to: Point) => metresBetween(from[1], from[0], to[1], to[0])

/** The channels that a lineman patrols, the towers around them, and himself. */
export function tongdaoXunshiMapCtrl({ item }: { item: ChannelMapItem }) {
  const { position, userPosition } = item
  const pointOf = (place: ChannelMapItem['position']) => point(place.lontitude, place.latitude)
  const map = mapWithWindows({ center: pointOf(position) ?? pointOf(userPosition), rested })
  for (const layer of layerNames.split(' ')) map.layer(layer)
  const firstCenter = map.center

  const towers = mapTowers(map, towerWindow)
  towers.draw(asList(item.towers))

  /** Where the towers were last asked for. */
  let askedAt: Point = map.center
  let waiting: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(waiting))
  const askForTowers = () => void towers.queryTowerByDrag({ x: askedAt[0], y: askedAt[1] })
  /** A second after the map was moved, the towers around its new middle are asked for. */
  function rested() {
    // zoomed out, the towers would cover the map
    const showsTowers = map.zoom > 13
    towers.marks.show(showsTowers)
    const isNear = apart(askedAt, map.center) < 100
    if (!showsTowers || waiting || isNear) return
    waiting = setTimeout(() => {
      waiting = undefined
      askedAt = map.center
      askForTowers()
    }, 1000)
  }

  // the user may come back from a patrol that he has begun at one of the towers
  onShown(askForTowers)

  const showXunjianline = peopleTracks(map)
  const drawMe = drawPeople(map, asList(item.users), userPosition, showXunjianline)
  async function getMyPosition() {
    const userNow = await getPosition()
    drawMe(userNow)
    const at = pointOf(userNow)
    if (at) map.moveTo(at, 14)
  }

  const tongdaoList = ref(asList(item.tongdaoList))
  const channels = loadOnce(async () => {
    if (!tongdaoList.value.length) {
      const { lontitude: signLng, latitude: signLat } = await getPosition()
      const params = { signLng, signLat, opuserid: context.user.id }
      const near = await unrefusedBare<Channel[]>({
        method: 'get',
        url: '/xunshi/getTongdaoXunShiListForRenwu',
        params,
      })
      tongdaoList.value = asList(near)
      item.tongdaoList = tongdaoList.value
      showNearest(point(signLng, signLat), point(near?.[0]?.signLng, near?.[0]?.signLat))
    }
    drawTongdaoPoint(map, tongdaoList.value)
  })
  /**
   * Zooms out until the nearest channel is in sight too. Up to about 1200 m it is in sight already. If it is more than
   * 4 km away, the map stays as it is, because it would have to hide the towers. It also stays if the user has moved it
   * or opened a window before the channels came, as may happen on a weak signal.
   */
  function showNearest(me?: Point, channel?: Point) {
    if (map.info || apart(firstCenter, map.center) > 1) return
    const metres = me && channel ? apart(me, channel) : 0
    if (metres > 1200 && metres < 4000) map.fit([me!, channel!], 100)
  }
  checkInsEndWithDay(() => tongdaoList.value)
  /** Opens the check-in of a channel with the list's own row, not a copy: the check-in notes the visit in it. */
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
