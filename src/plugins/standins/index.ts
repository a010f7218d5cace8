import { toast } from '@/core/feedback'

/**
 * What stands in for the platform's native services in a browser. Each does the job as far as a browser can; what only
 * a phone can do is said to the user. A command is looked up by its type, another service by its name and action.
 */
type Command = (...args: any[]) => unknown
export type Commands = Record<string, Command>

const commands: Commands = {
  '57': () => 'ok',
  '56': () => 'ok',
  getSdkVersion: () => 'V5',
  'SaveUserInfo coolMethod': () => 'ok',
}

export async function standIn(service: string, action: string, args: unknown[]) {
  const isCommand = service === 'TakePhotoPlugin'
  const run = commands[isCommand ? String(args[0]) : `${service} ${action}`]
  if (run) return run(...(isCommand ? args.slice(1) : args))
  toast('此功能需要在手机客户端中使用', 'middle')
  throw new Error(`only on the phone: ${service} ${action} ${String(args[0])}`)
}
