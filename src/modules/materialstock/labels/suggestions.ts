import { reactive } from 'vue'

/**
 * A text input with a list of the entries that contain its text; `SuggestField.vue` draws it. `apply` is called with
 * the entry that the user has picked, and with nothing once he changes the text again.
 */
export function suggestions<R>(
  rows: () => readonly R[],
  nameOf: (row: R) => string | undefined,
  apply: (row?: R) => unknown,
) {
  const state = reactive({ text: '', open: false, highlighted: -1 })
  let hasPicked = false
  const textOf = (row: R) => nameOf(row) ?? ''
  // the server may list a material without its name: nobody can pick that one
  const matches = () => rows().filter(row => textOf(row) && textOf(row).includes(state.text))

  function pick(index: number) {
    const row = matches()[index]
    Object.assign(state, { text: textOf(row), open: false })
    state.highlighted = matches().indexOf(row)
    hasPicked = true
    apply(row)
  }

  return {
    state,
    texts: () => matches().map(textOf),
    pick,
    focus: () => void (state.open = true),
    type(text: string) {
      Object.assign(state, { text, open: true, highlighted: 0 })
      if (hasPicked) apply()
      hasPicked = false
    },
    press(key: string) {
      const { length } = matches()
      if (!length) return
      if (key === 'ArrowDown') state.highlighted = Math.min(state.highlighted + 1, length - 1)
      if (key === 'ArrowUp' && state.highlighted > 0) state.highlighted--
      if (key !== 'Enter' || state.highlighted < 0) return
      if (state.open) pick(state.highlighted)
      else state.open = true
    },
    /** A name that was typed in full counts as picked. */
    blur() {
      state.open = false
      const index = matches().findLastIndex(row => textOf(row) === state.text)
      if (!hasPicked && index >= 0) pick(index)
    },
    clear() {
      Object.assign(state, { text: '', open: false, highlighted: -1 })
      hasPicked = false
    },
  }
}
export type Suggestions = ReturnType<typeof suggestions>
