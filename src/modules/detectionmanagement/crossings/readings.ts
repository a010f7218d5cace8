import type { CrossingCheck, Readings, Standard } from './requests'

interface Reading {
  key: keyof Readings
  label: string
  unit: string
  /** The member of a standard that limits the reading. */
  standard?: 'verticalDistance' | 'horizontalDistance'
  signed?: boolean
}
/** What is measured at a crossing, as the report asks for it and the record shows it. */
export const readings: readonly Reading[] = [
  { key: 'verticalDistanceC', label: '实测垂直距离', unit: 'm', standard: 'verticalDistance' },
  { key: 'horizontalDistanceC', label: '实测水平距离', unit: 'm', standard: 'horizontalDistance' },
  { key: 'acrossDistance', label: '交跨距离', unit: 'm' },
  { key: 'acrossTowerDisyance', label: '距杆塔距离', unit: 'm' },
  { key: 'acrossAngle', label: '交跨角度', unit: '°' },
  { key: 'temperature', label: '温度', unit: '℃', signed: true },
]
const limitOf = ({ standard }: Reading, of?: Standard | CrossingCheck) => (standard && of?.[standard]) || 0
/** What a standard asks for, "标准 5 m". Nothing for a reading that it does not limit. */
export function standardFor(reading: Reading, of?: Standard | CrossingCheck) {
  const metres = limitOf(reading, of)
  return Number(metres) ? `标准 ${metres} m` : undefined
}
/** "低于标准 5 m", where the reading is less than that. */
export function shortOf(reading: Reading, read: string, of?: Standard) {
  const standard = standardFor(reading, of)
  return standard && read && Number(read) < Number(limitOf(reading, of)) ? `低于${standard}` : undefined
}
