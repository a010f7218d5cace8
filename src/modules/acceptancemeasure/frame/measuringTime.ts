import { watch } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import type { Measurement } from '@/domain/measure/measurement'
import type { Attempt } from '@/kit/draft/attempts'
import { enterInto } from '@/kit/form/entries'
import { textOf } from '@/kit/form/fields'

interface Measuring<R> {
  record: () => R
  draft: { readonly attempts: Attempt[]; readonly resumed: boolean }
  /** All that has been read off, as one text. */
  readings: () => string
  /** The place, as it is remembered with a save that gets no answer. */
  place: () => unknown
  /** The measurement is a new one; a stored one keeps its time. */
  adds: boolean
}

/**
 * A reading is true at its time: a draft that is opened on another day says when it was measured. It is another
 * measurement, with a time of its own, when something else is read then, or when the draft is taken to another tower.
 */
export function measuringTime<R extends Measurement>({ record, draft, readings, place, adds }: Measuring<R>) {
  function tower() {
    const { lineId, towerId, towerNo } = record()
    return textOf(towerId) && [lineId, towerId, towerNo].join()
  }
  let opened = { readings: '', tower: '' }
  watch(readings, now => {
    const isBegun = /[^,]/.test(now)
    if (adds && isBegun) enterInto(record(), { inspectionDate: record().inspectionDate } as Partial<R>)
  })

  function isAnother() {
    const { attempts, resumed } = draft
    if (attempts.length) return !attempts.some(({ about }) => about === JSON.stringify(place()))
    if (!adds || !resumed) return false
    return readings() !== opened.readings || (!!opened.tower && tower() !== opened.tower)
  }
  return {
    /** The form shows its record, or the draft of an earlier day. */
    begin() {
      opened = { readings: readings(), tower: tower() }
    },
    /** Right before the save. */
    renew() {
      if (isAnother()) record().inspectionDate = getNowFormatDate()
    },
  }
}
