import { companyPlaces, placeFields } from '@/domain/pick/lineTower'
import type { nearTowers } from '@/domain/towers/nearChoice'
import { type Field, passes } from '@/kit/form'

/** What the user enters before the first node. */
export interface Header {
  /** The job type. */
  type: string
  typeName: string
  /** The name of the tower, where it was chosen among those nearby. */
  near: string
  lineId: string
  lineName: string
  /** The tower's id. */
  objId: string
  towerName: string
  /** What is done there, in words. */
  remark: string
}

interface Options {
  /** Runs when the user has chosen the job type. Without it the form does not ask for the type. */
  typeChosen?: (type: string) => unknown
  /** Offers the towers near the phone too. The record then has to name a tower. */
  near?: ReturnType<typeof nearTowers>
  remark: { label: string; missing: string }
}
export function headerFields({ typeChosen, near, remark }: Options): Field<Header>[] {
  const missingType = '请先选择作业类型！'
  const hasType = ({ type }: Header) => passes([[!type, missingType]], 'notice')
  const jobType: Field<Header> = {
    key: 'type',
    labelKey: 'typeName',
    label: '作业类型',
    dict: 'AQGK_JOB_TYPE',
    required: true,
    missing: missingType,
    changed: ({ type }) => typeChosen?.(type),
  }
  const nearTower: Field<Header> = {
    key: 'near',
    label: '附近杆塔',
    placeholder: '从附近的杆塔中选择',
    async choose(header) {
      if (!hasType(header)) return
      const tower = await near?.choose()
      if (!tower) return
      const { id: objId, towerName = '', lineId = '', lineName = '' } = tower
      return { near: towerName, objId, towerName, lineId, lineName }
    },
  }
  const lineAndTower = placeFields<Header>({
    source: companyPlaces,
    line: { key: 'lineId', labelKey: 'lineName', label: '线路' },
    tower: {
      key: 'objId',
      labelKey: 'towerName',
      label: '杆塔',
      empties: ['near'],
      required: !!near,
      missing: '请选择杆塔！',
    },
  }).map(field => ({
    ...field,
    offers: async (header: Header) => (hasType(header) ? field.offers!(header) : undefined),
  }))
  return [
    ...(typeChosen ? [jobType] : []),
    ...(near ? [nearTower] : []),
    ...lineAndTower,
    { ...remark, key: 'remark', type: 'area', required: true },
  ]
}
