import { alert } from '@/core/feedback'
import { placeOf, travelTo } from './navigation'
import { goto } from '@/core/screens'
import type { PatrolEntry } from '@/domain/visit/target'
import { gotoQianDao as checkIn } from './nearby'

export type { PatrolEntry }

/** The kind of a patrol in one word. */
export function patrolKindOf({ workType, workContent }: PatrolEntry) {
  if (String(workType) === '-1') return '日常'
  if (String(workContent) === '2') return '监察'
  return String(workType) === '4' ? '特殊' : '计划'
}

/** Somebody else is patrolling there. */
export const heldByOther = ({ opstatus, ismyflag }: { opstatus?: unknown; ismyflag?: unknown }) =>
  !['-1', '2'].includes(String(opstatus ?? -1)) && String(ismyflag) !== '1'

/**
 * Opens the check-in for a tower or a channel. Mode "1" is for dispatched tasks: one that a colleague has begun stays
 * closed. Mode 0 is for towers that simply lie near: anyone may patrol there.
 */
export function gotoQianDao(
  entry: PatrolEntry,
  mode: 0 | '1',
  { channel = String(entry.objType) === '2', held = heldByOther(entry) } = {},
) {
  if (mode === '1' && held) {
    return void alert('巡视', `该${channel ? '通道' : '杆塔'}已由${entry.opusername ?? '其他人员'}巡视，不可操作！`)
  }
  if (channel) {
    // the channel's page reads `opid`, and writes it at a check-in: an entry without `opId` must not erase it
    const { towerName, opId: opid } = entry
    const tongdaoItem = Object.assign(entry, { taskFlag: 1, name: entry.name || towerName }, opid ? { opid } : {})
    return goto('qianDao_tdkh', { tongdaoItem })
  }
  if (mode === 0) return checkIn(entry)
  goto('qianDao', { qianDaoTowerParams: entry })
}

/** Leads the user to a tower. */
export const travelToTower = async (entry: PatrolEntry) =>
  travelTo(await placeOf(entry.basCTower ?? entry), entry.towerName, entry.id)
