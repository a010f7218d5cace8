import { onLogout } from '@/core/context'
import type { NativeHooks } from '@/plugins/push'
import type { Commands } from '.'

let bound = new AbortController()
// what comes for a user who has left stays on the server for him
onLogout(() => bound.abort())

/**
 * The push channel of a phone is a connection of its own; a browser asks by HTTP instead. The server holds
 * `GET <address>?name=<login name>` until there are messages and answers them as a list; the demo's servers do.
 */
async function listen(name: string, server: string) {
  bound.abort()
  bound = new AbortController()
  const { signal } = bound
  let failures = 0
  while (!signal.aborted && failures < 5) {
    const messages: unknown = await fetch(`${server}?name=${encodeURIComponent(name)}`, { signal })
      .then(answer => (answer.ok ? answer.json() : undefined))
      .catch(() => undefined)
    if (signal.aborted) return
    if (Array.isArray(messages)) {
      failures = 0
      const { mPushPlugin } = (window as unknown as { plugins: { mPushPlugin: NativeHooks } }).plugins
      for (const message of messages) mPushPlugin.receiveNotificationInAndroidCallback(message)
    } else {
      failures++
      await new Promise(resolve => setTimeout(resolve, 10_000))
    }
  }
}

export const commands: Commands = {
  'MPushToast bind'(name: string, server: string) {
    if (/^https?:/.test(server)) void listen(name, server)
    return 'ok'
  },
}
