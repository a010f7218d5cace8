import { reactive } from 'vue'

/**
 * For a screen that shows one record: whether it is there, on its way, or could not be had. `load` answers false when
 * the server refused and the user has been told why. `Loaded.vue` draws it.
 */
export function loadOnce(load: () => Promise<unknown>) {
  const state = reactive({
    ready: false,
    failed: false,
    refused: false,
    async again() {
      state.failed = false
      try {
        state.ready = (await load()) !== false
        state.refused = !state.ready
      } catch (failure) {
        state.failed = true
        throw failure
      }
    },
  })
  void state.again()
  return state
}
export type Loading = ReturnType<typeof loadOnce>
