import { type Ref, shallowRef, toRaw } from 'vue'

/** Keeps something beside each record, and not in it. Reactive: the draft writes it down with the record. */
export function besideRecords<T>(fresh: () => T) {
  const all = new WeakMap<object, Ref<T>>()
  return (record: object) => {
    const raw = toRaw(record)
    if (!all.has(raw)) all.set(raw, shallowRef(fresh()) as Ref<T>)
    return all.get(raw)!
  }
}
