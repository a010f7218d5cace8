import { reactive, shallowRef, watch } from 'vue'
import { loading } from '@/core/feedback'

/**
 * How the figures of a panel stand. A panel shows one subject after the other: an answer about an earlier one, or that
 * there is none, no longer matters, and what waits for it in `current` goes no further.
 */
export function panelFigures(subject: () => string, load: () => Promise<unknown>) {
  let newest: object
  async function outcome(work: () => Promise<unknown>) {
    const mine = (newest = {})
    const end = (state: 'ready' | 'failed') => mine === newest && (figures.state = state)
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
    /** Asks for some of them again, while the others stand. */
    renew: (part: () => Promise<unknown>) => loading(() => outcome(part)),
    /** Holds something of the subject. It is emptied for the next one, whose own answer may never come. */
    part<T>(empty: T) {
      const held = shallowRef(empty)
      watch(subject, () => (held.value = empty), { flush: 'sync' })
      return held
    },
    current<T>(answer: Promise<T>): Promise<T> {
      const asked = subject()
      return new Promise((resolve, reject) =>
        answer.then(
          value => asked === subject() && resolve(value),
          failure => asked === subject() && reject(failure),
        ),
      )
    },
  })
  return figures
}
export type PanelFigures = ReturnType<typeof panelFigures>
