/** A table of the browser's own database. Returns a function that works on its rows. */
export function browserStore(name: string, table: string, keyPath: string, durability: IDBTransactionDurability) {
  let opened: Promise<IDBDatabase> | undefined
  const open = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(name)
      request.onupgradeneeded = () => request.result.createObjectStore(table, { keyPath })
      request.onsuccess = () => resolve(request.result)
      request.onerror = () => reject(request.error!)
    })
  /** Settles when all of the work is written down. On a full phone it can fail though each request succeeds. */
  return async function transact<T>(mode: IDBTransactionMode, work: (rows: IDBObjectStore) => T) {
    try {
      opened ??= open()
      const transaction = (await opened).transaction(table, mode, { durability })
      const result = work(transaction.objectStore(table))
      await new Promise((resolve, reject) => {
        transaction.oncomplete = resolve
        transaction.onabort = () => reject(transaction.error!)
      })
      return result
    } catch (failure) {
      // the browser closes the connection of a page that lay in the background for long
      opened = undefined
      throw failure
    }
  }
}
