import { reactive, ref } from 'vue'
import { busy, loading as whileLoading, openPopup, showToastTop } from '@/core/feedback'
import { httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { getUnitId } from '@/core/roles'
import { whenOutdated } from '@/core/renewal'
import { towersAround } from '@/domain/maps/towers'
import { staffOfProvince } from '@/domain/towers/navigation'
import { loadOnce } from '@/kit/load'
import { pickOne } from '@/kit/pick/pickRows'
import type { City } from './assumed'
import { board, getUserPositonNums } from './board'
import { province } from './editions'
import type { BoardItem } from './staff'

export type CityChoice = City & { selected: boolean }
type Counts = { offlineNums?: number | string }

/** The province's board: who is online in which cities, and any tower with its figures. */
export function position_shenjiCtrl({ item }: { item: BoardItem }) {
  const { map, staff, towers, addMapPlacemark, nearby, getMyPosition } = board(item, province)

  const userPositonNums = reactive<Counts & { onlineNums?: number }>({})
  /** Whose offline staff was counted last: that of all cities, or of those that the user has chosen. */
  let counted: Params = { unitId: getUnitId(), shenjiFlag: 1 }
  let hasChosen = false
  /** Counts the staff online and offline. */
  async function initUser() {
    const answer = await getUserPositonNums<Counts>(counted)
    // cities may have been chosen meanwhile
    if (answer && userPositonNums.onlineNums === undefined)
      Object.assign(userPositonNums, answer.t, { onlineNums: asList(item.users).length })
  }
  void initUser()
  whenOutdated(async () => {
    const users = await staffOfProvince()
    staff.renew(users)
    userPositonNums.onlineNums = hasChosen ? staff.count() : users.length
    const asked = counted
    const answer = await getUserPositonNums<Counts>(asked, 300_000)
    if (answer && asked === counted) userPositonNums.offlineNums = answer.t?.offlineNums
  })

  /** Adds the towers around the user to those that the board was opened with. */
  async function remakeTowerIcon() {
    towers.draw(asList(await towersAround(item.position.lontitude, item.position.latitude, { taskFlag: 1 })))
  }
  towers.draw(asList(item.towers))
  const loading = loadOnce(() => Promise.all([addMapPlacemark(), remakeTowerIcon()]))

  /** The cities with their ticks. These stay, also when the user closes the sheet without confirming. */
  let citys: CityChoice[] | undefined
  async function showCitysSelect() {
    if (!citys) {
      const what = { method: 'get', url: '/bas/findCitysBySheng', timeout: 30_000 } as const
      const answer = await whileLoading(() => httpBare<City[]>(what))
      if (answer) citys = reactive(asList(answer).map(city => ({ ...city, selected: true })))
    }
    if (await openPopup<true>(() => import('./CitySheet.vue'), { citys: citys ?? [] })) await submit()
  }
  async function submit() {
    const selected = asList(citys).filter(city => city.selected)
    const ids = selected.map(({ id }) => String(id))
    if (!ids.length) return showToastTop('请选择至少一个地市')
    userPositonNums.onlineNums = staff.show(person => ids.includes(String(person.companyId)))
    // the number shown until now is that of the cities chosen before
    userPositonNums.offlineNums = undefined
    counted = { id: ids.map(id => `${id},`).join(''), shenjiFlag: 1 }
    hasChosen = true
    const answer = await busy('加载中...', () => getUserPositonNums<Counts>(counted, 300_000))
    if (answer) userPositonNums.offlineNums = answer.t?.offlineNums
  }

  /** The user picks a person, and the map shows him. */
  async function getUserPosition() {
    const person = await pickOne({
      title: '在线人员',
      rows: staff.shown(),
      label: ({ empName }) => empName,
      note: ({ xxdz, addr }) => xxdz ?? addr,
    })
    const mark = person && staff.find(person.id)?.mark
    if (!mark) return
    map.moveTo(mark.at, 14)
    map.tapped(mark)
    await nearby(mark.at)
  }

  const searchText = ref('')
  const serchTowers = () => towers.serchTowers(searchText.value)
  return { map, loading, userPositonNums, showCitysSelect, getUserPosition, getMyPosition, searchText, serchTowers }
}
