import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { localDictItems } from '@/domain/baseData/baseData'
import { orOnPhone } from '@/kit/load'

/** The value of a level contains that of its type, anywhere but at the end: "1-1" and "31-2" are levels of "1". */
export async function levelsOnPhone(kywType: string) {
  const all = await localDictItems('JCGL_KYW_LEVEL')
  const levels = all.filter(({ value }) => value.slice(0, -1).toLowerCase().includes(kywType.toLowerCase()))
  return levels.length ? levels : undefined
}
/** The levels of a type of crossed object; nothing when the server names none. */
export const levelsOf = (kywType = '') =>
  orOnPhone(
    async () => {
      const request = { method: 'get', url: '/olvuDetectionJcky/getKywLevelList', params: { kywType } } as const
      const { t } = await http<{ ylzd1: string; ylzd2: string }[] | undefined>(request)
      return t ? asList(t).map(level => ({ value: level.ylzd1, label: level.ylzd2 })) : undefined
    },
    async () => (kywType ? levelsOnPhone(kywType) : undefined),
  )
