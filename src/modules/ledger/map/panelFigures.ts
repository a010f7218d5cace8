import { reactive, shallowRef, watch } from 'vue'

/**
 * How the figures of a panel stand. A panel shows one subject after the other: an answer about an earlier one, or that
 * there is none, no longer matters, and what waits for it in `current` goes no further.
 */
export function panelFigures(subject: () => string, load: () => Promise<unknown>) {
  let newest: object
  const figures = reactive({
    state: 'loading' as 'loading' | 'ready' | 'failed',
    reload: () => figures.during(load),
    /** Says how it stands with some of the figures, which are asked for again. */
    async during(work: () => Promise<unknown>) {
      const mine = (newest = {})
      const end = (state: 'ready' | 'failed') => mine === newest && (figures.state = state)
      figures.state = 'loading'
      try {
        await work()
        end('ready')
      } catch (failure) {
        end('failed')
        throw failure
      }
    },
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
