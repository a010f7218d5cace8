import { http } from '@/core/http'
import { asList } from '@/core/locals'

/** The levels of a type of crossed object; nothing when the server names none. */
export async function levelsOf(kywType = '') {
  const url = '/olvuDetectionJcky/getKywLevelList'
  const { t } = await http<{ ylzd1: string; ylzd2: string }[] | undefined>({ method: 'get', url, params: { kywType } })
  return t ? asList(t).map(level => ({ value: level.ylzd1, label: level.ylzd2 })) : undefined
}
