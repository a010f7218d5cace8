import { toast } from '@/core/feedback'
import { notLoaded, phone } from '@/plugins/phone'

/**
 * What stands in for the platform's native services, in a browser and in a shell that lacks one. Each does the job as
 * far as a browser can; what only a phone can do is said to the user. A command is looked up by its type, another
 * service by its name and action. What a number means is shown by the function in `src/plugins` that sends it: "25" is
 * `setTextScale`.
 */
export type Commands = Record<string, (...args: any[]) => unknown>

const services: [load: () => Promise<{ commands: Commands }>, ...names: string[]][] = [
  [() => import('./camera'), 'takePhoto', 'choosePhoto', '10', 'Camera takePicture', 'Camera recordVideo'],
  [() => import('./photos'), 'editPhoto', 'picZoom', 'base64Str'],
  [() => import('./sound'), '16', 'Recorder start'],
  [() => import('./track'), '18'],
  [() => import('./place'), '1', '2', '3', 'LocationProvider getPosition'],
  [() => import('./face'), '15'],
  [() => import('./share'), '20', '99', '170'],
  [() => import('./push'), 'MPushToast bind'],
  [() => import('./storage'), 'TaskLocation coolMethod', 'SaveUserInfo coolMethod'],
  [
    () => import('./drone'),
    '22',
    '22-1',
    '23',
    '33',
    '188DF',
    '888888',
    'clearInvalidImg',
    '250',
    'df66',
    'luping88',
    'getDjiAccount',
    'switchAccount',
  ],
  [() => import('./scanner'), 'BarcodeScanner scan'],
  [() => import('./call'), '13'],
  [() => import('./stream'), 'StreamPlayer play'],
  [() => import('./release'), 'HotCodePush fetchUpdate', 'HotCodePush installUpdate'],
]
const simple: Commands = {
  // vibrates
  '9': (ms: number) => phone.vibrate(ms),
  // the offline home has been opened
  '12': () => 'ok',
  // sets the size of the texts
  '25': (percent: number | string) => {
    document.documentElement.style.setProperty('--zoom', String(Number(percent) / 100))
    return 'ok'
  },
  // connects the VPN, and ends it
  '56': () => {
    toast('浏览器不能连接VPN，将直接访问服务器', 'top')
    return 'ok'
  },
  '57': () => 'ok',
  // the client then opens the database that it has in a browser
  'Database open': () => 'no such service',
  getSdkVersion: () => 'V5',
  downloadType: () => 'ok',
}

export async function standIn(service: string, action: string, args: unknown[]) {
  const isCommand = service === 'TakePhotoPlugin'
  const name = isCommand ? String(args[0]) : `${service} ${action}`
  const load = services.find(([, ...names]) => names.includes(name))?.[0]
  const commands = load ? (await load().catch(notLoaded)).commands : simple
  const run = commands[name]
  if (run) return run(...(isCommand ? args.slice(1) : args))
  toast('此功能需要在手机客户端中使用', 'middle')
  throw new Error(`only on the phone: ${name}`)
}
