import { cleanNumber, type Field } from '@/kit/form'

/** The measured values of some kinds: no server is known to have members of these names. */
export interface AssumedValues {
  /** Settlement: how far each foot of the tower has sunk. */
  settleA?: string
  settleB?: string
  settleC?: string
  settleD?: string
  /** Excavation: how deep the earthing lies, and how thick it still is. */
  depth?: string
  diameter?: string
  remarks?: string
}
/** Salt density: the solution that the surface was washed into, and what follows from it. */
export interface AssumedDetail {
  temperature?: string
  conductivity?: string
  esdd?: string
  nsdd?: string
}

const number = <Key extends string>(key: Key, label: string, unit: string, clean = cleanNumber({ decimals: 4 })) =>
  ({ key, label, unit, clean, type: 'number', placeholder: '请输入' }) as const
const clearNoNum = cleanNumber({ decimals: 1, minus: true })
const remarks = { key: 'remarks', label: '备注', type: 'area' } as const

const upOrDown = cleanNumber({ decimals: 4, minus: true })
export const settlementValues = [
  // frost may have lifted a foot
  ...(['A', 'B', 'C', 'D'] as const).map(foot => ({
    ...number(`settle${foot}`, `${foot}腿沉降量`, 'mm', upOrDown),
    signed: true,
  })),
  remarks,
]
export const excavationValues = [number('depth', '埋设深度', 'm'), number('diameter', '实测直径', 'mm'), remarks]
export const saltValues: Field<AssumedDetail>[] = [
  { ...number('temperature', '溶液温度', '℃', clearNoNum), signed: true },
  number('conductivity', '电导率', 'μS/cm', clearNoNum),
  number('esdd', '等值盐密', 'mg/cm²'),
  number('nsdd', '灰密', 'mg/cm²'),
]

/** The `type` that goes with a request for preset remarks: the code of the kind. */
export const remarkTypes = { climbing: 'DTJC', walking: 'ZXJC' }
