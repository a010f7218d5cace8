import { reactive, watch } from 'vue'
import { account } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { locals } from '@/core/locals'
import { stopsAll } from '@/core/upload'
import { saveAnswer } from './assumed'

export interface Kept {
  /** The texts of the answers, by `PaperQuestion.id`. */
  answers: Record<string, string>
  /** The ids of questions whose latest answer the server does not have. */
  unsent: string[]
  currentNo: number
  /** The day on which the paper was opened. */
  begun?: string
  /** When a timed paper ends, in milliseconds. */
  deadline?: number
  /** It has been handed in, and no answer has come. */
  isInDoubt?: boolean
}
declare module '@/core/locals' {
  interface Stored {
    /** The user's answers in an exam, by his account and the exam's id. Deleted when the paper is handed in. */
    [key: `exam_${string}`]: Kept
  }
}

/** The answers to one paper. Each lies on the phone from its first letter on, until the paper is handed in. */
export function paperAnswers(examId: string) {
  const key = `exam_${account()}_${examId}` as const
  const kept = reactive<Kept>({ answers: {}, unsent: [], currentNo: 1, begun: getNowDate(), ...locals.getObject(key) })
  const stop = watch(kept, () => locals.setObject(key, kept), { deep: true })
  // answers are sent in runs, one after the other
  let lastRun: Promise<unknown> = Promise.resolve()
  /** A quiet run that has not begun yet. It will also send what is answered until then, so one is enough. */
  let waitingRun: Promise<string | undefined> | undefined

  async function sendAll(quiet: boolean) {
    const refusals: string[] = []
    const failures: unknown[] = []
    // where the server does not take one answer, the others go up all the same
    for (const id of kept.unsent.slice()) {
      const text = kept.answers[id]
      try {
        const refusal = await saveAnswer(id, text, quiet)
        if (refusal) refusals.push(refusal)
        else if (kept.answers[id] === text) kept.unsent = kept.unsent.filter(unsentId => unsentId !== id)
      } catch (failure) {
        if (stopsAll(failure)) throw failure
        failures.push(failure)
      }
    }
    if (failures.length) throw failures[0]
    return refusals.at(0)
  }
  return {
    kept,
    set(id: string, text: string) {
      kept.answers[id] = text
      if (!kept.unsent.includes(id)) kept.unsent.push(id)
    },
    /** Sends the answers that the server lacks. Returns its words when it has refused one. */
    send(quiet: boolean) {
      if (quiet && waitingRun) return waitingRun
      const run = lastRun.then(() => {
        waitingRun = undefined
        return sendAll(quiet)
      })
      if (quiet) waitingRun = run
      lastRun = run.catch(() => {})
      return run
    },
    forget() {
      stop()
      locals.remove(key)
    },
  }
}
