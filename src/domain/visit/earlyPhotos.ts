import { account } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { deleteFileByPath } from '@/core/helpers'
import { locals, storedList } from '@/core/locals'
import type { PhotoUnit } from './photoUnits'

declare module '@/core/locals' {
  interface Stored {
    yupaizhaoList: KeptDay[]
  }
}

const key = 'yupaizhaoList'
/** What was taken for one tower on one day: its units as the page held them. One more member is named by the tower's id. */
interface KeptDay {
  value: PhotoUnit[]
  time: string
  /** Whose they are; earlier releases named the user alone, or nobody. */
  account?: string
  userId?: string
}

/** Photos taken on the way to a tower: they lie on the phone until a check-in has opened the record they belong to. */
export function earlyPhotos(towerId: string) {
  const all = () => storedList(key)
  const isUsers = (day: KeptDay) => (day.account ?? account(day.userId)) === account()
  const isMine = (day: KeptDay) => towerId in day && isUsers(day)
  return {
    units: () => all().flatMap(day => (isMine(day) ? day.value : [])),
    /** Writes the units down as they are now. What he took for other towers on earlier days goes: nobody got there. */
    keep(units: PhotoUnit[]) {
      const time = getNowDate()
      const others = all().filter(day => !isMine(day))
      const isStale = (day: KeptDay) => day.time !== time && isUsers(day)
      for (const { value } of others.filter(isStale)) {
        for (const photo of value.flatMap(unit => unit.photoList)) void deleteFileByPath(photo.imageURI)
      }
      const value = units
        .filter(unit => unit.beforeQiandao === '1' && unit.photoList.length)
        .map(unit => ({ ...unit, photoList: unit.photoList.map(({ preview: _, ...photo }) => photo) }))
      const today = value.length ? [{ value, time, account: account(), [towerId]: 1 }] : []
      locals.setObject(key, [...others.filter(day => !isStale(day)), ...today])
    },
    forget: () =>
      locals.setObject(
        key,
        all().filter(day => !isMine(day)),
      ),
  }
}
