import { Capacitor, CapacitorHttp, type HttpOptions } from '@capacitor/core'
import { version } from '../../package.json'

/** A position as the phone measures it, in degrees of GPS. */
export interface Fix {
  latitude: number
  longitude: number
  altitude: number | null
  accuracy?: number
  heading?: number | null
  speed?: number | null
}

type Exec = (service: string, action: string, args: unknown[]) => Promise<any>
interface Cordova {
  exec(
    ok: (answer: unknown) => void,
    no: (failure: unknown) => void,
    service: string,
    action: string,
    args: unknown[],
  ): void
  InAppBrowser?: { open(url: string, target: string, options: string): InAppPage }
}
interface InAppPage {
  addEventListener(event: 'loadstart', tell: (event: { url: string }) => void): void
  close(): void
}
const cordova = () => (globalThis as { cordova?: Cordova }).cordova
/** What the bridge itself answers when the shell has no such service, or the service no such action. */
const isLacking = (failure: unknown) => /^(class not found|invalid action)$/i.test(String(failure))

/**
 * Whether the fix may be more than a kilometre off: it then says no more than the district. The phone gives no better
 * one where its user allows only the approximate position, and often begins with such a fix while it looks for
 * satellites.
 */
const isApproximate = ({ accuracy = 0 }: Pick<Fix, 'accuracy'>) => accuracy > 1000
/** Whether the fix may be more than 100 metres off: the user may stand at the next tower. */
export const isRough = ({ accuracy = 0 }: Pick<Fix, 'accuracy'>) => accuracy > 100
/** How long an exact fix may take to follow a rough one. */
const untilExact = 5000
/** How far the fix may be off, in metres. The shell's own provider may give it as text. */
const errorOf = ({ accuracy }: Pick<Fix, 'accuracy'>) => Number(accuracy ?? 0)
const isBetter = (fix: Pick<Fix, 'accuracy'>, other: Pick<Fix, 'accuracy'>) => errorOf(fix) < errorOf(other)
const wait = (ms: number) => new Promise<undefined>(resolve => setTimeout(resolve, ms))
/**
 * The fix, or a better one if there is one after some seconds: a rough fix is often the first of several. Waits for
 * `untilExact`, and then asks `latest`, which has the same time to answer.
 */
export async function orBetter<F extends Pick<Fix, 'accuracy'>>(fix: F, latest: () => Promise<F> | F | undefined) {
  await wait(untilExact)
  const next = await Promise.race([latest(), wait(untilExact)])
  return next && isBetter(next, fix) ? next : fix
}
/** A place that is only approximate serves nobody who checks in, and a record would get a wrong one. */
export function refuseApproximate(fix: Pick<Fix, 'accuracy'>) {
  if (isApproximate(fix)) throw new Error('定位误差过大，请在手机设置中允许精确定位，或到开阔处重试')
}

/** The last fix of the running watches, and when it came. */
let lastSeen: { fix: Fix; at: number } | undefined
/** A rough fix does not take the place of a better one for ten seconds. */
function noteSeen(fix: Fix) {
  const isLastBetter = !!lastSeen && isRough(fix) && isBetter(lastSeen.fix, fix)
  if (isLastBetter && Date.now() - lastSeen!.at <= 10_000) return
  lastSeen = { fix, at: Date.now() }
}
interface Watch {
  id?: number
  tell: (fix: Fix) => void
}
const watches = new Set<Watch>()
/** Told of each fix that is not approximate, from any watch. */
const waiting = new Set<(fix: Fix) => void>()
function start(watch: Watch) {
  watch.id = navigator.geolocation?.watchPosition(
    position => {
      const fix = plainFix(position)
      noteSeen(fix)
      // it would lead the user, or place his photo, kilometres away
      if (isApproximate(fix)) return
      for (const tell of waiting) tell(fix)
      watch.tell(fix)
    },
    () => (lastSeen = undefined),
    { enableHighAccuracy: true },
  )
}
function stop({ id }: Watch) {
  if (id !== undefined) navigator.geolocation?.clearWatch(id)
}
/** While a phone was put away, its user may have driven on: the watches are begun anew, and say where he is now. */
let isPutAway = false
document.addEventListener('visibilitychange', () => {
  const wasPutAway = isPutAway
  isPutAway = document.visibilityState !== 'visible'
  if (!wasPutAway || isPutAway) return
  lastSeen = undefined
  watches.forEach(stop)
  watches.forEach(start)
})

