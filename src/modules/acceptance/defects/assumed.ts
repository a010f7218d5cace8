import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { type AssumedEntry, partKindsUrl, partTypesUrl } from '@/domain/acceptance/assumed'
import { orLastFound, unrefused } from '@/kit/load'

// No server is known to speak these: see docs/servers/.

async function entries(url: string, params?: Params) {
  const rows = await unrefused<AssumedEntry[]>({ method: 'get', url, params })
  return asList(rows).map(({ id, name, typeName }) => ({ id, name: typeName ?? name ?? '' }))
}
export const partTypes = () => orLastFound('newLinePartTypes', () => entries(partTypesUrl))
export const partKinds = (id: string) => orLastFound(`newLineParts_${id}`, () => entries(partKindsUrl, { id }))

/** Stores a defect without submitting it. */
export const saveOnly = '/lineReYs/saveDangerous'

export const decisions = [
  { value: 'yes', label: '通过' },
  { value: 'no', label: '核销' },
]
export const recheckResults = [
  { value: 'yes', label: '已消缺' },
  { value: 'no', label: '未消缺' },
]
/** Whether a defect keeps the line from being energised. */
export const yesOrNo = [
  { value: '1', label: '是' },
  { value: '0', label: '否' },
]
export const defectOrHazard = [
  { value: '0', label: '缺陷' },
  { value: '1', label: '隐患' },
]

/** A day's defects: the first list in `day`, whatever the server calls it. */
export const defectsOfDay = <Defect>(day: object) => asList(Object.values(day).find(Array.isArray) as Defect[])
