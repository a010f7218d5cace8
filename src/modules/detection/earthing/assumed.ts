import { uriText } from '@/core/decodedTwice'
import type { Request } from '@/core/http'
import { membersOf } from '@/kit/form'
import { type Earthing, family, measured } from './requests'

/** Saves a signed first measurement. The server answers with its id in `t`. */
export const saveMeasurement = (record: Earthing): Request => ({
  method: 'post',
  url: `${family}/save`,
  params: {
    id: record.id,
    type: '1',
    ...membersOf(record, ['lineId', 'lineName', 'towerId', 'towerNo', 'isSameTowerName', 'officeId', 'officeName']),
    ...membersOf(record, ['towerType', 'towerTypeStr', 'instrument', 'instrumentStr', 'design']),
    ...membersOf(record, ['userId', 'personId', 'personName', 'imagePath', 'createDate', 'examineTime']),
    // a stored record may not name those who took part, and an empty text would erase them
    canyurenIds: record.canyurenIds,
    ...membersOf(record, ['weather', 'unit'], uriText),
    ...measured(record),
  },
})
