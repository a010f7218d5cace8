import { reactive, shallowRef, watch } from 'vue'
import { loading } from '@/core/feedback'

/**
 * The figures of a panel, which shows one line or tower after the other: `subject` is its id. Whatever is still on its
 * way about an earlier one, an answer or a failure, no longer counts.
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
    /**
     * Asks for some of them again, while the others stand. After a failure it asks for all, as it may be the others
     * that have not come.
     */
    renew: (part: () => Promise<unknown>) => loading(() => outcome(figures.state === 'failed' ? load : part)),
    /** Holds something of the subject. It is emptied for the next one, whose own answer may never come. */
    ofSubject<T>(empty: T) {
      const figure = shallowRef(empty)
      watch(subject, () => void (figure.value = empty), { flush: 'sync' })
      return figure
    },
    /**
     * The answer to a request. When the panel has gone on to another subject, it never comes: what awaits it ends
     * there.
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
