import { phone } from './phone'

/** Writes a small file that the native side reads: the server's address, the user. */
export const saveUserInfo = (file: 'serverinfo' | 'userinfo', ...values: string[]) =>
  phone.exec('SaveUserInfo', 'coolMethod', [file, ...values, ...Array(5 - values.length)])

/** The phone's file chooser; answers the local path of the file, nothing when none was chosen. */
export const chooseFile = async () =>
  ((await phone.exec('TaskLocation', 'coolMethod', ['fileChoose'])) as string) || undefined

/** The push channel. */
export const push = {
  bind: (name: string, server: string) => phone.exec('MPushToast', 'bind', [name, server]),
  send: (text: string) => phone.exec('MPushToast', 'send', [text, text.length]),
  openActivity: () => phone.exec('MPushToast', 'openActivity', []),
}

/** What the native side calls in the client; the start routine puts its own functions here. */
export interface NativeHooks {
  openNotificationInAndroidCallback(data: unknown): void
  receiveNotificationInAndroidCallback(data: unknown): void
}
export function offerHooks(hooks: NativeHooks) {
  const plugins = ((window as any).plugins ??= {})
  plugins.takephotoPlugin ??= { exitLogin() {} }
  plugins.mPushPlugin = { ...plugins.mPushPlugin, ...hooks }
}
