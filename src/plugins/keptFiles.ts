import { phone } from './phone'

/** Each open page of the client holds a share of this lock, so that the others can count them. */
export const pageLock = 'open page'

/**
 * A shell has the client's files on the phone. A browser keeps them through the service worker that the build writes
 * (vite.config.ts), and only for a secure address; `standins/release.ts` renews them.
 */
export const canKeepFiles = () => import.meta.env.PROD && !phone.inShell() && 'serviceWorker' in navigator

/** So long after the first screen the fetching begins: what that screen needs itself comes first. */
const headStart = 2000

/** Has the browser fetch and keep all files of the client, and asks it never to clear them or the records for room. */
export function keepFiles() {
  void navigator.locks?.request(pageLock, { mode: 'shared' }, () => new Promise(() => {}))
  async function fetchAll() {
    void navigator.storage?.persist?.()
    await navigator.serviceWorker.register('./sw.js').catch(failure => console.warn('files not kept', failure))
  }
  setTimeout(fetchAll, headStart)
  // what a lost connection has cut short goes on where it was
  phone.onNetwork(online => online && void fetchAll())
  phone.onResume(() => void (navigator.serviceWorker.controller || fetchAll()))
}
