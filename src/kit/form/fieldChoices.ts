import { computed, ref, shallowRef, watch } from 'vue'
import { withoutTelling } from '@/core/http'
import { onReconnected } from '@/core/screens'
import { orNothing } from '@/kit/load/orNothing'
import type { Items } from './dictionaries'
import { type Field, itemsOf } from './fields'

/**
 * The choices of a field as its row shows them. Those of a dictionary are shown once they are `needed`. Where the user can
 * choose, they are asked for as the form opens: the signal may be gone by the time he does.
 */
export function fieldChoices<R>(field: () => Field<R>, needed: () => boolean, canChoose: () => boolean) {
  const loaded = shallowRef<Items>()
  const failed = ref(false)
  async function load() {
    failed.value = false
    try {
      loaded.value = await itemsOf(field())
    } finally {
      failed.value = !loaded.value?.length
    }
  }
  // a form that was opened without signal has several such rows
  onReconnected(() => failed.value && load())
  const askAhead = () => withoutTelling(() => orNothing(itemsOf(field())), { failures: [], inBackground: true })
  watch(
    [() => field().dict, needed],
    ([dictionary, isNeeded]) => {
      if (dictionary && isNeeded) void load()
      else if (dictionary && canChoose()) void askAhead()
    },
    { immediate: true },
  )
  return { items: computed(() => (field().dict ? loaded.value : field().items)), failed, load }
}
