import { vibrateNative } from '@/plugins/shell'
import { phone } from '@/plugins/phone'
import { files } from '@/plugins/files'
import { context } from './context'
import { loading, pick } from './feedback'
import { http, httpBare, ok } from './http'
import { asList, setting } from './locals'

/** A dictionary item: the label is shown, the value stored. */
export interface DictItem {
  label: string
  value: string
}
/** The items of a dictionary; nothing when the server has none of that type. */
export async function getDict(type: string): Promise<DictItem[] | undefined> {
  const answer = await http<DictItem[]>({ method: 'get', url: '/user/getDictByType', params: { type } })
  return ok(answer, '0') ? asList(answer.t) : undefined
}
/** The label of a stored value. */
export async function getDictByValue(type: string, value: string) {
  const answer = await http<string>({ method: 'get', url: '/user/getDictByValue', params: { type, value } })
  return answer.t
}
/** Offers a dictionary in an action sheet; nothing when the user closed it or there is no such dictionary. */
export async function pickDict(type: string, title = '') {
  const items = await loading(() => getDict(type))
  return items && pick(title, items, item => item.label)
}

/** A role of the user. The smaller `dataScope`, the wider the data the role may see. */
export interface Role {
  enname: string
  dataScope?: string
}
export const storedRoles = () => asList(setting('user_roleList'))
/** 3 sees everything, 2 the team, 1 the user's own records. */
export function getQuanXian(): 1 | 2 | 3 {
  const scopes = storedRoles().flatMap(({ dataScope }) => (String(dataScope ?? '').trim() ? [Number(dataScope)] : []))
  if (scopes.some(scope => scope < 4)) return 3
  return scopes.some(scope => scope < 6) ? 2 : 1
}
const teamManagers = new Set(
  'yjzzr zrsh scjsk yjzr yjzfzr yjzjsy yjzmanager yjmanager npgly sdhgly c jksry jsy sssgly'.split(' '),
)
export const checkIsBanZuManager = () => storedRoles().some(role => teamManagers.has(role.enname))

/** The roles of a user; nothing when the server refuses. */
export async function getRoleList(userId: string, quiet = false): Promise<Role[] | undefined> {
  const params = { userId }
  const answer = await http<Role[]>({ method: 'get', url: '/user/getRoleList', params, timeout: 5000, quiet })
  return ok(answer, '0') ? asList(answer.t) : undefined
}
interface TowerOwner {
  ownerEmp?: { id: string; empName: string }
}
/** Those who look after a tower; nothing when the server refuses. */
export async function getTowerOwnerId(towerId: string): Promise<TowerOwner[] | undefined> {
  const params = { towerId, userId: context.user.id }
  const answer = await http<TowerOwner[]>({ method: 'get', url: '/user/getTowerOwnerId', params, timeout: 5000 })
  return ok(answer, '0') ? asList(answer.t) : undefined
}
export const getPositionId = () => String(context.user.positionId ?? '')
/** The unit whose staff the map screens show: the user's work team, else the company. */
export const getUnitId = () => context.user.office?.id ?? context.user.companyId ?? ''

/** For something that only accompanies the work (a sound, a count): when it fails, the work goes on. */
const unimportant = (work: Promise<unknown>): Promise<void> =>
  work.then(
    () => {},
    failure => console.warn(failure),
  )

/**
 * Keeps the server's to-do list up with a report or a review step. A risk has the `type` 1 and the `dangerType` 3. In
 * the O&M edition the `type` is 2, and the `dangerType` 1 for a hidden danger or 2 for a defect.
 */
export function updateBackLog(type: number, towerId: string, dangerType: number) {
  const params = { userId: context.user.id, type, towerId, dangerType }
  return unimportant(http({ method: 'post', url: '/backLog/updateBackLog', params }))
}

/** The raw value of a query parameter in an address. */
export function parameterForURL(url: string | undefined, name: string): string | undefined {
  if (!url) return
  const at = Math.max(url.indexOf(`&${name}=`), url.indexOf(`?${name}=`))
  if (at < 0) return
  const rest = url.slice(at + name.length + 2)
  const end = rest.includes('&') ? rest.indexOf('&') : rest.indexOf('#')
  return end < 0 ? rest : rest.slice(0, end)
}

export const isAndroid = () => phone.isAndroid()
/** False when a fix has no usable longitude; most callers then show `noPositionText`. */
export const checkPosition = (longitude: unknown) =>
  Math.abs(Number(longitude)) > 0.001 && Math.abs(Number(longitude)) <= 180
export const noPositionText = '无法获取到位置信息,请查看手机系统设置中对Orvane的定位权限是否开启?'

/** Deletes a local file; it does not matter when there is none. */
export const deleteFileByPath = (address: string) =>
  files.remove(address).catch(failure => console.warn('not deleted', address, failure))

export const callphone = (number: string) => phone.dial(number)

/** What the user has set for a kind of notice, by its code. */
export const openInform = async (code: string, userId: string) =>
  (await http<number | string>({ method: 'post', url: '/openInform', params: { code, userId } })).t

/** Vibrates when the user has it switched on. */
export const vibrate = (ms: number) => unimportant(askAndVibrate(ms))
async function askAndVibrate(ms: number) {
  const answer = await http<number>({ method: 'post', url: '/sys/shake', params: { userId: context.user.id } })
  if (ok(answer, 1) && String(answer.t) === '1') await vibrateNative(ms)
}
/** Speaks a text when the user has voice prompts switched on. */
export const playVoice = (text: string) => unimportant(askAndSpeak(text))
async function askAndSpeak(text: string) {
  const arePromptsOn = String(await openInform('YYTZTX', context.user.id)) === '0'
  if (!arePromptsOn) return
  const { url } = await httpBare<{ url?: string }>({ method: 'post', url: '/iflytek/speak', params: { content: text } })
  if (url) await phone.play(`${context.serverStaticUrl}/${url}`)
}

export const getVoltageLevelList = <T = DictItem[]>() =>
  httpBare<T>({ method: 'get', url: '/bas/getVoltageLevelList', timeout: 5000 })
