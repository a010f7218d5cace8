import { Capacitor } from '@capacitor/core'
import { version } from '../../package.json'

/**
 * Everything the client asks of the phone goes through this one object: in the app it is the shell, in a browser the
 * browser's own services and our stand-ins, in tests a script (`phone.exec = ...`).
 */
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
}
const cordova = () => (globalThis as { cordova?: Cordova }).cordova

const inShell = () => Capacitor.isNativePlatform()
const userAgent = () => navigator.userAgent

export const phone = {
  inShell,
  isAndroid: () => /android/i.test(userAgent()),
  isIos: () => /iphone|ipad/i.test(userAgent()),

  /** A call of one of the platform's own native services, by service name, action and argument list. */
  exec: (async (service, action, args) => {
    const native = cordova()
    if (native) return new Promise((ok, no) => native.exec(ok, no, service, action, args))
    const { standIn } = await import('./standins')
    return standIn(service, action, args)
  }) as Exec,

  /** "none", "2g", "3g", "4g" or "wifi", as far as the web view knows. */
  networkType(): string {
    if (!navigator.onLine) return 'none'
    const connection = (navigator as { connection?: { type?: string; effectiveType?: string } }).connection
    if (connection?.type === 'wifi') return 'wifi'
    return connection?.effectiveType?.replace('slow-', '') ?? 'wifi'
  },
  onNetwork(tell: (online: boolean) => void) {
    addEventListener('online', () => tell(true))
    addEventListener('offline', () => tell(false))
  },

  /** Called on every return to the foreground. */
  onResume(tell: () => void) {
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && tell())
  },

  fix: () =>
    new Promise<Fix>((resolve, reject) =>
      navigator.geolocation.getCurrentPosition(at => resolve(plainFix(at)), reject, {
        enableHighAccuracy: true,
        timeout: 20_000,
        maximumAge: 0,
      }),
    ),
  /** Reports each new position until the returned function is called. */
  watchFix(tell: (fix: Fix) => void) {
    const id = navigator.geolocation?.watchPosition(
      at => tell(plainFix(at)),
      () => {},
      { enableHighAccuracy: true },
    )
    return () => navigator.geolocation?.clearWatch(id)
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
  async browse(url: string, outside = false) {
    if (outside || !inShell()) return void open(url, '_blank', 'noopener')
    const { Browser } = await import('@capacitor/browser')
    await Browser.open({ url })
  },
  vibrate: (ms: number) => void navigator.vibrate?.(ms),
  async play(address: string) {
    const audio = new Audio(address)
    await audio.play()
    return new Promise<void>((resolve, reject) => {
      audio.onended = () => resolve()
      audio.onerror = () => reject(new Error('cannot play'))
    })
  },
}

const plainFix = ({ coords }: GeolocationPosition): Fix => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  altitude: coords.altitude,
  accuracy: coords.accuracy,
  heading: coords.heading,
  speed: coords.speed,
})
