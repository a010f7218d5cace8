import { account, context } from '@/core/context'
import { qavdb, type Statement } from '@/core/database'
import { dangerRecords } from './dangers'
import { faultFiles, faultOrders, faultTowers } from './faults'
import { measurementTables } from './measurements'
import { spotRecords } from './spotRecords'
import { visits } from './visits'

/** Where work waits for its upload, and the column that names its user. */
const owners = (): [table: string, column: string][] => [
  [visits.name, 'opuserid'],
  [dangerRecords.name, 'current'],
  [spotRecords.name, 'pat_user'],
  [faultFiles.name, 'user_id'],
  ...measurementTables().map((table): [string, string] => [table, 'user_id']),
]

/**
 * A phone may still hold unsent work of an earlier client, whose rows name their user but no deployment. They become the
 * account's of that user, or no screen would ever show them.
 */
export function takeOverEarlierRows() {
  const take = (table: string, owned: string, owner: string): Statement => ({
    sql: `UPDATE ${table} SET account = ? WHERE coalesce(account, '') = '' AND ${owned}`,
    params: [account(), owner],
  })
  return qavdb.transaction([
    ...owners().map(([table, column]) => take(table, `${column} = ?`, context.user.id)),
    // one that came from the server as patrolled holds no work, and would go up empty over what the server has
    take(
      faultOrders.name,
      `user_id = ? AND NOT (coalesce(status, '') = '3' AND coalesce(start_time, '') = '')`,
      context.user.id,
    ),
    take(faultTowers.name, `patrol_id IN (SELECT id FROM ${faultOrders.name} WHERE account = ?)`, account()),
  ])
}
