import { context, isProvincial } from '@/core/context'
import { qavdb, type Value } from '@/core/database'
import { http, ok } from '@/core/http'
import { asList, locals } from '@/core/locals'
import { type RowOf, table } from '@/core/tables'

/**
 * What the servers say once for all: how each company has configured its work, and the lists that go with it. It comes
 * in one large answer, so the phone keeps it, for the deployment that it came from.
 */
declare module '@/core/locals' {
  interface Stored {
    /** Whose base data the tables hold, and since when. */
    baseData: { serverUrl: string; time: number }
  }
}

export interface BaseData {
  cList?: {
    id: string
    code: string
    value?: Value
    companyId?: string
    moduleId?: string
    name?: string
    sort?: Value
    showType?: Value
    dictType?: string
  }[]
  olvuXsTypes?: { id: string; name: string; type?: Value; sort?: Value; bxid?: string; bxName?: string }[]
}

const config = table(
  'cfg_module_item',
  {
    id: 'id',
    module_id: 'text',
    code: 'text',
    name: 'text',
    value: 'text',
    sort: 'integer',
    show_type: 'text',
    dict_type: 'text',
    company_id: 'text',
  },
  { indexes: [['code']] },
)
const contents = table('OLVU_XS_TYPE', {
  id: 'id',
  name: 'text',
  type: 'text',
  sort: 'integer',
  bxid: 'text',
  bxName: 'text',
})

const store = ({ cList, olvuXsTypes }: BaseData) =>
  qavdb.transaction([
    config.remove({}),
    config.insert(
      asList(cList).map(({ moduleId, showType, dictType, companyId, ...item }) => ({
        ...item,
        module_id: moduleId,
        show_type: showType,
        dict_type: dictType,
        company_id: companyId,
      })),
    ),
    contents.remove({}),
    contents.insert(asList(olvuXsTypes)),
  ])

/** Puts the server's base data in the place of the old; false when it refuses, and the old then stays. */
export async function downloadBaseData({ quiet = false } = {}) {
  const { serverUrl } = context
  const answer = await http<BaseData | undefined>({
    method: 'get',
    server: 'edition',
    url: isProvincial() ? '/base/app/offLine/findAllList' : '/offline/findAllList',
    params: { ownerId: context.user.id },
    timeout: isProvincial() ? undefined : 10_000_000_000,
    quiet,
  })
  if (!ok(answer, 1) || !answer.t || serverUrl !== context.serverUrl) return false
  await store(answer.t)
  locals.setObject('baseData', { serverUrl, time: Date.now() })
  return true
}

const isOurs = () => locals.getObject('baseData').serverUrl === context.serverUrl
const staleAfter = 24 * 3_600_000
/** Nobody stands at a tower for longer than this; the download then goes on without him. */
const patience = 20_000
let running: Promise<boolean> | undefined
const download = () =>
  (running ??= downloadBaseData({ quiet: true })
    .catch(() => false)
    .finally(() => (running = undefined)))

/** True when the phone has this deployment's base data. What is missing is fetched, what is old renewed unnoticed. */
export async function haveBaseData() {
  // a database that was damaged begins empty
  if (isOurs() && (await config.count().catch(() => 0))) {
    if (Date.now() - (locals.getObject('baseData').time ?? 0) > staleAfter) void download()
    return true
  }
  let timer: ReturnType<typeof setTimeout> | undefined
  const givenUp = new Promise<boolean>(resolve => (timer = setTimeout(resolve, patience, false)))
  return Promise.race([download(), givenUp]).finally(() => clearTimeout(timer))
}

/** The company whose values hold for all that have none of their own. */
const platform = 'qavwgzb'
/** What is configured under a code for the user's company; nothing when the reader's own default holds. */
export async function companyConfig(code: string) {
  const rows = isOurs() ? await config.all({ code }) : []
  const own = rows.find(row => row.company_id === context.user.companyId)
  const row = rows.length === 1 ? rows[0] : (own ?? rows.findLast(one => one.company_id === platform))
  return row && (row.value ?? '')
}

/** What a patrol looks for, and a photo can show to be abnormal. */
export type PatrolContent = RowOf<typeof contents>
export const patrolContents = async () => (isOurs() ? contents.all({}, { order: 'sort, rowid' }) : [])
