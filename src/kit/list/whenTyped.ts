import { watch } from 'vue'

/** Runs once the user pauses in typing, so that a request goes out for a word and not for each of its letters. */
export const whenTyped = (typed: () => unknown, run: () => unknown, pause = 300) =>
  watch(typed, (_now, _before, onCleanup) => {
    const timer = setTimeout(run, pause)
    onCleanup(() => clearTimeout(timer))
  })

/**
 * Runs once the user has emptied the field of a search that is in force. The field's own `clear` comes only from its ×,
 * not from the keyboard.
 */
export const whenErased = (text: () => string, inForce: () => string | undefined, run: () => unknown) =>
  whenTyped(text, () => {
    if (!text().trim() && inForce()?.trim()) return run()
  })
