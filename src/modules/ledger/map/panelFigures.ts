import { reactive, shallowRef, watch } from 'vue'
import { loading } from '@/core/feedback'
import { whenOutdated } from '@/core/renewal'
import { orNothing } from '@/kit/load'

/**
 * The figures of a panel. `subject` returns the id of the line, tower or station that it shows. When the panel goes on
 * to another subject, answers and failures that are still to come for the earlier one no longer count.
 */
export function panelFigures(subject: () => string, load: () => Promise<unknown>) {
  /** How many times figures were asked for: only the last time says how they stand. */
  let turns = 0
  async function outcome(work: () => Promise<unknown>) {
    const turn = ++turns
    function end(state: 'ready' | 'failed') {
      if (turn === turns) figures.state = state
    }
    try {
      await work()
      end('ready')
    } catch (failure) {
      end('failed')
      throw failure
    }
  }
  const figures = reactive({
    state: 'loading' as 'loading' | 'ready' | 'failed',
    reload() {
      figures.state = 'loading'
      return outcome(load)
    },
    /** Loads the figures, and renews them while the old ones stand. The panel's period is made before. */
    begin() {
      void figures.reload()
      whenOutdated(() => orNothing(outcome(load)))
    },
    /**
     * Asks for some of the figures again, while the others stand. After a failure it asks for all of them, because the
     * others may be those that have not come.
     */
    renew: (part: () => Promise<unknown>) => loading(() => outcome(figures.state === 'failed' ? load : part)),
    /** Holds a figure. It is emptied when the subject changes: the answer for the new subject may never come. */
    ofSubject<T>(empty: T) {
      const figure = shallowRef(empty)
      watch(subject, () => void (figure.value = empty), { flush: 'sync' })
      return figure
    },
    /**
     * The answer to a request. If the panel has gone on to another subject meanwhile, the promise never settles: the
     * code that awaits it does not go on.
     */
    ifStillShown<T>(answer: Promise<T>): Promise<T> {
      const asked = subject()
      const isCurrent = () => asked === subject()
      return new Promise((resolve, reject) => {
        answer.then(
          value => isCurrent() && resolve(value),
          failure => isCurrent() && reject(failure),
        )
      })
    },
  })
  return figures
}
export type PanelFigures = ReturnType<typeof panelFigures>
