import type { Engine, Trouble } from './database'

export type Ask = { id: number; ask: 'run' | 'all'; args: unknown[] }
export type Tell =
  { id: number; answer?: unknown; failure?: string } | { opened: true; trouble?: Trouble } | { refused: string }

/** A database in its own worker: opened once, then each call is one message there and one back, in order. */
export function openWorkerEngine(name: string, onTrouble: (trouble: Trouble) => void): Promise<Engine> {
  const worker = new Worker(new URL('./sqliteWorker.ts', import.meta.url), { type: 'module', name })
  const waiting = new Map<number, { resolve(answer: any): void; reject(failure: Error): void }>()
  let lastId = 0
  const call = (ask: Ask['ask'], args: unknown[]) =>
    new Promise<any>((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, { resolve, reject })
      const message: Ask = { id, ask, args }
      try {
        worker.postMessage(message)
      } catch {
        // what screens hold is reactive, and a message takes plain values only
        worker.postMessage(JSON.parse(JSON.stringify(message)))
      }
    })

  return new Promise((resolve, reject) => {
    const refuse = (failure: string) => {
      onTrouble('unavailable')
      worker.terminate()
      reject(new Error(failure))
    }
    worker.onerror = event => refuse(event.message)
    worker.onmessage = ({ data }: MessageEvent<Tell>) => {
      if ('refused' in data) return refuse(data.refused)
      if ('opened' in data) {
        if (data.trouble) onTrouble(data.trouble)
        return resolve({
          run: statements => call('run', [statements]),
          all: (sql, params) => call('all', [sql, params ?? []]),
        })
      }
      const caller = waiting.get(data.id)
      waiting.delete(data.id)
      if (data.failure !== undefined) caller?.reject(new Error(data.failure))
      else caller?.resolve(data.answer)
    }
  })
}
