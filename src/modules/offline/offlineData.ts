import { account, context, keptAtLogout } from '@/core/context'
import { ensureTables, qavdb } from '@/core/database'
import { http, ok, RequestFailed } from '@/core/http'
import { locals, saveSetting, setting } from '@/core/locals'
import { isOffLine } from '@/core/offlineMode'
import { myDangers } from '@/domain/local/dangers'
import { countOfToday, storeTaskTowers, type TaskTower } from '@/domain/local/planDownloads'
import { spotRecords } from '@/domain/local/spotRecords'
import { unsentVisits, visits } from '@/domain/local/visits'
import { DownloadRefused } from '@/kit/download/download'
import { downloadTowers } from './downloads/requests'

// What the client puts on the phone by itself, so that a user who loses the signal is not left with nothing.

declare module '@/core/locals' {
  interface Stored {
    local_checkedTable_flag: { checked: number }
  }
  interface Settings {
    /** The login whose towers and tasks have been fetched. */
    offlineDataLogin: string
  }
}
declare module '@/core/context' {
  interface Context {
    /** True when the download of the group's towers has finished. */
    towerOfflineFlag?: boolean
    /** False while today's task towers have just been refreshed. */
    canUpdateTaskFlag?: boolean
  }
}
keptAtLogout('canUpdateTaskFlag')

/** Makes the offline tables that are missing, on a phone where the shell has not made them. */
export async function checkOfflineDbTable() {
  const families = import.meta.glob(['@/domain/local/*.ts', '@/domain/baseData/baseTables.ts', '!**/*.test.ts'])
  await Promise.all(Object.values(families).map(load => load()))
  await ensureTables()
  locals.setObject('local_checkedTable_flag', { checked: 1 })
}

/** Once for each login, not with every start; what could not be had then is tried again by the next start. */
export async function afterLogin() {
  // a database that cannot be opened has said so
  const opened = await checkOfflineDbTable().then(
    () => true,
    () => false,
  )
  const login = `${account()} ${context.user.loginTime}`
  if (!opened || !context.user.id || isOffLine() || setting('offlineDataLogin') === login) return
  const [came] = await Promise.all([offlineTowerData(), refreshTasks({ quiet: true })])
  if (came) saveSetting('offlineDataLogin', login)
}

/** Downloads the towers of the user's own group; false when they did not come. */
export async function offlineTowerData() {
  const group = context.user.office?.id
  context.towerOfflineFlag = false
  try {
    if (group) await downloadTowers(group)
    return true
  } catch (failure) {
    // nobody has asked for them, so only trouble with the phone itself is worth a word
    if (failure instanceof RequestFailed || failure instanceof DownloadRefused) return false
    throw failure
  } finally {
    context.towerOfflineFlag = true
  }
}

const refreshPause = 100_000
/** Refreshes the user's task towers of today; at most once in 100 seconds. */
export async function updateTask() {
  if (context.canUpdateTaskFlag === false) return
  context.canUpdateTaskFlag = false
  setTimeout(() => (context.canUpdateTaskFlag = true), refreshPause)
  // a lineman without signal comes back from the camera all day long
  await refreshTasks({ quiet: isOffLine() })
}
/** What fails is tried again the next time. */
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
    if (ok(answer, '1') && Array.isArray(answer.t?.list) && account() === owner) await storeTaskTowers(answer.t.list)
  } catch (failure) {
    if (!(failure instanceof RequestFailed)) console.warn('tasks not refreshed', failure)
  }
}

/** True when records that the user has made without signal still wait for their upload. */
export async function offlineDataFlag() {
  const patrols = (await visits.all(unsentVisits())).filter(visit => visit.sspflag !== '1')
  return patrols.length + (await myDangers()).length + (await spotRecords.count({ account: account() })) > 0
}

// the browser tests put rows on the phone with these
Object.assign(window, { qavdb, account })
