import { account, context, isProvincial, keptAtLogout } from '@/core/context'
import { ensureTables, qavdb, uavdb } from '@/core/database'
import { http, ok, RequestFailed } from '@/core/http'
import { locals } from '@/core/locals'
import { isOffLine, worksOffline } from '@/core/offlineMode'
import { table } from '@/core/tables'
import { renewBaseData } from '@/domain/baseData/baseData'
import { downloadRiskLibrary } from './downloads/riskLibrary'
import { countOfToday, storeTaskTowers, type TaskTower } from '@/domain/local/planDownloads'
import { haveLibrary } from '@/domain/local/riskLibrary'
import { DownloadRefused, unwatched } from '@/kit/download/download'
import { files } from '@/plugins/files'
import { downloadTowers } from './downloads/requests'

// What the client downloads without being asked, so that a user who loses the signal is not left with nothing.

declare module '@/core/locals' {
  interface Stored {
    local_checkedTable_flag: { checked: number }
  }
}
declare module '@/core/context' {
  interface Context {
    /** False while the towers of the user's group are being downloaded. */
    towerOfflineFlag?: boolean
    /** False for 100 seconds after today's task towers were refreshed. */
    canUpdateTaskFlag?: boolean
    /** When today's task towers were last stored. */
    tasksStoredAt?: number
  }
}
keptAtLogout('canUpdateTaskFlag')

/**
 * When each part of what is needed without signal has come, and for which login. The table lies in the same database as
 * the parts: when that was damaged and begins empty, all parts come again.
 */
const arrivals = table('offline_part', { part: 'id', login: 'text', time: 'integer' })

/** Makes the offline tables that are missing, on a phone where the shell has not made them. */
async function checkOfflineDbTable() {
  // each of these files declares its tables when it is loaded
  const families = import.meta.glob([
    '@/domain/local/*.ts',
    '@/domain/baseData/baseTables.ts',
    '@/domain/measure/definitions.ts',
    '!**/*.test.ts',
  ])
  await Promise.all(Object.values(families).map(load => load()))
  await ensureTables()
  locals.setObject('local_checkedTable_flag', { checked: 1 })
}

/**
 * A login lasts for weeks: today's tasks are downloaded at every start of the client, the rest at the login. The towers
 * and the base data are renewed after each week. What has failed is tried again at the next start.
 */
export async function afterLogin() {
  // where the database cannot be opened, the user has been told so, and nothing could be stored
  const opened = await checkOfflineDbTable().then(
    () => true,
    () => false,
  )
  if (!opened || !context.user.id) return
  await Promise.all([refreshTasks({ quiet: true }), loginData()])
}
const week = 7 * 24 * 3_600_000
async function loginData() {
  if (isOffLine()) return
  const login = thisLogin()
  const parts = { towers: offlineTowerData, choices, baseData: renewBaseData, riskLibrary }
  for (const [part, fetchPart] of Object.entries(parts)) {
    const arrival = await arrivals.one({ part, login })
    if (Date.now() - (arrival?.time ?? 0) < week) continue
    const hasCome = await fetchPart()
    if (thisLogin() !== login) return
    if (!hasCome) continue
    await qavdb.transaction([arrivals.remove({ part }), arrivals.insert({ part, login, time: Date.now() })])
  }
}
const thisLogin = () => `${account()} ${context.user.loginTime}`
/** What forms at a tower are filled in with. Its code comes only now: the home does not wait for it. */
async function choices() {
  if (isProvincial()) return true
  const code = await import('./choices').catch(() => undefined)
  return !!code && hasCome(Promise.all([code.reportChoices(), code.colleagues(), code.companions()]))
}

/** Downloads the risk library, unless it is on the phone. A province's phones only fly offline: they need none. */
const riskLibrary = async () => isProvincial() || (await haveLibrary()) || hasCome(downloadRiskLibrary(unwatched()))

/** False when the download failed. As the user did not ask for it, he is only told of a failure of the phone itself. */
async function hasCome(download: Promise<unknown>) {
  try {
    await download
    return true
  } catch (failure) {
    if (failure instanceof RequestFailed || failure instanceof DownloadRefused) return false
    throw failure
  }
}

/** Downloads the towers of the user's own group; false when they did not come. */
async function offlineTowerData() {
  const group = context.user.office?.id
  context.towerOfflineFlag = false
  try {
    return !group || (await hasCome(downloadTowers(group)))
  } finally {
    context.towerOfflineFlag = true
  }
}

const refreshPause = 100_000
/** Refreshes the user's task towers of today, at most once in 100 seconds. */
export async function updateTask() {
  if (context.canUpdateTaskFlag === false) return
  context.canUpdateTaskFlag = false
  setTimeout(() => (context.canUpdateTaskFlag = true), refreshPause)
  // this runs at each return to the client, and so after each photo: without signal each would bring a message
  await refreshTasks({ quiet: worksOffline() })
}
/** Downloads the user's task towers of today. After a failure the old ones stay. */
export async function refreshTasks({ quiet = false } = {}) {
  const owner = account()
  try {
    const params = { userId: context.user.id, counts: await countOfToday() }
    const url = '/offline/findTaskDataList'
    const answer = await http<{ list?: TaskTower[] } | undefined>({
      method: 'get',
      url,
      params,
      timeout: 30_000,
      quiet,
    })
    if (!ok(answer, '1') || !Array.isArray(answer.t?.list) || account() !== owner) return
    await storeTaskTowers(answer.t.list)
    context.tasksStoredAt = Date.now()
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) console.warn('tasks not refreshed', failure)
  }
}

// the browser tests put rows and files on the phone with these
Object.assign(window, { qavdb, uavdb, files, account })
