import { account } from '@/core/context'
import { alert, busy, showToastTop } from '@/core/feedback'
import { type Answer, baseOf, httpBare, ok, request, type Request } from '@/core/http'
import { refusalText } from '@/core/refusals'

/**
 * A download into the phone's tables. It asks, looks at the whole answer, and replaces the old rows in one transaction:
 * a download that is cut, refused, cancelled or of another shape leaves the old rows as they were.
 *
 *     const done = await downloading(async run => {
 *       const towers = payloadOf(await run.ask<Answer<Tower[]>>(request))
 *       await storeTowers(run.records(towers))
 *     })
 */
export interface Download {
  /** Asks the server. Throws where the user has logged out or cancelled meanwhile. */
  ask<T>(request: Request): Promise<T>
  /** The records of a list in the answer, counted while they are stored; none if the list is missing. */
  records<R extends object>(list: readonly R[] | undefined): Iterable<R>
  /** Tells when the user cancels, for what the download has to wait for beside its requests. */
  signal?: AbortSignal
}

/** The server has answered, but with nothing that can be stored; the message is for the user. */
export class DownloadRefused extends Error {}
export const unreadable = () => new DownloadRefused('服务器返回了无法识别的内容')

/** What an answer with the status 1 has brought. */
export function payloadOf<T>(answer: Answer<T>) {
  if (!ok(answer, 1)) throw new DownloadRefused(refusalText(answer) || '服务器未返回数据')
  if (!answer.t || typeof answer.t !== 'object') throw unreadable()
  return answer.t
}
/**
 * The same for several lists under their names. A bare list is refused: it has no such names, and would pass for empty
 * lists.
 */
export function listsOf<T>(answer: Answer<T>) {
  if (Array.isArray(payloadOf(answer))) throw unreadable()
  return answer.t
}
/** A list of records, or an empty one for none. */
export function listOf<R extends object>(list: readonly R[] | undefined): readonly R[] {
  if (list === undefined) return []
  if (!Array.isArray(list) || list.some(record => !record || typeof record !== 'object')) throw unreadable()
  return list
}

/** After so many records the user is told how far the download is. */
const tellEvery = 500
/** Milliseconds. On a dead connection a download must end by itself: one that nobody watches cannot be cancelled. */
const longestWait = 480_000
function newDownload(watch?: { signal: AbortSignal; stored(count: number, of: number): void }): Download {
  const owner = account()
  let stored = 0
  let all = 0
  function throwIfOver() {
    watch?.signal.throwIfAborted()
    if (account() !== owner) throw new DownloadRefused('登录用户已改变')
  }
  function* counted<R>(records: readonly R[]) {
    for (const record of records) {
      if (stored++ % tellEvery === 0) {
        throwIfOver()
        watch?.stored(stored - 1, all)
      }
      yield record
    }
  }
  return {
    signal: watch?.signal,
    async ask<T>(asked: Request) {
      const answer = await (watch ? httpBare<T>({ ...asked, signal: watch.signal }) : askUnwatched<T>(asked))
      throwIfOver()
      return answer
    },
    records(list) {
      const records = listOf(list)
      all += records.length
      return counted(records)
    },
  }
}
/**
 * Asks without `http`: while an answer to `http` is missing, `busy` may keep a screen covered beyond its limit, and
 * nobody there waits for this one.
 */
function askUnwatched<T>(asked: Request) {
  const { server, url, timeout } = asked
  return request<T>(baseOf(server) + url, { ...asked, quiet: true, timeout: timeout && Math.min(timeout, longestWait) })
}
/** A download that nobody waits for: it shows nothing, and its failure is the caller's to tell. */
export const unwatched = () => newDownload()

const usualText = '正在下载中，勿退出系统，请耐心等待...'
/** Runs a download under an overlay that shows how far it is and can cancel it; true when all of it is stored. */
export async function downloading(work: (run: Download) => Promise<unknown>, text = usualText) {
  const stop = new AbortController()
  try {
    await busy(
      text,
      ({ say }) => work(newDownload({ signal: stop.signal, stored: (count, of) => say(`${text}\n${count}/${of}`) })),
      () => stop.abort(),
    )
    return true
  } catch (failure) {
    if (stop.signal.aborted) showToastTop('已取消下载')
    else if (failure instanceof DownloadRefused) void alert('下载失败', `${failure.message}\n手机上原有的数据未改动`)
    else throw failure
    return false
  }
}
