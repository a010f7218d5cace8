import { account, context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { locals, storedList } from '@/core/locals'
import { entryOf } from '@/core/outbox'
import { visitFiles } from '@/domain/local/visits'
import { deleteFileByPath } from '@/plugins/files'
import { isOnTheWay, type PhotoUnit } from './unitList'

declare module '@/core/locals' {
  interface Stored {
    yupaizhaoList: KeptDay[]
  }
}

const key = 'yupaizhaoList'
/** What was taken for one tower on one day. Beside these members there is one whose name is the tower's id. */
interface KeptDay {
  /** The units as the page held them. */
  value: PhotoUnit[]
  time: string
  /** Whose photos they are. */
  account: string
}

const filesOf = (units: PhotoUnit[]) => units.flatMap(unit => unit.photoList.map(photo => photo.imageURI))
/** A check-in may have taken photos over just before the client was closed: the files of a visit stay. */
async function deleteUnlessInVisit(files: string[]) {
  if (!files.length) return
  const inVisits = (await visitFiles.all({ filepath: files })).map(file => file.filepath)
  for (const file of files) if (!inVisits.includes(file) && !entryOf(file)) void deleteFileByPath(file)
}

/**
 * Photos taken on the way to a tower. They lie on the phone until a check-in has opened the record they belong to, also
 * when that is after midnight. Those of earlier days are deleted with the next photo on the way to another tower, but not
 * where a check-in has got no answer.
 */
export function earlyPhotos(towerId: string) {
  const keptDays = () => storedList(key)
  const isUsers = (day: KeptDay) => day.account === account()
  const isMine = (day: KeptDay) => towerId in day && isUsers(day)
  const isToday = ({ time }: KeptDay) => time === getNowDate()
  /** A check-in has gone out at its tower since, and got no answer: the server may have opened the visit. */
  const mayBeBegun = (day: KeptDay) =>
    storedList('xunshi_visits').some(({ opid, dayTaskId }) => {
      const [user, tower, checkedIn] = opid.split('/') // see `visitToBegin`
      return dayTaskId !== undefined && user === context.user.id && tower in day && checkedIn >= day.time
    })
  return {
    units: () => keptDays().flatMap(day => (isMine(day) ? day.value : [])),
    /** Writes the units down as they are now. Photos of earlier days, for towers never reached, are deleted. */
    keep(units: PhotoUnit[]) {
      const value = units
        .filter(unit => isOnTheWay(unit) && unit.photoList.length)
        .map(unit => ({ ...unit, photoList: unit.photoList.map(({ preview: _, ...photo }) => photo) }))
      const isStale = (day: KeptDay) => isUsers(day) && !isToday(day) && !mayBeBegun(day)
      const shown = filesOf(value)
      const stale = keptDays()
        .filter(isStale)
        .flatMap(day => filesOf(day.value))
      void deleteUnlessInVisit(stale.filter(file => !shown.includes(file)))
      const today = value.length ? [{ value, time: getNowDate(), account: account(), [towerId]: 1 }] : []
      locals.setObject(key, [...keptDays().filter(day => !isMine(day) && !isStale(day)), ...today])
    },
    forget: () =>
      locals.setObject(
        key,
        keptDays().filter(day => !isMine(day)),
      ),
  }
}
