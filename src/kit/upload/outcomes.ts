import { qavdb } from '@/core/database'
import { table } from '@/core/tables'

/** What earlier runs have learnt of a record or a file that is still on the phone. */
const attempts = table('upload_attempt', { id: 'id', outcome: 'text' }, { indexes: [['id']] })

export type Outcome =
  /** The record or file set out, and no answer came: the server may have it. */
  | 'unanswered'
  /** One of the record's files was not taken by the server, or is missing on the phone. */
  | 'fileNotTaken'
  /** The server did not take the record. */
  | 'notTaken'

export const happened = async (id: string, outcome: Outcome) => (await attempts.count({ id, outcome })) > 0
/** Whether an upload got no answer: the server may have the record. It has none that it refused. */
export const isInDoubt = async (id: string) => (await happened(id, 'unanswered')) && !(await happened(id, 'notTaken'))

// a full phone must still be able to upload: that is how it gets its room back
const tolerated = (failure: unknown) => console.warn('attempt not noted', failure)
export const note = (ids: string[], outcome: Outcome) =>
  qavdb
    .transaction([attempts.remove({ id: ids, outcome }), attempts.insert(ids.map(id => ({ id, outcome })))])
    .catch(tolerated)
export const forget = (ids: string[], outcomes: Outcome[]) =>
  qavdb.transaction([attempts.remove({ id: ids, outcome: outcomes })]).catch(tolerated)
