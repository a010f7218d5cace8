import { onScopeDispose } from 'vue'
import { updateBackLog } from '@/core/helpers'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { recordWalk, type WalkOptions } from './walk'

type Reviewed = Pick<DangerRecord, 'id' | 'dangerRecordType' | 'recordTower'>
/** A list of the O&M edition that waits under its reviews: 7 the to-do, 8 the hazards' review list, 9 the defects'. */
interface Opener {
  deleteItem_type: 7 | 8 | 9
  remove: (record: Reviewed) => unknown
}
const openers = new Set<Opener>()

/**
 * The list's end of the trail: for as long as the list is open, `remove` is told of each record that a review above it
 * has dealt with. It keeps its rows for the walk with `dangerPage(true, 'nextListYJ')` or `rememberRows`.
 */
export function publishRemover(deleteItem_type: Opener['deleteItem_type'], remove: Opener['remove']) {
  const opener = { deleteItem_type, remove }
  openers.add(opener)
  onScopeDispose(() => openers.delete(opener))
}

/**
 * The review's end: `at` for each record that it shows, `done` after a step or a deletion that the server has taken.
 * With `backlog` the server's to-do counts are told too.
 */
export function recordTrail({ backlog, ...options }: WalkOptions & { backlog: boolean }) {
  const opener = [...openers].at(-1)
  const walk = recordWalk(options, opener?.deleteItem_type === 9 ? 'nextYJList' : 'nextListYJ', '已是最后一条！')
  return Object.assign(walk, {
    done(record: Reviewed) {
      const dangerType = opener && { 7: Number(record.dangerRecordType), 8: 1, 9: 2 }[opener.deleteItem_type]
      if (backlog && (dangerType === 1 || dangerType === 2)) void updateBackLog(2, record.recordTower ?? '', dangerType)
      opener?.remove(record)
      return walk.goOn()
    },
  })
}
