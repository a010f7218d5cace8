import { watch } from 'vue'

/** Runs once the user pauses in typing, so that a request goes out for a word and not for each of its letters. */
export const whenTyped = (typed: () => unknown, run: () => unknown, pause = 300) =>
  watch(typed, (_now, _before, onCleanup) => {
    const timer = setTimeout(run, pause)
    onCleanup(() => clearTimeout(timer))
  })
