import { getUnitId } from '@/core/roles'
import { flight } from '@/plugins/flight'
import { navigate } from '@/plugins/navigate'
import { context } from '@/core/context'
import { busy, choose, showToastTop } from '@/core/feedback'
import { http, httpBare, type Params } from '@/core/http'
import { asList, setting } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { currentScreen, goto, switchTo } from '@/core/screens'
import { checkHaveGJDH } from '@/core/settings'
import type { Staff } from '@/domain/maps/staff'
import { unrefused } from '@/kit/load/unrefused'
import type { Channel, Degrees, MapTower, Tower } from './records'

/** A place in GPS coordinates. Those of the Chinese maps would lead up to a kilometre astray. */
export type Place = Pick<Tower, 'wdgps' | 'jdgps'>
/** The place of a point that is known on the Baidu map alone. */
export async function fromBaidu(latitude?: Degrees, longitude?: Degrees): Promise<Place> {
  if (!Number(latitude) || !Number(longitude)) return {}
  const { default: gcoord } = await import('gcoord')
  const [lng, lat] = gcoord.transform([Number(longitude), Number(latitude)], gcoord.BD09, gcoord.WGS84)
  return { wdgps: lat.toFixed(7), jdgps: lng.toFixed(7) }
}
type Placed = Pick<Tower, 'wdgps' | 'jdgps' | 'latitudeBaidu' | 'longitudeBaidu'>
export const placeOf = async ({ wdgps, jdgps, latitudeBaidu, longitudeBaidu }: Placed): Promise<Place> =>
  Number(wdgps) && Number(jdgps) ? { wdgps, jdgps } : fromBaidu(latitudeBaidu, longitudeBaidu)

/** Hands a destination to the phone's navigation: "1" drive, "2" ride, "3" walk. */
export async function daohang(type: '1' | '2' | '3', { wdgps, jdgps }: Place, name: string) {
  if (!Number(wdgps) || !Number(jdgps)) return showToastTop('目的地没有坐标，无法导航')
  const params = { wdgps, jdgps }
  const at = await busy('加载中...', () =>
    httpBare<{ wdbaidu?: Degrees; jdbaidu?: Degrees }>({ method: 'get', url: '/bas/changeGpsToBaidu', params }),
  )
  if (!Number(at.wdbaidu) || !Number(at.jdbaidu)) return showToastTop('坐标转换失败，无法导航')
  context.isDaohang = true
  await navigate(type, `${at.wdbaidu},${at.jdbaidu}`, name)
}

/** The tower whose recorded special tracks the track viewer shows; `recordId` names one of them. */
export type TrackTarget = Partial<Pick<Tower, 'id' | 'towerName'>> & { recordId?: string }
/**
 * Asks how the user wants to travel and leads the way; `special` is the tower when somebody has recorded a special
 * track that leads to it.
 */
export async function travelSheet(to: Place, name: string, special?: TrackTarget) {
  const buttons = ['驾车', '骑行', '步行', ...(special ? ['特殊轨迹导航'] : [])].map(text => ({ text }))
  const way = await choose('出行方式', buttons)
  if (way === undefined) return
  if (way < 3) return daohang(String(way + 1) as '1' | '2' | '3', to, name)
  if (special) goto('guijishow', { root_guijiTower: special })
}

/** Opens the `travelSheet`, with the special track that leads to the tower or channel of that id, if there is one. */
export async function travelTo(to: Place, name: string, id = '') {
  await travelSheet(to, name, (await checkHaveGJDH(id)) ? { id, towerName: name } : undefined)
}

type PersonPosition = Position & {
  empName: string
  dwsj: Date
  mobileNumber?: string
  positionId?: string | number
}
async function userPosition(): Promise<PersonPosition> {
  const { empName, mobileNumber, positionId } = context.user
  return { ...(await getPosition()), empName, dwsj: new Date(), mobileNumber, positionId }
}
const whileLoading = (work: () => Promise<void>) => busy('加载中...', work)
async function onlineStaff(more: Params) {
  const params = { type: 'online', ...more }
  return asList(await unrefused<Staff[]>({ method: 'get', url: '/map/chooseuser', params, timeout: 60_000 }))
}
/** The staff that is online, for the board of the user's unit, or of the province. */
export const staffOfUnit = () =>
  onlineStaff({ unitId: getUnitId(), leaderGroupFlag: setting('leader_group') === true ? 1 : undefined })
export const staffOfProvince = () => onlineStaff({ shenjiFlag: 1 })

/** Opens the position board with the staff that is online. */
export const gotoPositon = () =>
  whileLoading(async () => {
    const position = await userPosition()
    const users = await staffOfUnit()
    // a dispatch ends by opening the board again, which takes the place of the one that it began on
    const open = currentScreen() === 'position' ? switchTo : goto
    open('position', { item: { position, towers: [], users } })
  })
/** The provincial position board. */
export const gotoPositon_shenji = () =>
  whileLoading(async () => {
    const { positionId: _, ...position } = await userPosition()
    goto('position_shenji', { item: { position, towers: [], users: await staffOfProvince() } })
  })

/** Opens the channel-patrol map: around a channel's sign point, or, from the bottom menu, around the user. */
export const gotoTdkh = (item?: Pick<Channel, 'signLng' | 'signLat'>, tongdaoList: Channel[] = [], open = goto) =>
  whileLoading(async () => {
    const user = await userPosition()
    const position = item
      ? { lontitude: item.signLng, latitude: item.signLat }
      : { lontitude: user.lontitude, latitude: user.latitude }
    const params = {
      longitudeBaidu: position.lontitude || user.lontitude,
      latitudeBaidu: position.latitude || user.latitude,
      userid: context.user.id,
      taskFlag: 1,
      tdkhFlag: 1,
    }
    const towers = asList(await unrefused<MapTower[]>({ method: 'get', url: '/map/chooseSignTower', params }))
    open('tongdaoXunshiMap', {
      item: { showBottom: !item, position, userPosition: user, towers, users: [], tongdaoList },
    })
  })

/** Opens the check-in for a tower picked on a map, going on with the user's open record there. */
export async function gotoZYQD(tower: Tower) {
  const params = { major: 2, id: tower.id, userid: context.user.id }
  const { t } = await busy('加载中...', () =>
    http<string>({ method: 'post', url: '/xunshi/getOpIdByTowerIdForZYXS', params }),
  )
  const qianDaoTowerParams = {
    ...tower,
    ...(t ? { opId: t } : { opstatus: '-1' }),
    major: '2',
    taskFlag: 0,
    fromOthers: '1',
  }
  goto('qianDao', { qianDaoTowerParams })
}

/** Pages of the shell itself, which menus open beside the client's own screens. */
const nativePages: Record<string, () => Promise<unknown>> = {
  async uavTongdao() {
    const params = { userId: context.user.id }
    const { t } = await http<object>({ method: 'get', url: '/passageway/getConfigure', params })
    await flight.channel({ ...t, type: 3 })
  },
  uavDangerPoint: () => flight.dangerPoints(context.user),
  uavScreenView: () => flight.screenRecording(context.user),
}
export const isNativePage = (page: string) => Object.hasOwn(nativePages, page)
export async function gotoNoHtml(page: string) {
  if (isNativePage(page)) await nativePages[page]()
}
