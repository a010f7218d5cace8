import { phone } from './phone'

/** Milliseconds before the fetching begins: what the first screen needs itself comes first. */
const headStart = 2000

/** The service worker that has this page's release, once there is one. */
let ownWorker: ServiceWorker | null = null
/** True when a newer release is here, and loading the page anew would start it. */
export const isOutdated = () => !!ownWorker && ownWorker !== navigator.serviceWorker.controller

/**
 * Asks the browser, or the web view of a shell, never to clear the records for room. Then has a browser fetch and keep
 * all files of the client (`src/sw.js`); a shell has them on the phone anyway. Both need a secure address.
 */
export function keepFiles() {
  setTimeout(() => void navigator.storage?.persist?.(), headStart)
  const workers = navigator.serviceWorker
  if (!import.meta.env.PROD || phone.inShell() || !workers) return
  ownWorker = workers.controller
  workers.addEventListener('controllerchange', () => (ownWorker ??= workers.controller))

  const fetchAll = () => void workers.register('./sw.js').catch(failure => console.warn('files not kept', failure))
  setTimeout(fetchAll, headStart)
  function goOn() {
    // a fetch that a lost connection has cut short goes on where it was
    if (!ownWorker) fetchAll()
  }
  phone.onNetwork(online => {
    if (online) goOn()
  })
  phone.onResume(goOn)
}
