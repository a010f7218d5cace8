import { isRough, orBetter, phone, refuseApproximate, type Fix } from '@/plugins/phone'
import { context, keptAtLogout } from './context'
import { uriText } from './decodedTwice'
import { alert, once } from './feedback'
import { http, httpBare, ok, RequestFailed } from './http'
import { worksOffline } from './offlineMode'
import { isRenewing } from './renewal'
import { resumes, screenEvent, stack } from './screens'

/**
 * A position as all requests and screens know it. `lontitude` is spelled so everywhere. Three datums occur: GPS as the
 * phone measures it, `baidu` as the map service and the navigation use it, and `google`, the national one.
 */
export interface Position {
  latitude: string | number
  lontitude: string | number
  altitude?: string | number
  /** Metres by which a fix of the phone itself may be wrong. */
  accuracy?: number
  baidujd?: string | number
  baiduwd?: string | number
  googlejd?: string | number
  googlewd?: string | number
  addr?: string
  province?: string
  city?: string
  district?: string
  time?: string
  /** How the position was found, and from which source: "1" for a fix of the phone itself. */
  dwfs?: string
  dwjk?: string
}
/** False when a fix has no usable longitude; most callers then show `noPositionText`. */
export const checkPosition = (longitude: unknown) =>
  Math.abs(Number(longitude)) > 0.001 && Math.abs(Number(longitude)) <= 180
export const noPositionText = '无法获取到位置信息,请查看手机系统设置中对Orvane的定位权限是否开启?'
export const moves = screenEvent<[Position]>()
/**
 * Runs with the phone's new positions while this screen is in front. Rough ones are left out, and those that are
 * overtaken while an earlier one is being completed.
 */
export const onMoved = moves.on

declare module './context' {
  interface Context {
    /** The last position the phone has reported, for any screen to show. */
    lastPosition?: Position
    /** True while a new upload of the position may start. */
    canUploadDwjl?: boolean
  }
}
keptAtLogout('lastPosition', 'canUploadDwjl')

/** No fix could be had. The user has been told, unless it was asked for `quiet`. */
export class NoPosition extends RequestFailed {
  constructor(readonly reason: string) {
    super('position', 0, reason)
  }
}
async function failWith(reason: string, quiet = false): Promise<never> {
  if (!quiet) void alert('实时定位', reason)
  throw new NoPosition(reason)
}

/** Takes one fix. On Android the shell's own provider gives the full record, elsewhere the server completes it. */
export async function getPosition({
  /** No alert on failure. For what was not caused by a tap: the default while screens renew themselves on a return. */
  quiet = resumes.isTelling() || isRenewing(),
  /** Takes also a fix that may be over 1 km off, for a list that is only sorted by it. Nobody is checked in by one. */
  approximate = false,
  /** For a tower's own place: after a fix that `isRough`, over 100 m off, waits some seconds for a better one. */
  exact = false,
} = {}): Promise<Position> {
  const front = stack.at(-1)
  /** The user has gone on to a screen that may need no position. */
  const isUnheard = () => quiet || stack.at(-1) !== front
  if (phone.isAndroid()) {
    try {
      const position = await shellPosition()
      if (approximate) return position
      refuseApproximate(position)
      return exact && isRough(position)
        ? await orBetter(position, () => shellPosition().catch(() => position))
        : position
    } catch (failure) {
      return failWith(describe(failure), isUnheard())
    }
  }
  const fix = await phone
    .fix({ approximate, exact })
    .catch((failure: unknown) => failWith((failure as Error).message || '定位失败', isUnheard()))
  return completePosition(fix, isUnheard())
}
async function shellPosition(): Promise<Position> {
  const answer = await phone.exec('LocationProvider', 'getPosition', [])
  return typeof answer === 'string' ? JSON.parse(answer) : answer
}
/** The full record of a fix: the server adds the other datums and the address. */
export async function completePosition(
  { latitude, longitude: lontitude }: Pick<Fix, 'latitude' | 'longitude'>,
  quiet = false,
) {
  if (worksOffline()) return { latitude, lontitude, dwfs: '1', dwjk: '1' } satisfies Position
  const params = { lontitude, latitude }
  const answer = await http<Position>({ method: 'get', url: '/Location/getPosition', params, quiet })
  return ok(answer, '0') && answer.t ? answer.t : failWith('坐标转换异常', quiet)
}
/** The reason that the shell's provider gives, as a text or as JSON. */
function describe(failure: unknown) {
  const text = typeof failure === 'string' ? failure : ((failure as Error)?.message ?? '')
  try {
    return (JSON.parse(text) as { describe?: string }).describe || '定位失败'
  } catch {
    return text || '定位失败'
  }
}

let isFollowing = false
/**
 * Follows the phone from now on. The phone then asks its user whether the client may know the position, so this is for
 * after the login.
 */
export function followUser() {
  if (!isFollowing) phone.watchFix(moved)
  isFollowing = true
}
/** When the phone has reported its last fix that was not rough. */
let lastFixAt = 0
const isLastRecent = () => Date.now() - lastFixAt <= 60_000
/**
 * For the return to the app: the user may have driven on with the phone put away, and his next photo must not get the
 * place where he was before. A fix of the last minute stays: coming back from the camera is such a return too.
 */
export function forgetOldFix() {
  if (!isLastRecent()) context.lastPosition = undefined
}
/** The latest fix, until the screens that follow the user are told of it. */
let toTell: Fix | undefined
function moved(fix: Fix) {
  const { latitude, longitude: lontitude, altitude, accuracy } = fix
  if (isRough(fix) && context.lastPosition && isLastRecent()) return
  context.lastPosition = { latitude, lontitude, altitude: altitude ?? undefined, accuracy, dwfs: '1', dwjk: '1' }
  // a rough fix is only kept for photos: the screens that check in are not told
  if (isRough(fix)) return
  lastFixAt = Date.now()
  if (!moves.wanted()) return
  toTell = fix
  void tellFollowers()
}
/**
 * The screens that follow the user need the full record. The phone may report a fix each second. Only one is completed
 * at a time, and after it the latest: on a weak signal the user's own requests must get through. If a fix cannot be
 * completed, nobody is told of it.
 */
const tellFollowers = once(async () => {
  while (toTell) {
    const fix = toTell
    toTell = undefined
    const front = stack.at(-1)
    const full = await completePosition(fix, true).catch(() => undefined)
    if (full && stack.at(-1) === front) moves.tell(full)
  }
})

/** Tells the server where the user is. After a failure nothing is sent until the user comes back to the app. */
export async function uploadDw(mark: string) {
  if (!context.canUploadDwjl || phone.isCutOff()) return
  context.canUploadDwjl = false
  // quiet: the user has not asked for it
  const at = await getPosition({ quiet: true })
  const { user } = context
  await httpBare({
    method: 'post',
    url: '/Location/uploadimmediately',
    quiet: true,
    params: {
      userid: user.id,
      username: user.empName,
      groupid: user.office?.id,
      latitude: at.latitude,
      longitude: at.lontitude,
      altitude: at.altitude,
      jd_baidu: at.baidujd,
      wd_baidu: at.baiduwd,
      jd_google: at.googlejd,
      wd_google: at.googlewd,
      dwfs: at.dwfs,
      dwjk: at.dwjk,
      addr: at.addr,
      // the server decodes it twice, and the form encodes it only once
      dwbz: uriText(mark),
      // the server wants these named, and empty
      time: '',
      province: '',
      city: '',
      district: '',
    },
  })
  // not in a `finally`: after a failure `resumed` in start.ts allows the next upload
  context.canUploadDwjl = true
}
