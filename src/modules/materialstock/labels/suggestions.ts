import { reactive, toRef } from 'vue'

/**
 * A text input with a list of the entries that contain its text; `SuggestField.vue` draws it. `apply` is called with
 * the entry that the user has picked, and with nothing once he changes the text again.
 */
export function suggestions<R>(
  rows: () => readonly R[],
  nameOf: (row: R) => string | undefined,
  apply: (row?: R) => unknown,
) {
  /** `isPicked`: the text is that of the entry that the user has picked. */
  const state = reactive({ text: '', isPicked: false, open: false, highlighted: -1 })
  const textOf = (row: R) => nameOf(row) ?? ''
  // the server may list a material without its name: nobody can pick that one
  const matches = () => rows().filter(row => textOf(row) && textOf(row).includes(state.text))

  function pick(index: number) {
    const row = matches()[index]
    Object.assign(state, { text: textOf(row), isPicked: true, open: false })
    state.highlighted = matches().indexOf(row)
    apply(row)
  }

  return {
    state,
    /** For the form that keeps it. */
    entered: { text: toRef(state, 'text'), isPicked: toRef(state, 'isPicked') },
    texts: () => matches().map(textOf),
    pick,
    focus() {
      state.open = true
    },
    type(text: string) {
      Object.assign(state, { text, open: true, highlighted: 0 })
      if (state.isPicked) apply()
      state.isPicked = false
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
      if (!state.isPicked && index >= 0) pick(index)
    },
    clear: () => void Object.assign(state, { text: '', isPicked: false, open: false, highlighted: -1 }),
  }
}
export type Suggestions = ReturnType<typeof suggestions>
