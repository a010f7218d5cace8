import { watch } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { onNewDay } from '@/core/screens'
import { enterInto, type Field, type Member, noteOf, textOf, timesGoOn } from '@/kit/form'
import type { Measurement } from './measurement'

interface Measuring<R> {
  kind: { measured(record: R): readonly Member<R>[] }
  place: readonly Field<R>[]
  record: () => R
  draft: { readonly resumed: boolean }
  /** The measurement is a new one. A stored one keeps its time. */
  adds?: boolean
  /** The form shows the time of the latest reading, not that of its opening. */
  showsLatest?: boolean
}

/**
 * Sees to the time of a measurement. A draft of Monday that is saved on Thursday was measured on Monday. It gets the
 * time of Thursday when the user has changed a reading then, or has chosen another tower.
 */
export function measuringTime<R extends Measurement>(measuring: Measuring<R>) {
  const { kind, place, record, draft, adds = true, showsLatest } = measuring
  /** All that has been read off, as one text; of an earlier record under the members that it has now. */
  const readings = (of = record()) =>
    kind
      .measured(record())
      .map(key => textOf(of[key]))
      .join()
  function tower() {
    const { lineId, towerId, towerNo } = record()
    return textOf(towerId) && [lineId, towerId, towerNo].join()
  }
  let asOpened = { record: {} as R, tower: '' }
  const isBegun = () => /[^,]/.test(readings())
  /** When the user has last filled one of the members in which something is read off, or that say where. */
  function lastEntered() {
    const members = [...kind.measured(record()), ...place.map(({ key }) => key)]
    const enteredAt = Math.max(0, ...members.map(member => noteOf(record(), member)?.at ?? 0))
    return getNowFormatDate(Math.min(Date.now(), enteredAt || Infinity))
  }
  const setTime = (inspectionDate?: string) => enterInto(record(), { inspectionDate } as Partial<R>)
  let before = { ...record() }
  watch(
    () => readings(),
    now => {
      const isNew = now !== readings(before)
      before = { ...record() }
      // with the first reading the time counts as entered by the user, and so is kept in the draft
      if (adds && isBegun()) setTime(showsLatest && isNew ? getNowFormatDate() : record().inspectionDate)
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
  const isOfEarlier = () => draft.resumed || wasLeftOpen

  /** Whether the form holds another measurement than the one that its time belongs to. */
  function isAnother() {
    // a correction leaves the time as it is, also that of the tower
    if (!adds || !isOfEarlier()) return false
    const hasMoved = !!asOpened.tower && tower() !== asOpened.tower
    return hasMoved || readings() !== readings(asOpened.record)
  }
  return {
    begin,
    isBegun,
    /** To be called right before the save. */
    renew() {
      if (isAnother()) setTime(lastEntered())
    },
    /** The present time; what was measured earlier keeps its own. */
    ofSave() {
      if (isAnother()) setTime(getNowFormatDate())
      return (isOfEarlier() && record().inspectionDate) || getNowFormatDate()
    },
  }
}
