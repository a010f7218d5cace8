import { watch } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { onNewDay } from '@/core/screens'
import type { Measurement } from '@/domain/measure/measurement'
import { enterInto, noteOf } from '@/kit/form/entries'
import { textOf } from '@/kit/form/fields'
import { timesGoOn } from '@/kit/form/timesGoOn'

interface Measuring<R> {
  record: () => R
  draft: { readonly resumed: boolean }
  /** All that has been read off, as one text; of the record as it was `before`, under the members that it has now. */
  readings: (before?: R) => string
  /** The members in which something is read off, and those that say where. */
  members: () => readonly string[]
  /** The measurement is a new one. A stored one keeps its time. */
  adds: boolean
}

/**
 * Sees to the time of a measurement. A draft of Monday that is saved on Thursday was measured on Monday. It gets the
 * time of Thursday when the user has changed a reading then, or has chosen another tower.
 */
export function measuringTime<R extends Measurement>(measuring: Measuring<R>) {
  const { record, draft, readings, members, adds } = measuring
  function tower() {
    const { lineId, towerId, towerNo } = record()
    return textOf(towerId) && [lineId, towerId, towerNo].join()
  }
  let asOpened = { record: {} as R, tower: '' }
  const isBegun = () => /[^,]/.test(readings())
  /** When the user has last filled one of them. */
  function lastEntered() {
    const enteredAt = Math.max(0, ...members().map(member => noteOf(record(), member)?.at ?? 0))
    return getNowFormatDate(Math.min(Date.now(), enteredAt || Infinity))
  }
  watch(
    () => readings(),
    () => {
      // with the first reading the time counts as entered by the user, and so is kept in the draft
      if (adds && isBegun()) enterInto(record(), { inspectionDate: record().inspectionDate } as Partial<R>)
    },
  )
  if (adds) timesGoOn(record, ['inspectionDate'])

  /** To be called when the form shows its record, or the draft of an earlier day. */
  function begin() {
    asOpened = { record: { ...record() }, tower: tower() }
  }
  /** The form was left open overnight: what it holds is of an earlier day, as in a draft that has come back. */
  let wasLeftOpen = false
  onNewDay(() => {
    // the first reading of today has its own time
    if (!isBegun() || isAnother()) return
    begin()
    wasLeftOpen = true
  })

  /** Whether the form holds another measurement than the one that its time belongs to. */
  function isAnother() {
    // a correction leaves the time as it is, also that of the tower
    if (!adds || (!draft.resumed && !wasLeftOpen)) return false
    const hasMoved = !!asOpened.tower && tower() !== asOpened.tower
    return hasMoved || readings() !== readings(asOpened.record)
  }
  return {
    begin,
    /** To be called right before the save. */
    renew() {
      if (isAnother()) enterInto(record(), { inspectionDate: lastEntered() } as Partial<R>)
    },
  }
}
