import { asList } from '@/core/locals'
import { findSymptoms, haveLibrary, type LibraryEntry } from '@/domain/local/riskLibrary'
import { orOnPhone, unrefused } from '@/kit/load'

export type { LibraryEntry }

/** The levels of the standard risk library, from the facility down to the grade that a symptom has. */
export const parts = ['sdss', 'sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx', 'fxdj'] as const
export type Part = (typeof parts)[number]
/** What has been chosen from the library: each level by its id, and the text that is shown. */
export type Classification = { [P in Part as `${P}_value` | `${P}_value_str`]?: string }

/** Device and part share one text: "绝缘子-钢帽". */
export const classificationOf = (entry: LibraryEntry): Classification => ({
  sdss_value: entry.facilitieId,
  sdss_value_str: entry.facilitieName,
  sblx_value: entry.deviceTypeId,
  sblx_value_str: entry.deviceTypeName,
  sdsb_value: entry.deviceId,
  sbbj_value: entry.partId,
  sbbj_value_str: [entry.deviceName, entry.partName].filter(Boolean).join('-'),
  fxlx_value: entry.dangerId,
  fxlx_value_str: entry.dangerName,
  fxbx_value: entry.id,
  fxbx_value_str: entry.describe,
  fxdj_value: entry.grade,
  fxdj_value_str: entry.gradeStr,
})

/** `keys` are words with commas between them. Without signal they are looked for in the library on the phone. */
export async function searchLibrary(keys: string): Promise<LibraryEntry[]> {
  const what = { method: 'get', url: '/danger/getDangerInfoBykeys', params: { keys }, timeout: 15_000 } as const
  // an object, as words that match nothing are no failure
  const { entries } = await orOnPhone(
    async () => ({ entries: asList(await unrefused<LibraryEntry[]>(what)) }),
    async () => ((await haveLibrary()) ? { entries: await findSymptoms(keys.split(',').filter(Boolean)) } : undefined),
  )
  return entries
}
