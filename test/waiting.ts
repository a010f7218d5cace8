import { vi } from 'vitest'
import { account, context } from '@/core/context'
import { qavdb } from '@/core/database'
import { getNowDate } from '@/core/dates'
import { feedback } from '@/core/feedback'
import { goto } from '@/core/screens'
import { type LocalDanger, saveDanger } from '@/domain/local/dangers'
import { faultOrders, savePatrol } from '@/domain/local/faults'
import { saveSpotRecord } from '@/domain/local/spotRecords'
import { checkIn, storeCheckOut, clipFile, type LocalVisit, type NewVisitFile } from '@/domain/local/visits'
import { offineFaultPatrolRecordCtrl } from '@/modules/dayplanpatrol/records/faultPatrolRecord_offline'
import { rgMyXunshiRecordOfflineCtrl } from '@/modules/dayplanpatrol/records/rgMyXunshiRecord_offline'
import { uploadSections } from '@/modules/offline/uploads/sections'
import type { ListScreen } from '@/kit/list/listScreen'
import { localFile, openScreen } from './client'

// Work that waits on the phone of whoever is signed in, and the four controls that send it.

export const photo = (name: string, more: Partial<NewVisitFile> = {}) => ({
  filepath: localFile(`${name}.jpg`),
  ...more,
})
export const clip = (name: string) =>
  clipFile({ name, fullPath: localFile(`${name}.mp4`), picPath: localFile(`${name}-cover.jpg`) })

export const waiting = {
  /** A finished visit of the tower of that number; its id is "v" and the number. */
  async visit(no: string, files: NewVisitFile[] = [], more: Partial<LocalVisit> = {}) {
    const tower = { opobjid: `l-qd-${no}`, opobjname: `泉东线${no}`, tower_no: no, line_name: '泉东线' }
    const columns = { opid: `v${no}`, ...tower, sspflag: '0', major: '1', op_type: '1', ...more }
    const at = { latitude: 36.66, lontitude: 117.05 }
    return storeCheckOut(await checkIn(columns, at, files), at)
  },
  /** Its files are voice notes where their names end in ".m4a". */
  problem(id: string, no: string, names: string[] = [], more: Partial<LocalDanger> = {}) {
    const by = { recordUserId: context.user.id, current: context.user.id, startTimeStr: `${getNowDate()} 08:00:00` }
    const files = names.map(name => ({
      id: name,
      record_id: id,
      filepath: localFile(name),
      ...(name.endsWith('.m4a') ? { type: '2', millisecond: '3' } : { type: '1' }),
    }))
    return saveDanger({ id, ...by, recordTower: `l-qd-${no}`, recordRemarks: '锈蚀100%', ...more }, files)
  },
  spot(id: string, names: string[]) {
    const files = names.map((name, at) => ({
      id: name,
      record_id: id,
      order_num: at + 1,
      file_path: localFile(name),
      file_type: { m4a: '2', mp4: '3' }[name.slice(-3)] ?? '1',
      pic_path: name.endsWith('.mp4') ? localFile(`${name}.jpg`) : undefined,
    }))
    return saveSpotRecord({ id, pat_user: context.user.id, pat_org: 'o-1', pat_time: '2026-12-01 08:00:00' }, files)
  },
  /** The search for one of the demo's orders, submitted. */
  async fault(number: number, names: string[] = []) {
    const id = `fp-${number}`
    await qavdb.transaction([faultOrders.insert({ id, account: account(), patrol_no: `GZXS-010${number}` })])
    const tower = (no: number, section: number) => {
      return { tower_id: `l-qd-${String(no).padStart(3, '0')}`, tower_no: String(no), section }
    }
    await savePatrol(id, {
      findings: { fault_found: '1', spot_weather: '晴', profile: '有闪络痕迹', start_time: '2026-12-01 08:00' },
      towers: [tower(9, 1), tower(10, 1), tower(12, 2)],
      newPhotos: names.map(name => localFile(name)),
      photoName: at => `图${at}`,
      submitted: true,
    })
  },
}

/**
 * Lets fake time pass until the work has ended. Each question gets the first of `buttons` that it has, else its main
 * one; answers all that the user has been asked and told.
 */
export async function through(work: Promise<unknown>, ...buttons: string[]) {
  const told = new Set<string>()
  let ended = false
  const end = work.finally(() => (ended = true))
  const hear = () => {
    for (const { text } of feedback.toasts.splice(0)) told.add(text)
    for (const one of feedback.questions.slice()) {
      told.add(`${one.title}: ${one.text}`)
      one.answer(!buttons.includes(one.cancel!))
    }
  }
  do {
    await vi.advanceTimersByTimeAsync(100)
    hear()
  } while (!ended)
  await end
  return [...told]
}

async function opened<R>(ctrl: () => ListScreen<R>) {
  const list = openScreen(ctrl).ctrl
  await list.list.refresh()
  return list
}
export const visitList = () => opened(rgMyXunshiRecordOfflineCtrl)
export const faultList = () => opened(offineFaultPatrolRecordCtrl)
export async function dataCentre() {
  goto('offLine')
  const [visits, spots, dangers] = openScreen(uploadSections).ctrl
  await vi.advanceTimersByTimeAsync(1)
  return { visits, spots, dangers }
}

function uploadAll<R>(list: ListScreen<R>) {
  list.ticks!.tapAll()
  return list.tickActions()[0].tap()
}
export const send = {
  visits: async () => uploadAll(await visitList()),
  faults: async () => uploadAll(await faultList()),
  spots: async () => (await dataCentre()).spots.tap(),
  dangers: async () => (await dataCentre()).dangers.tap(),
}
