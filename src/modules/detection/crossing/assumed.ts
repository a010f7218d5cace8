import { uriText } from '@/core/decodedTwice'
import type { Request } from '@/core/http'
import type { MainCrossing } from '@/domain/crossings/records'
import { membersOf } from '@/kit/form'
import { circuitParams, type CrossingForm, crossingParams } from './requests'

/** Saves a clearance record; without `jckyid` the ledger has no entry for it yet. */
export const saveRecord = (record: CrossingForm): Request => ({
  method: 'post',
  url: '/olvuDetectionJcky/saveRecode',
  params: {
    ...crossingParams(record),
    ...circuitParams(record),
    ...membersOf(record, ['jckyid', 'distancesm', 'angle', 'ddjl', 'bkywgd', 'jkjj', 'device']),
    ...membersOf(record, ['surveyuser', 'surveydate']),
    // a stored record may not name those who took part, and an empty text would erase them
    canyurenIds: record.canyurenIds,
    ...membersOf(record, ['surveywd'], uriText),
  },
})

export const saveAcross = (record: Partial<MainCrossing>): Request => ({
  method: 'post',
  url: '/detect/saveAcross',
  params: {
    id: record.id,
    ...membersOf(record, ['officeId', 'userId', 'lineId', 'nzQTowerId', 'nzZTowerId']),
    ...membersOf(record, ['kyXTowerId', 'kyXTtLineId', 'kyXTtTowerId', 'kyXJd', 'kyXWd']),
    ...membersOf(record, ['kyDTowerId', 'kyDTtLineId', 'kyDTtTowerId', 'kyDJd', 'kyDWd']),
    ...membersOf(record, ['acrossType', 'nzType', 'status', 'transformDateStr']),
    ...membersOf(record, ['acrossName', 'milestone', 'bkyUnit', 'bkyUserName', 'bkyPhone', 'remarks'], uriText),
  },
})
