import { watch } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { onNewDay } from '@/core/screens'
import type { Measurement } from '@/domain/measure/measurement'
import type { Attempt } from '@/kit/draft/attempts'
import { enterInto, noteOf } from '@/kit/form/entries'
import { textOf } from '@/kit/form/fields'
import { timesGoOn } from '@/kit/form/timesGoOn'

interface Measuring<R> {
  record: () => R
  draft: { readonly attempts: Attempt[]; readonly resumed: boolean }
  /** All that has been read off, as one text; of the record as it was `before`, under the members that it has now. */
  readings: (before?: R) => string
  /** The members in which something is read off, and those that say of what, such as the phase. */
  readingMembers: () => readonly string[]
  /** The place, as an attempt has it in `about`. */
  place: () => unknown
  placeMembers: readonly string[]
  /** The measurement is a new one. A stored one keeps its time. */
  adds: boolean
}

/**
 * Sees to the time of a measurement. A draft of Monday that is saved on Thursday was measured on Monday. It gets the
 * time of Thursday when the user has changed a reading then, or has chosen another tower.
 */
export function measuringTime<R extends Measurement>(measuring: Measuring<R>) {
  const { record, draft, readings, readingMembers, place, placeMembers, adds } = measuring
  function tower() {
    const { lineId, towerId, towerNo } = record()
    return textOf(towerId) && [lineId, towerId, towerNo].join()
  }
  let asOpened = { record: {} as R, tower: '' }
  const isBegun = () => /[^,]/.test(readings())
  /** When the user has last filled one of these members. */
  function lastEntered(members: readonly string[]) {
    const enteredAt = Math.max(0, ...members.map(member => noteOf(record(), member)?.at ?? 0))
    return getNowFormatDate(Math.min(Date.now(), enteredAt || Infinity))
  }
  watch(
    // the record too: the form may go on with the next one, which has the same readings and a time of its own
    [record, () => readings()],
    (_, [earlier]) => {
      if (!adds || !isBegun()) return
      // the next one comes with its readings, and they may be of yesterday: only this morning the signal came back, and
      // the user was asked what the form holds
      const isNext = record() !== earlier && !noteOf(record(), 'inspectionDate')
      if (isNext) {
        const time = lastEntered(readingMembers())
        // by its time each is looked up
        if (time > textOf(earlier.inspectionDate)) record().inspectionDate = time
        begin()
      }
      // with the first reading the time counts as entered by the user, and so is kept in the draft
      enterInto(record(), { inspectionDate: record().inspectionDate } as Partial<R>)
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
    const { attempts, resumed } = draft
    // a correction leaves the time as it is, also that of the tower
    if (!adds) return false
    // a record that was sent without an answer is looked up by its time, and keeps it while the place is the same
    if (attempts.length) return !attempts.some(({ about }) => about === JSON.stringify(place()))
    if (!resumed && !wasLeftOpen) return false
    const hasMoved = !!asOpened.tower && tower() !== asOpened.tower
    return hasMoved || readings() !== readings(asOpened.record)
  }
  return {
    begin,
    /** To be called right before the save. */
    renew() {
      if (!isAnother()) return
      const inspectionDate = lastEntered([...readingMembers(), ...placeMembers])
      enterInto(record(), { inspectionDate } as Partial<R>)
    },
  }
}
