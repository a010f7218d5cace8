import { onScopeDispose, ref } from 'vue'
import { metresBetween } from '@/core/distance'
import { alert } from '@/core/feedback'
import { http, ok, type Params, tellRefused } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { getPosition } from '@/core/position'
import { peopleTracks } from '@/domain/maps/dayTrack'
import { surroundings } from '@/domain/maps/surroundings'
import { showWindow } from '@/domain/maps/windows'
import { createMap, type FieldMap, type Point, point } from '@/kit/map/map'
import type { Edition, Towers } from './editions'
import { markPanel } from './marks'
import { type BoardItem, boardStaff } from './staff'

/** The layers, the lowest first. A mark on a higher one covers those below, and is tapped first. */
const layerNames =
  'quyu_items guiji_items lines towers quexian_items yinhuan_items quzhong_items shudi_items zhuanye_items'

/**
 * Asks who is offline: a city's board is given these people, the province's only their number. Returns nothing when the
 * server refuses, which the user is told.
 */
export async function getUserPositonNums<T>(params: Params, timeout?: number) {
  const answer = await http<T | undefined>({ method: 'get', url: '/map/getUserPositonNums', params, timeout })
  if (ok(answer, '0')) return answer
  tellRefused(() => alert('位置看板', refusalOr(answer)))
}

/**
 * The position board: the staff, the towers around the middle of the map, areas and routes, and the way that one of the
 * staff has gone that day.
 */
export function board<T extends Towers>(item: BoardItem, edition: Edition<T>, onTap?: () => void) {
  const map: FieldMap = createMap({
    center: point(item.position.lontitude, item.position.latitude),
    zoom: edition.zoom,
    tapped(what, at) {
      onTap?.()
      if (!panel.open(what)) void showWindow(map, what, at)
    },
    rested,
  })
  for (const layer of layerNames.split(' ')) map.layer(layer)
  const panel = markPanel(map)
  const showXunjianline = peopleTracks(map, edition.playback)
  const staff = boardStaff(map, item, edition, showXunjianline)
  const towers = edition.towers(map)

  /** Whether the towers are switched on. */
  const lineDiv = ref(true)
  /** Whether a pan loads the towers around the new middle of the map. */
  let canDragFlag = true
  /** Loads these towers a second after the pan. */
  let waiting: ReturnType<typeof setTimeout> | undefined
  function stopWaiting() {
    clearTimeout(waiting)
    waiting = undefined
  }
  onScopeDispose(stopWaiting)

  async function nearby([x, y]: Point) {
    if (await towers.queryTowerByDrag({ x, y })) canDragFlag = true
  }
  /** Shows the towers only while the map is zoomed in: from afar they would hide it. */
  const followZoom = () => towers.marks.show(map.zoom > 13 && lineDiv.value)
  followZoom()

  let lastCenter = map.center
  function rested({ zoomed, byHand }: { zoomed: boolean; byHand: boolean }) {
    if (zoomed) followZoom()
    // the map also moves by itself, to lines that the user has chosen: no towers around them are loaded then
    const panned = byHand && metresBetween(lastCenter[1], lastCenter[0], map.center[1], map.center[0]) > 1
    lastCenter = map.center
    if (!panned || !canDragFlag || waiting) return
    waiting = setTimeout(() => {
      stopWaiting()
      void nearby(map.center)
    }, 1000)
  }

  /** Towers that are switched on are shown from afar too, until the next zoom. Pans then load more of them. */
  function switchTowers(on: boolean) {
    lineDiv.value = on
    towers.marks.show(on)
    if (on) canDragFlag = true
  }
  /** Hides the towers while the map shows something else, until the user asks for them again. */
  function withoutTowers() {
    switchTowers(false)
    stopWaiting()
    canDragFlag = false
  }

  async function getMyPosition() {
    canDragFlag = true
    const position = await getPosition()
    const at = point(position.lontitude, position.latitude)
    if (!at) return
    staff.moveMe(position)
    map.moveTo(at, 14)
    await nearby(at)
  }

  return {
    map,
    panel,
    staff,
    towers,
    lineDiv,
    nearby,
    switchTowers,
    withoutTowers,
    getMyPosition,
    showXunjianline,
    ...surroundings(map, item.position),
  }
}
