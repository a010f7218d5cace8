import type { Readings } from './requests'

/** What is measured at a crossing, as the report asks for it and the record shows it. */
export const readings: { key: keyof Readings; label: string; unit: string }[] = [
  { key: 'acrossDistance', label: '交跨距离', unit: 'm' },
  { key: 'acrossTowerDisyance', label: '距杆塔距离', unit: 'm' },
  { key: 'acrossAngle', label: '交跨角度', unit: '°' },
  { key: 'temperature', label: '温度', unit: '℃' },
  { key: 'verticalDistanceC', label: '实测垂直距离', unit: 'm' },
  { key: 'horizontalDistanceC', label: '实测水平距离', unit: 'm' },
]
