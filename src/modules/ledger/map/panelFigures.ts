import { reactive, shallowRef, watch } from 'vue'

/**
 * How the figures of a panel stand. A panel shows one subject after the other: an answer about an earlier one, or that
 * there is none, no longer matters, and what waits for it in `current` goes no further.
 */
export function panelFigures(subject: () => string, load: () => Promise<unknown>) {
  const figures = reactive({
    state: 'loading' as 'loading' | 'ready' | 'failed',
    async reload() {
      figures.state = 'loading'
      try {
        await load()
        figures.state = 'ready'
      } catch (failure) {
        figures.state = 'failed'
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
