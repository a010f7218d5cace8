import { atRest } from '@/core/version'
import { isOutdated } from '@/plugins/keptFiles'
import type { Commands } from '.'
import { isRecording } from './track'

/** Ends when a release has taken over, or has turned out not to be there whole. */
async function arrival(worker: ServiceWorker) {
  while (!['activated', 'redundant'].includes(worker.state)) {
    // it takes over by itself, but the browser sometimes forgets that
    if (worker.state === 'installed') worker.postMessage('take over')
    await new Promise(resolve => setTimeout(resolve, 1000))
  }
}

/** The hot update service: the service worker fetches a release, and whichever page is loaded after that has it. */
export const commands: Commands = {
  async 'HotCodePush fetchUpdate'() {
    const registration = await navigator.serviceWorker?.getRegistration()
    await registration?.update()
    const coming = registration?.installing ?? registration?.waiting
    if (coming) await arrival(coming)
    // the next return to the app asks again
    if (!isOutdated() || !atRest() || isRecording()) throw new Error('nothing new, or not now')
  },
  // the words that announce the restart cover the screen until then
  'HotCodePush installUpdate': () => void setTimeout(() => location.reload(), 800),
}
