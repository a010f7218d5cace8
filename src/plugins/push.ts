import { phone } from './phone'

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
  const shell = window as any
  shell.plugins ??= {}
  shell.plugins.takephotoPlugin ??= { exitLogin() {} } // the native side may call it
  shell.plugins.mPushPlugin = { ...shell.plugins.mPushPlugin, ...hooks }
}
