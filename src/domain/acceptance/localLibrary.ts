import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { type Answer, type Params } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { localDictItems } from '@/domain/baseData/baseData'
import { defectCategory, defectiveParts, defectLocation, partKinds, partTypes } from '@/domain/local/acceptance'
import { type Download, DownloadRefused, listOf, listsOf, unreadable } from '@/kit/download/download'
import { type AssumedEntry, partKindsUrl, partTypesUrl } from './assumed'
import type { Library, ThirdLevel } from './defectForm'

const mine = () => ({ user_id: context.user.id })
/** `sort` is a text, in which 10 would come before 2. */
const bySort = { order: 'sort + 0, rowid' }
const named = (rows: { id: string; name?: string }[]) => rows.map(({ id, name = '' }) => ({ id, name }))

/** The library of parts as the user has downloaded it. */
export const localLibrary: Library = {
  types: async () => named((await partTypes.all(mine(), bySort)).map(row => ({ id: row.id, name: row.type_name }))),
  kinds: async part_type_id => named(await partKinds.all({ ...mine(), part_type_id }, bySort)),
  async third(different_parts_id) {
    // until the library has been downloaded, nobody knows what the kind has
    if (!(await havePartLibrary())) return
    const ofKind = async (table: typeof defectiveParts) =>
      named(await table.all({ ...mine(), different_parts_id }, bySort))
    return {
      defectiveParts: await ofKind(defectiveParts),
      defectLocation: await ofKind(defectLocation),
      defectCategory: await ofKind(defectCategory),
    }
  },
  points: () => localDictItems('ysxl_specific_points'),
  defectTypes: () => localDictItems('ysxl_defect_type'),
}
export const havePartLibrary = async () => (await partTypes.count(mine())) > 0

const batchSize = 6
/** Asks for the rows below each item, a few at a time. */
async function inBatches<Item, Row>(items: readonly Item[], ask: (item: Item) => Promise<Row[]>) {
  const rows: Row[] = []
  for (let start = 0; start < items.length; start += batchSize) {
    const answers = await Promise.all(items.slice(start, start + batchSize).map(ask))
    rows.push(...answers.flat())
  }
  return rows
}

/**
 * No request hands out the whole library: it is walked level by level. The phone keeps its old one until all of the new
 * one has come.
 */
export async function downloadPartLibrary(run: Download) {
  const rowsOf = (entries?: AssumedEntry[]) =>
    listOf(entries).map(({ id, name, typeName, code, sort }) => {
      if (!id) throw unreadable()
      return { id, name: typeName ?? name, code, sort, ...mine() }
    })
  async function level(url: string, params?: Params) {
    const answer = await run.ask<Answer<AssumedEntry[] | undefined>>({ method: 'get', url, params })
    const refusal = refusedInWords(answer)
    if (refusal) throw new DownloadRefused(refusal)
    return rowsOf(answer.t)
  }
  const types = await level(partTypesUrl)
  if (!types.length) throw new DownloadRefused('服务器未返回验收缺陷库')
  const kinds = await inBatches(types, async ({ id }) =>
    (await level(partKindsUrl, { id })).map(kind => ({ ...kind, part_type_id: id })),
  )
  type Lists = Partial<Record<keyof ThirdLevel, AssumedEntry[]>>
  const thirds = await inBatches(kinds, async ({ id }) => {
    const answer = await run.ask<Answer<Lists>>({ method: 'get', url: '/lineReYs/findFQList', params: { id } })
    return [{ id, lists: listsOf({ ...answer, t: answer.t ?? {} }) }]
  })
  const below = (list: keyof ThirdLevel) =>
    thirds.flatMap(({ id, lists }) => rowsOf(lists[list]).map(row => ({ ...row, different_parts_id: id })))

  await qavdb.transaction([
    ...[partTypes, partKinds, defectiveParts, defectLocation, defectCategory].map(table => table.remove(mine())),
    partTypes.insert(types.map(type => ({ ...type, type_name: type.name }))),
    partKinds.insert(kinds),
    defectiveParts.insert(below('defectiveParts')),
    defectLocation.insert(below('defectLocation')),
    defectCategory.insert(below('defectCategory')),
  ])
}
