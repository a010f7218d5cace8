import { localDictItems } from '@/domain/baseData/baseData'
import { type Dictionary, dictItems } from '@/kit/form'
import { orOnPhone } from '@/kit/load'

/**
 * Without signal the choices of a form are those of the last time. One that was never opened with signal has those of the base
 * data: a tower is measured where it stands.
 */
export const orInBaseData =
  (dict: (type: string) => Dictionary) =>
  (type: string): Dictionary =>
  () =>
    orOnPhone(dict(type), () => localDictItems(type, 'sort, rowid'))
/** The same for a dictionary of the main server. */
export const detectionDict = orInBaseData(type => () => dictItems(type))
