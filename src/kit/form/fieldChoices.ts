import { computed, ref, shallowRef, watch } from 'vue'
import { onReconnected } from '@/core/screens'
import type { Items } from './dictionaries'
import { type Field, itemsOf } from './fields'

/** The choices of a field as its row shows them; those of a dictionary are asked for once they are `needed`. */
export function fieldChoices<R>(field: () => Field<R>, needed: () => boolean) {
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
  watch(
    () => needed() && field().dict,
    dictionary => {
      if (dictionary) void load()
    },
    { immediate: true },
  )
  return { items: computed(() => (field().dict ? loaded.value : field().items)), failed, load }
}
