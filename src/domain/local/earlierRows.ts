import { account, context } from '@/core/context'
import { qavdb, type Statement } from '@/core/database'
import { note } from '@/kit/upload/attempts'
import { dangerRecords } from './dangers'
import { faultFiles, faultOrders, faultTowers } from './faults'
import { measurementTables } from './measurements'
import { spotRecords } from './spotRecords'
import { visits } from './visits'
import { waitingVisits } from './visitUploads'

/** Where work waits for its upload, and the column that names its user. */
const owners = (): [table: string, column: string][] => [
  [visits.name, 'opuserid'],
  [dangerRecords.name, 'current'],
  [spotRecords.name, 'pat_user'],
  [faultFiles.name, 'user_id'],
  ...measurementTables().map((table): [string, string] => [table, 'user_id']),
]

/**
 * A phone may still hold unsent work of an earlier client, whose rows name their user but no deployment. They become
 * those of the user's account, or no screen would ever show them.
 */
export async function takeOverEarlierRows() {
  const take = (table: string, owned: string, owner: string): Statement => ({
    sql: `UPDATE ${table} SET account = ? WHERE coalesce(account, '') = '' AND ${owned}`,
    params: [account(), owner],
  })
  const earlierVisits = await visits.all({ ...waitingVisits(), account: null, opuserid: context.user.id })
  const ids = earlierVisits.map(({ opid }) => opid)
  // any of them may have been sent, and its answer lost: the server is asked before it goes up
  await note(ids, 'unanswered')
  // an order that came from the server as patrolled holds no work, and would go up empty over what the server has
  const ordersToTake = `user_id = ? AND NOT (coalesce(status, '') = '3' AND coalesce(start_time, '') = '')`
  await qavdb.transaction([
    ...owners().map(([table, column]) => take(table, `${column} = ?`, context.user.id)),
    // an order that has been downloaded again since would stand there twice: a new copy that was not begun is deleted
    {
      sql: `DELETE FROM ${faultOrders.name} WHERE account = ? AND coalesce(start_time, '') = ''
        AND id IN (SELECT id FROM ${faultOrders.name} WHERE coalesce(account, '') = '' AND ${ordersToTake})`,
      params: [account(), context.user.id],
    },
    take(faultOrders.name, ordersToTake, context.user.id),
    take(faultTowers.name, `patrol_id IN (SELECT id FROM ${faultOrders.name} WHERE account = ?)`, account()),
  ])
}
