import type { Answer } from '@/core/http'
import { asList } from '@/core/locals'
import { isLost } from '@/core/upload'
import type { Entry } from '@/domain/classification/classification'
import type { LibraryEntry } from '@/domain/classification/riskLibrary'
import { storeLibrary } from '@/domain/local/riskLibrary'
import { type Download, DownloadRefused, listOf, unreadable } from '@/kit/download/download'

/** The server has no request for the whole library, but some servers answer it to a search without words. */
async function searchAll(run: Download) {
  const what = { method: 'get', url: '/danger/getDangerInfoBykeys', params: { keys: '' }, timeout: 120_000 } as const
  const search = (quiet: boolean) => run.ask<Answer<LibraryEntry[]>>({ ...what, quiet })
  // a search that got no answer is made once more, and then tells its failure: only a server that has answered without
  // entries is asked for the many lists below
  const answer = await search(true).catch(failure => (isLost(failure) ? search(false) : undefined))
  return asList(answer?.t)
}

/** The members that each level of the library fills, from the facility down to the symptom. */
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
const requestsAtOnce = 6

/** The slow way, which every server knows: level by level, as a reviewer picks them. */
async function walk(run: Download) {
  let parents: Partial<LibraryEntry>[] = [{ id: '' }]
  for (const [index, membersOf] of levels.entries()) {
    async function childrenOf(parent: Partial<LibraryEntry>) {
      const params = { type: index + 1, id: parent.id }
      const entries = await run.ask<Entry[] | ''>({ method: 'get', url: '/danger/getFengXianShiBie', params })
      return listOf(entries || []).map(entry => ({ ...parent, id: entry.id, ...membersOf(entry) }))
    }
    const children: typeof parents = []
    for (let from = 0; from < parents.length; from += requestsAtOnce) {
      const batch = parents.slice(from, from + requestsAtOnce)
      children.push(...(await Promise.all(batch.map(childrenOf))).flat())
    }
    parents = children
  }
  return parents as LibraryEntry[]
}

/** Puts the server's risk library in the place of the phone's, which stays unless the whole new one has come. */
export async function downloadRiskLibrary(run: Download) {
  const searched = await searchAll(run)
  const entries = searched.length ? listOf(searched) : await walk(run)
  if (!entries.length) throw new DownloadRefused('服务器未返回风险库')
  if (entries.some(entry => !entry.id)) throw unreadable()
  await storeLibrary(entries)
}
