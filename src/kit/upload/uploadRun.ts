import { watch } from 'vue'
import { account } from '@/core/context'
import { busy, confirm, type Progress, showToastTop } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { forget } from './outcomes'
import { sending, Stopped } from './sending'

/**
 * Sends records that were made without signal, one after the other, under an overlay that shows how far it is and can
 * cancel it. Each file and each record is struck off as it is accepted, so a run can be cut anywhere and started again.
 *
 *     const done = await uploadRun({
 *       jobs: visits.map(({ id }) => ({ id, send: run => sendVisit(id, run) })),
 *       heading: (place, of) => `正在上传第${place}/${of}条巡视数据`,
 *     })
 *
 * `sendVisit` reads the rows of the visit and says in which order they go, here its photos before its record:
 *
 *     return (await run.files('图片数量', photos)) && run.post(record)
 */

/** One record, with all that belongs to it. */
export interface Job {
  id: string
  /** Reads the record's rows when its turn comes, and sends them. False when something of it still waits. */
  send(run: Sending): Promise<boolean>
}
export interface Sending extends ReturnType<typeof sending> {
  /** Runs `work` after a while; only the end of the run waits for that. `work` returns false when it is not done. */
  later(ms: number, work: (signal: AbortSignal) => Promise<boolean>): void
}
interface UploadPlan {
  jobs: readonly Job[]
  /** The overlay's first line; the place counts from 1. */
  heading(place: number, of: number): string
  /** What the overlay says after the last record. */
  finishing?: string
  /** The title of the question whether to cancel. */
  cancelTitle?: string
}

/** True when the server has all of it; else the user has been told, and the rest is still on the phone. */
export const uploadRun = (plan: UploadPlan) =>
  alone(async () => {
    const stop = new AbortController()
    const unwatch = watch(account, () => stop.abort('left'), { flush: 'sync' })
    const cancel = async () => {
      if (await confirm(plan.cancelTitle ?? '数据上传', '确定取消上传数据吗？', { signal: stop.signal }))
        stop.abort('cancelled')
    }
    try {
      return await busy('', progress => sendAll(plan, progress, stop.signal), cancel)
    } catch (failure) {
      if (failure instanceof Stopped || failure instanceof RequestFailed || stop.signal.aborted) return false
      throw failure
    } finally {
      if (stop.signal.reason === 'cancelled') showToastTop('已取消上传')
      unwatch()
      // closes a question whether to cancel that is still open
      stop.abort()
    }
  })

async function sendAll({ jobs, heading, finishing }: UploadPlan, progress: Progress, signal: AbortSignal) {
  const results: (boolean | Promise<boolean>)[] = []
  function later(ms: number, work: (signal: AbortSignal) => Promise<boolean>) {
    const following = new Promise(waited => setTimeout(waited, ms)).then(() => !signal.aborted && work(signal))
    // a failure is thrown at the end, with the results
    following.catch(() => {})
    results.push(following)
  }
  try {
    for (const [at, job] of jobs.entries()) {
      signal.throwIfAborted()
      const say = (...lines: string[]) => progress.say([heading(at + 1, jobs.length), ...lines].join('\n'))
      say()
      const isSent = await job.send({ ...sending(job.id, { signal, say }), later })
      if (isSent) await forget([job.id], ['fileNotTaken'])
      results.push(isSent)
    }
    if (finishing) progress.say(finishing)
  } finally {
    await Promise.allSettled(results)
  }
  const areAllSent = (await Promise.all(results)).every(Boolean)
  signal.throwIfAborted()
  if (!areAllSent) showToastTop('部分数据未上传，已保留在手机中')
  return areAllSent
}

let running = false
/** One run at a time, of all screens and all open pages: two would send the same rows. */
async function alone(work: () => Promise<boolean>) {
  function refuse() {
    showToastTop('正在上传，请稍候...')
    return false
  }
  if (running) return refuse()
  running = true
  try {
    // a page without HTTPS has no locks. It has no database either, and so no rows that two runs could send
    if (!navigator.locks) return await work()
    return await navigator.locks.request('uploadRun', { ifAvailable: true }, lock => (lock ? work() : refuse()))
  } finally {
    running = false
  }
}
