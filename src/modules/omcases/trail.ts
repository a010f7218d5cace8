import { onScopeDispose } from 'vue'
import { updateBackLog } from '@/domain/danger/backLog'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { recordWalk, type WalkOptions } from '@/domain/review/walk'

type Reviewed = Pick<DangerRecord, 'id' | 'dangerRecordType' | 'recordTower'>
/** A list of the O&M edition from which reviews are opened: 7 the to-do, 8 the hazards' review list, 9 the defects'. */
interface OpenList {
  deleteItem_type: 7 | 8 | 9
  remove: (record: Reviewed) => unknown
}
const openLists = new Set<OpenList>()

/**
 * For a list: as long as it is open, a review calls `remove` with each record that it has dealt with. The list keeps
 * its rows for "下一条" with `dangerPage(true, 'nextListYJ')` or `rememberRows`.
 */
export function publishRemover(deleteItem_type: OpenList['deleteItem_type'], remove: OpenList['remove']) {
  const list = { deleteItem_type, remove }
  openLists.add(list)
  onScopeDispose(() => openLists.delete(list))
}

/**
 * For a review: it calls `at` for each record that it shows, and `done` after a step or a deletion that the server has
 * taken. With `backlog` the server's to-do counts are lowered too.
 */
export function recordTrail({ backlog, ...options }: WalkOptions & { backlog: boolean }) {
  const list = [...openLists].at(-1)
  const walk = recordWalk(options, list?.deleteItem_type === 9 ? 'nextYJList' : 'nextListYJ', '已是最后一条！')
  return Object.assign(walk, {
    done(record: Reviewed) {
      // 1 a hazard, 2 a defect
      const dangerType = list && { 7: Number(record.dangerRecordType), 8: 1, 9: 2 }[list.deleteItem_type]
      // `2` stands for the O&M edition
      if (backlog && (dangerType === 1 || dangerType === 2)) void updateBackLog(2, record.recordTower ?? '', dangerType)
      list?.remove(record)
      return walk.goOn()
    },
  })
}
