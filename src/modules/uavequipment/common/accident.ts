import type { Field } from '@/kit/form'
import type { StoredPaper } from './assumed'
import { weathers } from './choices'

/** What happened to a device: part of every application for its repair, its scrapping or its loss. */
export interface Accident {
  positionName?: string
  /** The values of the chosen weathers, joined by commas. */
  weatherCondition?: string
  accidentSummary?: string
  staffs?: string
  materialTypeName?: string
  accidentReason?: string
  counterMeasures?: string
  problem?: string
  remarks?: string
  picList?: StoredPaper[]
}
type Written = Omit<Accident, 'positionName' | 'picList'>

export const accidentFields: (Field<Accident> & { key: keyof Written })[] = [
  { key: 'weatherCondition', label: '天气', type: 'ticks', dict: weathers },
  { key: 'accidentSummary', label: '事故概况', type: 'area' },
  { key: 'staffs', label: '相关人员' },
  { key: 'materialTypeName', label: '设备类型' },
  { key: 'accidentReason', label: '事故原因', type: 'area' },
  { key: 'counterMeasures', label: '整改措施', type: 'area' },
  { key: 'problem', label: '暴露问题', type: 'area' },
  { key: 'remarks', label: '报告备注', type: 'area' },
]
export const blankAccident = () => Object.fromEntries(accidentFields.map(({ key }) => [key, ''])) as Required<Written>

/** The report as it is sent. The service may not know a device type or photos here: they are sent only if given. */
export const accidentRecord = ({ materialTypeName, ...accident }: Written, accidentPath: string) => ({
  ...accident,
  ...(materialTypeName && { materialTypeName }),
  ...(accidentPath && { accidentPath }),
})
