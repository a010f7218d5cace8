import { busy, feedback } from '@/core/feedback'
import { outbox } from '@/core/outbox'
import { stack } from '@/core/screens'
import { canKeepFiles, pageLock } from '@/plugins/keptFiles'
import type { Commands } from '.'
import { isRecording } from './track'

/**
 * The hot update service. The browser fetches a new release whole beside the old one, which goes on serving its open
 * pages. The new one takes over when they have all been closed, or from here, at a moment when nothing is lost by it.
 */
const registration = async () => (canKeepFiles() ? navigator.serviceWorker.getRegistration() : undefined)

const leaves = (worker: ServiceWorker, ...states: ServiceWorkerState[]) =>
  new Promise<void>(resolve => {
    const look = () => states.includes(worker.state) || resolve()
    worker.addEventListener('statechange', look)
    look()
  })

/** Only the first screen is open, in this one page, and nothing is being asked, sent or recorded. */
async function atRest() {
  const { held = [] } = await navigator.locks.query()
  const { questions, sheets, overlays, popups } = feedback
  return (
    held.filter(lock => lock.name === pageLock).length === 1 &&
    stack.length === 1 &&
    [questions, sheets, overlays, popups].every(list => !list.length) &&
    !outbox.entries.some(entry => entry.state === 'sending') &&
    !isRecording()
  )
}
async function mayTakeOver() {
  const kept = await registration()
  // a release that takes over clears out all files but its own, also those of a still newer one that is arriving
  return !!kept?.waiting && !kept.installing && (await atRest())
}

/** The old release's files go with this: the screen stays covered until the page has been loaded anew. */
async function takeOver(reloadAfter: number) {
  const next = (await registration())!.waiting!
  next.postMessage({ type: 'SKIP_WAITING' })
  await busy('正在更新...', 600_000, () => leaves(next, 'installed', 'activating'))
  setTimeout(() => location.reload(), reloadAfter)
}

/** Right after the page was loaded nothing has been typed yet: a release that waits is used at once. */
export async function useWaitingRelease() {
  if (await mayTakeOver()) await takeOver(0)
}

export const commands: Commands = {
  async 'HotCodePush fetchUpdate'() {
    const kept = await registration()
    await kept?.update()
    if (kept?.installing) await leaves(kept.installing, 'installing')
    // the next return to the app asks again
    if (!(await mayTakeOver())) throw new Error('nothing new, or not now')
  },
  // a moment for the words that announce the restart
  'HotCodePush installUpdate': () => takeOver(800),
}
