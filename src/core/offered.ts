import { files } from '@/plugins/files'
import { identifier, qavdb, type Value } from './database'
import { getPlatAreaList } from './deployments'
import { radians } from './distance'
import { fetchFile, lastPart, localCopy } from './downloads'
import { busy, notice, pick, toast } from './feedback'
import { httpBare } from './http'
import { installation } from './installation'
import { storedList } from './locals'
import { completePosition, type Position } from './position'
import type { UnitGroup } from './version'

// Services that the client offers and that none of its own screens calls yet: they stay for those that will.

/** The toast at the top, under its second name. */
export { showToastTop as showShortTop } from './feedback'

// ---- places ---------------------------------------------------------------------------------------------------

type Degrees = string | number
/** The texts are empty where there is no address: it is only an addition to what the caller does. */
async function addressOf(longitude: number, latitude: number): Promise<string[]> {
  const { isZhuanWang } = await installation()
  let place: Partial<Position> = {}
  if (!isZhuanWang) place = await completePosition({ longitude, latitude }, true).catch(() => ({}))
  return [place.addr, place.province, place.city, place.district].map(part => part ?? '')
}
/**
 * Finds the address of any place; `getPosition` gives only that of the phone's own place. On a private network there is
 * no public map service to ask.
 */
export const mapService = {
  /** Address, province, city and district of a point in the Baidu datum. */
  async getPositionStr(lng: Degrees, lat: Degrees) {
    const { default: gcoord } = await import('gcoord')
    const [longitude, latitude] = gcoord.transform([Number(lng), Number(lat)], gcoord.BD09, gcoord.WGS84)
    return addressOf(longitude, latitude)
  },
  /** The same for a GPS point. */
  getPositionByGpsStr: (lng: Degrees, lat: Degrees) => addressOf(Number(lng), Number(lat)),
}

/** Metres between two points of the Baidu datum, as its map service reckons them. */
export function getBaiDuDistance(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees) {
  const lat = (value: Degrees) => radians(Math.min(74, Math.max(-74, Number(value))))
  const between = radians(Number(lng2) - Number(lng1))
  const cosine =
    Math.sin(lat(lat1)) * Math.sin(lat(lat2)) + Math.cos(lat(lat1)) * Math.cos(lat(lat2)) * Math.cos(between)
  // rounding can carry the cosine of equal points past 1
  return 6370996.81 * Math.acos(Math.min(1, Math.max(-1, cosine)))
}

/** A country, province, city or town of the configuration file. */
interface Area {
  _name: string
  [level: string]: string | Area | Area[]
}
/** The areas that lie directly in one: all its members but the attributes, which begin with "_". */
const within = (area: Area) =>
  Object.entries(area).flatMap(([level, below]) => (level.startsWith('_') ? [] : (below as Area | Area[])))

/** Asks for province, city and town, as far down as the configuration knows them; returns their names. */
export async function pickArea(): Promise<string[] | undefined> {
  const names: string[] = []
  let areas = (((await getPlatAreaList()) ?? []) as Area[]).flatMap(within)
  while (areas.length) {
    const area = await pick(names.at(-1) ?? '选择地区', areas, area => area._name)
    if (!area) return
    names.push(area._name)
    areas = within(area)
  }
  return names
}

/** The towers that stand on the same structure. */
export const getTtshTower = <T = unknown[]>(id: string) =>
  httpBare<T>({ method: 'post', url: '/bas/getTtshTower', params: { id } })

/** The photo units below one entry of the stored tree, or the whole tree. */
export function getOffLinePzlist(): UnitGroup[]
export function getOffLinePzlist(id: string): object[]
export function getOffLinePzlist(id?: string) {
  const tree = storedList('offLinePzlist')
  if (id === undefined) return tree
  return tree.findLast(entry => String(entry.id) === String(id))?.childern ?? []
}

// ---- files and texts ------------------------------------------------------------------------------------------

/** Opens a picture in the phone's own viewer, from where it can be printed or sent on. */
export async function openPic(filePath: string, dir: string) {
  const path = await localCopy(filePath, `qav/Download/${lastPart(dir)}/image`).catch(() => undefined)
  if (!path) return toast('下载失败!', 'bottom')
  await files.open(path, 'image/jpeg').catch(() => toast('打开失败!', 'bottom'))
}

/** Downloads an installer into the app and hands it to the phone. `checkUpdate` leaves that to the phone's browser. */
export async function downApkUrl(address: string) {
  const hint = '若是当前下载速度慢或者下载不了,请联系管理员!'
  try {
    const installer = await busy(hint, progress =>
      fetchFile(address, share => progress.say(`${hint}\n已经下载：${Math.floor(share * 100)}%`)),
    )
    await files.open(await files.save('Download/qav.apk', installer, true), 'application/vnd.android.package-archive')
  } catch {
    await notice('下载失败', 3000)
  }
}

/** Sends a text to the speech service, which answers with a text. */
export const translate = (text: string) =>
  httpBare<{ text?: string }>({ method: 'post', url: '/iflytek/write', params: { content: text } })

// ---- the phone's database --------------------------------------------------------------------------------------

/** For a table that is made and dropped while the client runs. Those of the features are named once, by `table()`. */
export const dbService = {
  initDb: () => qavdb.open(),
  createTable: (name: string, columns: string) =>
    qavdb.run(`CREATE TABLE IF NOT EXISTS ${identifier(name)} (${columns})`),
  dropTable: (name: string) => qavdb.run(`DROP TABLE IF EXISTS ${identifier(name)}`),
  exebatchSql: (sql: string, params?: Value[]) => qavdb.run(sql, params),
}
