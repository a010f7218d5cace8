import { shallowRef } from 'vue'

/**
 * What the phone has beside the rows that a server lists: work that has not gone up yet. The list does not wait for it: a
 * download may keep the database busy, and where that cannot be opened, the server's rows stand alone.
 */
export function phoneRows<R>(read: () => Promise<R[]>) {
  const rows = shallowRef<R[]>([])
  const renew = () =>
    void read()
      .then(now => (rows.value = now))
      .catch(() => {})
  return { rows, renew }
}
/** How far something is that was begun without signal. */
export const doneOffline = (isEnded: boolean) => (isEnded ? '已离线巡视，待上传' : '离线巡视中')
