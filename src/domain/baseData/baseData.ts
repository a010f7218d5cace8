import { account, context, isProvincial } from '@/core/context'
import { qavdb, uavdb } from '@/core/database'
import { baseDicts } from '@/core/dicts'
import type { Answer } from '@/core/http'
import { locals } from '@/core/locals'
import type { RowOf } from '@/core/tables'
import { payloadOf, unreadable, unwatched } from '@/kit/download/download'
import { dictionaries, forgetDictionaries } from '@/kit/form/dictionaries'
import {
  type BaseData,
  baseLists,
  clearanceRules,
  config,
  contents,
  defectTypes,
  dictItems,
  flightParts,
  replaceDroneParts,
  replaceGeneral,
  towerModels,
} from './baseTables'

/**
 * The base data: how each company has configured its work, and the lists that all forms choose from. It comes in one
 * large answer, which the phone keeps for the deployment that it came from.
 */
declare module '@/core/locals' {
  interface Stored {
    /** The deployment and the user whose base data the tables hold, and when they were downloaded. */
    baseData: { serverUrl: string; time: number; userId: string }
  }
}

/** Replaces the base data by the server's. Where that fails, the old data stay. */
export async function downloadBaseData(run = unwatched()) {
  const { serverUrl } = context
  const userId = context.user.id
  const answer = await run.ask<Answer<BaseData | undefined>>({
    method: 'get',
    server: 'edition',
    url: isProvincial() ? '/base/app/offLine/findAllList' : '/offline/findAllList',
    params: { ownerId: userId },
    // the main server may take long over it: no limit but that of every download
    timeout: isProvincial() ? undefined : 10_000_000_000,
  })
  const lists = payloadOf(answer)
  // a server may leave out a list, but not all of them
  if (!baseLists.some(name => lists[name])) throw unreadable()
  const forClient = replaceGeneral(lists, run)
  const forFlightApp = replaceDroneParts(lists)
  await qavdb.transaction(forClient)
  locals.setObject('baseData', { serverUrl, time: Date.now(), userId })
  forgetDictionaries()
  // a flight app that has not made its tables yet gets the parts with the next download
  await uavdb.transaction(forFlightApp).catch(() => {})
}

/** The tables hold the base data of this deployment, not of another that the phone was used with. */
const isOurs = () => locals.getObject('baseData').serverUrl === context.serverUrl
const staleAfter = 24 * 3_600_000
/** How long a user waits for the download, which then goes on without him. */
const patience = 20_000
/** The downloads under way, by account: one that is answered after somebody else has logged in stores nothing. */
const underway = new Map<string, Promise<boolean>>()
/** Downloads the base data, or waits for the download that is under way. Returns whether it went well. */
function download() {
  const owner = account()
  const running = underway.get(owner)
  if (running) return running
  const run = downloadBaseData()
    .then(
      () => true,
      () => false,
    )
    .finally(() => underway.delete(owner))
  underway.set(owner, run)
  return run
}

/** The phone has this deployment's base data, however old, and whoever has downloaded it. */
async function isOnPhone() {
  // a database that was damaged begins empty
  return isOurs() && (await config.count().catch(() => 0)) > 0
}
function isCurrent() {
  const { time = 0, userId } = locals.getObject('baseData')
  // the clearance rules are each user's own; the other tables are the same for all
  return Date.now() - time <= staleAfter && userId === context.user.id
}
/**
 * True when the phone has this deployment's base data. Where it has none, the user waits for the download; old data is
 * renewed without his notice.
 */
export async function haveBaseData() {
  if (await isOnPhone()) {
    if (!isCurrent()) void download()
    return true
  }
  let timer: ReturnType<typeof setTimeout> | undefined
  const givenUp = new Promise<boolean>(resolve => {
    timer = setTimeout(resolve, patience, false)
  })
  return Promise.race([download(), givenUp]).finally(() => clearTimeout(timer))
}

/** Renews old base data, and a colleague's, after a login. False when the download failed. */
export const renewBaseData = async () => ((await isOnPhone()) && isCurrent()) || download()

/** How much of this deployment's base data the phone has; asks no server. */
export const baseDataCount = async () => (isOurs() ? config.count() : 0)

/** What all companies have configured under a code. */
export const configItems = async (code: string) => (isOurs() ? config.all({ code }) : [])
/** The company whose values hold for all that have none of their own. */
const platform = 'qavwgzb'
/** The value that holds under a code for the user's company; nothing where none is configured. */
export async function companyConfig(code: string) {
  const rows = await configItems(code)
  const ofCompany = rows.find(row => row.company_id === context.user.companyId)
  const ofPlatform = rows.findLast(row => row.company_id === platform)
  // a single row holds for all companies
  const row = rows.length === 1 ? rows[0] : (ofCompany ?? ofPlatform)
  return row && (row.value ?? '')
}

/** What a patrol looks for, and a photo can show to be abnormal. */
export type PatrolContent = RowOf<typeof contents>
export const patrolContents = async () => (isOurs() ? contents.all({}, { order: 'sort, rowid' }) : [])

/** The items of a dictionary on the phone, those of all companies, in the server's order or by their `sort`. */
export async function localDictItems(type: string, order: 'rowid' | 'sort, rowid' = 'rowid') {
  const rows = isOurs() ? await dictItems.all({ type }, { order }) : []
  return rows.map(({ value = '', label = '', required }) => ({ value, label, required }))
}
baseDicts.find = type => localDictItems(type, 'sort, rowid')
/** The same for a form's field: `{ key: 'dangerRange', dict: localDict('DANGER_TYPE_DESCRIBE_GRADE') }`. */
export const localDict = dictionaries(type => localDictItems(type, 'sort, rowid'))

/** The user's clearance rule for a line of that voltage grade over an object of that type and level. */
export const clearanceRule = async (of: Record<'voltageGrade' | 'kywType' | 'kywLevel', string>) =>
  isOurs()
    ? clearanceRules.one({
        user_id: context.user.id,
        kywtype: of.kywType,
        kywlevel: of.kywLevel,
        voltage_grade: of.voltageGrade,
      })
    : undefined

export const localDefectTypes = async () => (isOurs() ? defectTypes.all() : [])
/** The parts of a tower that can be photo units: the second level of the part library. */
export const unitParts = async () => (isOurs() ? flightParts.all({ PART_LEVEL: '2' }) : [])
/** The templates of what a drone photographs, one for each type of tower. */
export const partTemplates = async () => (isOurs() ? towerModels.all() : [])
