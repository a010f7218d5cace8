// Starts the client without a network in a browser. It answers with the client's own files and with nothing else:
// requests to servers, and `installation.json`, pass it by. (JavaScript, as a worker's types clash with a page's.)
import { PrecacheController } from 'workbox-precaching'

const files = new PrecacheController()
// the build writes its list of files here
files.addToCacheList(self.__WB_MANIFEST)
const { scope } = registration

// a release takes over once all its files are here; the pages that are open go on with the files of their own
addEventListener('install', event => event.waitUntil(files.install(event).then(() => skipWaiting())))
// a page that waits for the release asks for that again
addEventListener('message', () => skipWaiting())
addEventListener('activate', event => event.waitUntil(clients.claim()))

addEventListener('fetch', event => {
  const { request } = event
  if (request.method !== 'GET') return
  const { origin, pathname } = new URL(request.url)
  if (request.mode === 'navigate' && [scope, `${scope}index.html`].includes(origin + pathname))
    return event.respondWith(openClient(event))
  // a page that was open before an update goes on with its own assets, which the new list does not name
  const key = files.getCacheKeyForURL(request.url) ?? (request.url.startsWith(`${scope}assets/`) && request.url)
  if (key) event.respondWith(caches.match(key, { ignoreVary: true }).then(kept => kept ?? fetch(request)))
})

async function openClient(event) {
  const { request } = event
  const kept = await files.matchPrecache('index.html')
  if (!kept) return fetch(request)
  event.waitUntil(dropEarlierReleases(event))
  // an address with a query is the server's to answer, as long as it can be reached
  return new URL(request.url).search ? fetch(request).catch(() => kept) : kept
}

/** Their files go when the page that has just been opened is the only one, and no newer release is arriving. */
async function dropEarlierReleases(event) {
  const opened = await clients.get(event.resultingClientId)
  const pages = await clients.matchAll({ includeUncontrolled: true })
  if (!opened || pages.some(({ id }) => id !== opened.id) || registration.installing || registration.waiting) return
  await files.activate(event)
}