const requestedFix = () =>
  new Promise<Fix>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(
      position => resolve(plainFix(position)),
      ({ code }) => reject(new Error(noFix[code])),
      { enableHighAccuracy: true, timeout: 20_000, maximumAge: 0 },
    ),
  )
/** Settles with the next fix of the running watches. A poor one waits some seconds in `improve`. */
const nextWatched = (improve: (fix: Fix) => Promise<Fix>) =>
  new Promise<Fix>(resolve => {
    async function tell(fix: Fix) {
      // stays in `waiting` while `improve` holds back a poor fix: if a good one comes, this runs again and resolves
      // first
      resolve(await improve(fix))
      waiting.delete(tell)
    }
    waiting.add(tell)
  })
/**
 * While a watch runs, browsers hold a new request back until the phone moves; somebody who stands still is where the
 * watch has seen him last. So whichever comes first is taken: the requested fix, the watch's next one, or after a
 * moment its last one. If that fix `isPoor`, a better one has some seconds to come.
 */
function latestFix(isPoor: typeof isRough) {
  const requested = requestedFix()
  if (!watches.size) return requested
  const improve = async (fix: Fix) => (isPoor(fix) ? orBetter(fix, () => lastSeen?.fix) : fix)
  const candidates = [requested.then(improve), nextWatched(improve)]
  if (lastSeen) {
    const { fix: last, at } = lastSeen
    // the older the last fix, the more time a new one gets to come
    const patience = Date.now() - at < 5000 ? 700 : 3000
    candidates.push(isPoor(last) ? improve(last) : wait(patience).then(() => last))
  }
  return Promise.race(candidates)
}

const inShell = () => Capacitor.isNativePlatform()
const userAgent = () => navigator.userAgent

/** A service could not do its work; the message is for the user. */
export class PhoneFault extends Error {}
/**
 * For `.catch(rethrowFault)`, after the phone has opened something over the client: a camera, the gallery of
 * `choosePhoto`, a scanner, the flight app. When the user closes it, it may answer as if it had failed, and that is let
 * pass. A `PhoneFault` is thrown again, as the user has to be told.
 */
export function rethrowFault(failure: unknown): undefined {
  if (failure instanceof PhoneFault) throw failure
}
/** For `import(...).catch(notLoaded)`: code that is fetched when it is first needed could not be had. */
export function notLoaded(cause: unknown): never {
  throw new PhoneFault('此功能加载失败，请检查网络后重新打开应用', { cause })
}

/**
 * What the client asks of the phone goes through this object, except for files (see `files.ts`): in the app it is the
 * shell, in a browser the browser's own services and our stand-ins, in tests a script (`phone.exec = ...`).
 */
