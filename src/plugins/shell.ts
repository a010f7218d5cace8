import { command } from './command'
import { rethrowFault, phone } from './phone'

/** Generation of the shell, "V4" or "V5". */
export const getSdkVersion = () => command<string>('getSdkVersion')
export const setTextScale = (percent: number | string) => command<string>('25', percent)
export const vibrateNative = (ms: number) => command(9, Number(ms))
export const offlineHomeOpened = () => command('12', '0')

/** Writes a small file that the native side reads: the server's address, the user. It always takes five values. */
export const saveUserInfo = (file: 'serverinfo' | 'userinfo', ...values: string[]) =>
  phone.exec('SaveUserInfo', 'coolMethod', [file, ...values, ...Array(5 - values.length)])

/** The phone's file chooser; returns the local path of the file, nothing when none was chosen. */
export const chooseFile = async () =>
  ((await phone.exec('TaskLocation', 'coolMethod', ['fileChoose']).catch(rethrowFault)) as string) || undefined
