import { loading } from '@/core/feedback'
import { goto } from '@/core/screens'
import { unrefused } from '@/kit/load'
import type { TowerPrefill } from './towerPrefill'

/** What a new clearance record begins with; the last two are for a crossing that stands in the ledger. */
export interface CrossingPrefill extends TowerPrefill {
  detectionId?: string
  hwType?: '0'
}
const towerOf = ({ voltageGrade, towerId, towerNo, lineId, lineName }: TowerPrefill) => ({
  voltageGrade,
  towerId,
  towerNo,
  lineId,
  lineName,
})

/**
 * Begins a clearance record at the tower of a warning or a task. The server answers with the tower's entry in the
 * crossing ledger, or where there is none, with the tower itself, without an `id`.
 */
export async function newCrossingRecord(at: Omit<CrossingPrefill, 'hwType'>): Promise<void> {
  const url = '/olvuDetectionJcky/getTaiZhangRecodeId'
  const t = await loading(() =>
    unrefused<TowerPrefill & { id?: string }>({ method: 'post', url, params: { towerid: at.towerId } }),
  )
  if (!t) return goto('addJckyTaiZhangRecodeNew', { item: null, type: '0' })
  const jkItem: CrossingPrefill = t.id ? { ...towerOf(at), detectionId: at.detectionId, hwType: '0' } : towerOf(t)
  goto('addJckyTaiZhangRecodeNew', { item: t.id || t, type: '0', jkItem })
}