export const phone = {
  inShell,
  isAndroid: () => /android/i.test(userAgent()),
  isIos: () => /iphone|ipad/i.test(userAgent()),

  /** What serves in a browser, and in a shell that lacks a service. The application hands it over when it starts. */
  standIn: (async (service, action) => {
    throw new Error(`nothing stands in for ${service} ${action}`)
  }) as Exec,

  /** A call of one of the platform's own native services, by service name, action and argument list. */
  exec: (async (service, action, args): Promise<unknown> => {
    const native = cordova()
    // sound is recorded by the web view itself, in the app too
    if (!native || service === 'Recorder') return phone.standIn(service, action, args)
    try {
      return await new Promise((ok, no) => native.exec(ok, no, service, action, args))
    } catch (failure) {
      if (!isLacking(failure)) throw failure
      return phone.standIn(service, action, args)
    }
  }) as Exec,

  /** The shell's own HTTP client. */
  request: (options: HttpOptions) => CapacitorHttp.request(options),

  /** True without any network. */
  isCutOff: () => !navigator.onLine,
  /** "none", "2g", "3g", "4g" or "wifi", as far as the web view knows. */
  networkType(): string {
    if (phone.isCutOff()) return 'none'
    const connection = (navigator as { connection?: { type?: string; effectiveType?: string } }).connection
    if (connection?.type === 'wifi') return 'wifi'
    return connection?.effectiveType?.replace('slow-', '') ?? 'wifi'
  },
  onNetwork(tell: (online: boolean) => void) {
    addEventListener('online', () => tell(true))
    addEventListener('offline', () => tell(false))
  },

  /** Called on every return to the foreground, with the milliseconds that the user was away. */
  onResume(tell: (away?: number) => void) {
    // not `performance.now()`, which may stand still while the phone sleeps
    let leftAt = Date.now()
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'visible') tell(Date.now() - leftAt)
      else leftAt = Date.now()
    })
  },

  /**
   * One current position. `approximate` allows one that is more than a kilometre off, which fails otherwise. `exact`
   * waits some seconds for a better one if it is more than 100 metres off, provided that a watch is running.
   */
  async fix({ approximate = false, exact = false } = {}) {
    const fix = await latestFix(exact ? isRough : isApproximate)
    if (!approximate) refuseApproximate(fix)
    return fix
  },
  /** Reports each new position that is not approximate, until the returned function is called. */
  watchFix(tell: (fix: Fix) => void) {
    const watch: Watch = { tell }
    watches.add(watch)
    start(watch)
    return () => {
      watches.delete(watch)
      stop(watch)
    }
  },

  async deviceId() {
    const { Device } = await import('@capacitor/device')
    return (await Device.getId()).identifier
  },
  async appVersion(): Promise<string> {
    if (!inShell()) return version
    const { App } = await import('@capacitor/app')
    return (await App.getInfo()).version
  },
  async exitApp() {
    const { App } = await import('@capacitor/app')
    await App.exitApp().catch(() => close())
  },
  async onBackButton(tell: () => void) {
    if (!inShell()) return
    const { App } = await import('@capacitor/app')
    await App.addListener('backButton', tell)
  },

  dial: (number: string) => void location.assign(`tel:${number}`),
  sms: (number: string) => void location.assign(`sms:${number}`),
  /**
   * Opens a page inside the client, or `outside` in the phone's browser; in a browser always in a new tab. Where the
   * shell has the `InAppBrowser`, the page closes by itself when it goes on to an address that contains `closeAt`.
   */
  async browse(url: string, outside = false, closeAt?: string) {
    const page = outside || !closeAt ? undefined : cordova()?.InAppBrowser?.open(url, '_blank', 'location=no')
    if (page) {
      page.addEventListener('loadstart', event => {
        if (event.url.includes(closeAt!)) page.close()
      })
      return
    }
    if (outside || !inShell()) {
      open(url, '_blank', 'noopener')
      return
    }
    const { Browser } = await import('@capacitor/browser')
    await Browser.open({ url })
  },
  vibrate: (ms: number) => void navigator.vibrate?.(ms),
  /** Ends when the sound does, or is cut short through `stop`. */
  async play(address: string, stop?: AbortSignal) {
    const audio = new Audio(address)
    await audio.play()
    return new Promise<void>((resolve, reject) => {
      function cut() {
        audio.pause()
        resolve()
      }
      if (stop?.aborted) cut()
      stop?.addEventListener('abort', cut)
      audio.onended = () => resolve()
      audio.onerror = () => reject(new Error('cannot play'))
    })
  },
}

/** Why there is no position, by the browser's code: its own words are English. */
const noFix: Record<number, string> = {
  1: '没有定位权限，请在手机设置中允许定位',
  2: '无法获取位置，请确认已开启定位',
  3: '定位超时，请到开阔处重试',
}
const plainFix = ({ coords }: GeolocationPosition): Fix => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  altitude: coords.altitude,
  accuracy: coords.accuracy,
  heading: coords.heading,
  speed: coords.speed,
})
