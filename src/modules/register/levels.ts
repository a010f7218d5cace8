import type { Level, What } from './requests'

export interface LevelRow {
  key: Level
  label: string
  /** What the server calls the level. */
  type: string
  /** The member in which its entries have their text. */
  text: 'name' | 'typeName' | 'describe'
}
/** The classifications, from the top; the entry that is chosen at the last level brings the grade. */
export const levelsOf: Record<What, LevelRow[]> = {
  defect: [
    { key: 'partType', label: '部件类型', type: '1', text: 'name' },
    { key: 'differentParts', label: '部件种类', type: '2', text: 'typeName' },
    { key: 'defectiveParts', label: '缺陷部位', type: '3', text: 'name' },
    { key: 'defectCategory', label: '缺陷类别', type: '4', text: 'name' },
    { key: 'defectClass', label: '缺陷分类', type: '5', text: 'describe' },
  ],
  hazard: [
    { key: 'hazardType', label: '隐患分类', type: '2', text: 'typeName' },
    { key: 'hazardDetailType', label: '详细分类', type: '3', text: 'describe' },
  ],
}
export const nameKey = ({ key }: LevelRow) => `${key}Name` as const
