import type { Answer } from '@/core/http'
import { asList } from '@/core/locals'
import type { Entry } from '@/domain/classification/classification'
import type { LibraryEntry } from '@/domain/classification/riskLibrary'
import { storeLibrary } from '@/domain/local/riskLibrary'
import { type Download, DownloadRefused, listOf, unreadable } from '@/kit/download/download'

/** No request hands out the library as such; a search without words may. */
async function searchAll(run: Download) {
  const what = { method: 'get', url: '/danger/getDangerInfoBykeys', params: { keys: '' }, timeout: 120_000 } as const
  const answer = await run.ask<Answer<LibraryEntry[]>>({ ...what, quiet: true }).catch(() => undefined)
  return asList(answer?.t)
}

/** What an entry adds to those above it, from the facility down to the symptom. */
const levels: ((entry: Entry) => Partial<LibraryEntry>)[] = [
  ({ id, name }) => ({ facilitieId: id, facilitieName: name }),
  ({ id, typeName }) => ({ deviceTypeId: id, deviceTypeName: typeName }),
  ({ id, partId = id, deviceId, name = '' }) => {
    const [deviceName, ...part] = name.split('-')
    return { id: partId, partId, deviceId, deviceName, partName: part.join('-') }
  },
  ({ id, name }) => ({ dangerId: id, dangerName: name }),
  ({ describe, grade, gradeStr }) => ({ describe, grade, gradeStr }),
]
const atOnce = 6

/** The slow way, which every server knows: level by level, as a reviewer picks them. */
async function walk(run: Download) {
  let branches: Partial<LibraryEntry>[] = [{ id: '' }]
  for (const [index, adds] of levels.entries()) {
    const ask = ({ id }: Partial<LibraryEntry>) =>
      run.ask<Entry[] | ''>({ method: 'get', url: '/danger/getFengXianShiBie', params: { type: index + 1, id } })
    const below: typeof branches = []
    while (branches.length) {
      const some = branches.splice(0, atOnce)
      for (const [at, entries] of (await Promise.all(some.map(ask))).entries()) {
        below.push(...listOf(entries || []).map(entry => ({ ...some[at], id: entry.id, ...adds(entry) })))
      }
    }
    branches = below
  }
  return branches as LibraryEntry[]
}

/** Puts the server's risk library in the place of the phone's, which stays unless the whole new one has come. */
export async function downloadRiskLibrary(run: Download) {
  const found = await searchAll(run)
  const entries = found.length ? listOf(found) : await walk(run)
  if (!entries.length) throw new DownloadRefused('服务器未返回风险库')
  if (entries.some(entry => !entry.id)) throw unreadable()
  await storeLibrary(entries)
}
