import { reactive } from 'vue'
import { isLost } from '@/core/upload'

/**
 * For a screen that shows one record: whether it is there, on its way, or could not be had.
 *
 *     const state = loadOnce(async () => void (record.value = await recordDetail(id)))
 *     <Screen title="杆塔详情" :state><Facts :facts="factsOf(record)" /></Screen>
 *
 * `load` returns false when the server has refused and the user has been told why: then there is no "重试".
 */
export function loadOnce(load: () => Promise<unknown>) {
  let running: Promise<void> | undefined
  const state = reactive({
    ready: false,
    failed: false,
    refused: false,
    /** It failed for want of an answer: nobody knows whether the record is there. */
    lost: false,
    /** Loads it again; while it is on its way already, this waits for it. */
    again() {
      running ??= run().finally(() => (running = undefined))
      return running
    },
  })
  async function run() {
    state.failed = false
    try {
      state.ready = (await load()) !== false
      state.refused = !state.ready
    } catch (failure) {
      Object.assign(state, { failed: true, lost: isLost(failure) })
      throw failure
    }
  }
  void state.again()
  return state
}
export type Loading = Omit<ReturnType<typeof loadOnce>, 'lost'> & { lost?: boolean }
