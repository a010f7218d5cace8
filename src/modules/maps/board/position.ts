import { computed } from 'vue'
import { openPopup, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import type { Staff } from '@/domain/maps/staff'
import { staffOfUnit } from '@/domain/towers/navigation'
import type { Line } from '@/domain/towers/records'
import { loadOnce } from '@/kit/load'
import { type MapLayer, type Point, point } from '@/kit/map/map'
import { askTower } from '../shared/towerSearch'
import { offline } from './assumed'
import { board } from './board'
import { city } from './editions'
import { type Hospital, hospitalList } from './hospitals'
import { lineChoice } from './lines'
import { markActions } from './markActions'
import { dangerMark } from './marks'
import { boardMenus } from './menus'
import { officeFilter } from './offices'
import { oneKeySignIn } from './oneKey'
import type { BoardItem } from './staff'
import { staffList } from './staffList'

/** The city's board: where the unit's staff are, what is around them, and the work that begins at a mark. */
export function positionCtrl({ item }: { item: BoardItem }) {
  const common = board(item, city, () => showMenuList())
  const { map, panel, staff, towers } = common
  const { recount, ...offices } = officeFilter(staff, asList(item.users).length)
  const loading = loadOnce(() =>
    Promise.all([common.addMapPlacemark(), common.addMapDangermark((danger, id) => dangerMark(map, danger, id))]),
  )
  void common.nearby(map.center)
  whenOutdated(async () => {
    const users = await staffOfUnit()
    staff.renew(users)
    await recount(users.length)
  })

  const { menu, showMenuList, showStaffOf } = boardMenus(common)
  const actionsOf = markActions(common.showXunjianline)

  /** Moves the map to a person or a place that the user has searched for. The mark blinks, and its panel opens. */
  function locate(at: Point, layer: MapLayer | undefined, id: string) {
    showMenuList()
    // the panel opens first: the map then centres on the part that it leaves free
    if (layer && panel.open(layer.items.get(id))) panel.blink(layer, id)
    map.moveTo(at, 14)
  }

  async function gotoUser(type: 'online' | typeof offline) {
    const list = staffList(type, offices.currentOffice.value?.id)
    const title = type === offline ? '离线人员' : '在线人员'
    const person = await openPopup<Staff>(() => import('./StaffSheet.vue'), { title, list })
    if (!person) return
    panel.close()
    const at = point(person.lontitude, person.latitude)
    if (!at) return toast('该人员暂无定位')
    const layer = staff.find(person.id)?.layer
    if (layer) showStaffOf(layer)
    locate(at, layer, person.id)
    await common.nearby(at)
  }

  const { hospitalMarks, lists_hospital } = hospitalList(map)
  async function showYiyuanList() {
    void lists_hospital.restart()
    const hospital = await openPopup<Hospital>(() => import('./HospitalSheet.vue'), { list: lists_hospital })
    if (!hospital) return
    panel.close()
    common.withoutTowers()
    const at = point(hospital.longitudeGps, hospital.latitudeGps)
    if (at) locate(at, hospitalMarks, hospital.id)
    else toast('该医院没有坐标')
  }

  async function showLinesAction() {
    panel.close()
    const lines = await openPopup<Line[]>(() => import('./LineSheet.vue'), { choice: lineChoice() })
    if (!lines) return
    common.switchTowers(true)
    await towers.showLines(lines)
  }

  async function showTowerAction() {
    // 'bottom' is where a toast says that no tower was found
    const tower = await askTower('bottom')
    if (!tower) return
    panel.close()
    common.switchTowers(true)
    const at = towers.showTower(tower)
    if (at) await common.nearby(at)
  }

  return {
    map,
    loading,
    ...offices,
    ...oneKeySignIn(),
    menu,
    showMenuList,
    thisMark: panel.thisMark,
    actions: computed(() => (panel.thisMark.value ? actionsOf(panel.thisMark.value) : [])),
    closePanel: panel.close,
    getMyPosition: common.getMyPosition,
    gotoUser,
    showYiyuanList,
    showLinesAction,
    showTowerAction,
  }
}
