import { watch } from 'vue'
import { account } from '@/core/context'
import { asList, locals } from '@/core/locals'
import { entryOf, finished } from '@/core/outbox'
import type { DangerRecord } from '@/domain/danger/dangerRecord'

interface Taken {
  file: string
  id?: string
}
declare module '@/core/locals' {
  interface Stored {
    /** The photos that were taken for a record's present step, under the account and the record's id. */
    [key: `repair_${string}`]: { step?: string; photos: Taken[] }
  }
}

/**
 * Remembers which photos of a repair were taken for the record's present step, also when its page is left meanwhile:
 * the record itself has those of an earlier repair too, which was refused.
 */
export function repairPhotos(record: () => DangerRecord, step: () => string | undefined, shown: () => Taken[]) {
  const key = () => `repair_${account()}_${record().id}` as const
  function taken() {
    const { step: takenAt, photos } = locals.getObject(key())
    return takenAt === step() ? asList(photos) : []
  }
  watch(
    () => shown().map(({ file, id }) => ({ file, id })),
    photos => {
      if (!photos.length) return
      const before = taken().filter(({ file }) => !photos.some(photo => photo.file === file))
      locals.setObject(key(), { step: step(), photos: [...before, ...photos] })
    },
  )
  return {
    /** Whether one of them is there: it waits on the phone, or the record has it. */
    areThere() {
      const stored = asList(record().gzpzList).map(({ id }) => String(id))
      const isThere = ({ file, id = finished(file)?.id }: Taken) => !!entryOf(file) || stored.includes(String(id))
      return shown().length > 0 || taken().some(isThere)
    },
    /** The step is decided: after a refusal the next repair has to be shown anew. */
    forget: () => locals.remove(key()),
  }
}
