import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { http, type Params } from '@/core/http'
import type { Position } from '@/core/position'
import type { TowerPrefill } from '@/domain/detection/towerPrefill'
import type { Tower } from '@/domain/towers/records'
import { allPages, counted, type PageRequest, serverPage } from '@/kit/list'
import type { StoredFile } from '@/kit/record/storedFiles'

/**
 * A quick note (`suishouji`): a problem that a lineman writes down at a tower in a few taps. Later it is reported in
 * full, as a defect or a hazard, or ignored.
 */
export interface QuickNote extends TowerPrefill {
  id?: string
  /** The id that its files were sent under before it was saved. */
  ssjId?: string
  towerName?: string
  /** Found on a professional ("1") or on a special patrol ("2"). */
  qtSource?: string
  qtSourceStr?: string
  qtRemarks?: string
  /** The equipment: facility, device type, device and part. */
  sdssStr?: string
  sblxStr?: string
  sdsbStr?: string
  sbbjStr?: string
  /** The patrol on which it was made. */
  xsopId?: string
  imageList?: StoredFile[]
  whAudioRecorderList?: StoredFile[]
  office?: { id: string }
  /** In the list: who wrote it, and when. */
  createName?: string
  discoveryTime?: string
  /** Its tower. Only the request that begins a report of the note brings it. */
  basCTower?: Tower
}
/** Where its tower stands, in all datums. Nothing where the server does not say. */
export function placeOfNote({ basCTower: tower }: QuickNote = {}): Position | undefined {
  const [latitude, lontitude] = [tower?.latitudeGps ?? tower?.wdgps, tower?.longitudeGps ?? tower?.jdgps]
  if (!tower || !Number(latitude) || !Number(lontitude)) return undefined
  const { latitudeBaidu: baiduwd, longitudeBaidu: baidujd, latitudeGb: googlewd, longitudeGb: googlejd } = tower
  return { latitude: latitude!, lontitude: lontitude!, baiduwd, baidujd, googlewd, googlejd }
}
/**
 * What the form opens with. `show`: "1" shows a saved note; "0" writes a new one, and offers the towers nearby; "2"
 * writes one without that offer.
 */
export type NoteOpening = QuickNote & { show: '0' | '1' | '2' }

/** The name of a new note's draft: one for each visit of a tower, and one for a note that is begun in the list. */
export const noteDraft = ({ xsopId, towerId }: QuickNote) => `note_${xsopId ?? ''}_${towerId ?? ''}`

export const noteRows = (pageNo: number, params: Params, took?: PageRequest['took']) =>
  serverPage<QuickNote>(pageNo, {
    method: 'post',
    url: '/olvuScribblings/list',
    params,
    timeout: 15_000,
    success: '0',
    paging: counted(8),
    took,
  })

/** Whether a note has been reported or ignored. False where the server does not say. */
export async function isHandled({ id, lineName = '', towerNo = '' }: QuickNote) {
  // the server decodes line and tower in two different ways
  const params = { isDeal: '1', lineName: uriText(lineName), towerNo: escape(towerNo) }
  const handled = await allPages(
    pageNo => noteRows(pageNo, params),
    row => row.id === id,
    // one tower has few of them, and a save on a weak signal waits for this
    3,
  )
  return !!handled.rows?.some(row => row.id === id)
}

/** A stored note; without an id, what a new note begins with. */
export const askNote = (id = '') =>
  http<QuickNote>({
    method: 'post',
    url: '/olvuScribblings/form',
    params: { id, userId: context.user.id },
    timeout: 15_000,
  })
