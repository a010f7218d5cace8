import type { DictItem } from '@/core/dicts'
import { gradeMark, gradeNamed } from '@/domain/danger/grades'
import { towerText, withoutPlace } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list'
import type { RegisterRow, What } from './requests'

const grades = (scheme: string, values: string[]) =>
  values.map((value): DictItem => ({ value, label: gradeMark(value, scheme)!.text }))
/** Defects are graded by severity and hazards by level, whatever the deployment does with its risks. */
export const gradesOf = { defect: grades('0', ['1', '2', '3', '4']), hazard: grades('1', ['1', '2', '3']) }

export const gradeOf = (what: What, row: RegisterRow) =>
  String((what === 'defect' ? row.defectLevels : row.hazardLevel) ?? '')
const gradeName = (what: What, row: RegisterRow) =>
  gradesOf[what].find(({ value }) => value === gradeOf(what, row))?.label
/** The grade with the mark that it has everywhere. */
export const gradeLook = (what: What, row: RegisterRow) => gradeNamed(gradeName(what, row))
export const contentOf = (what: What, row: RegisterRow) =>
  what === 'defect' ? row.defectContent : row.hazardDescription
/** The text without the line and tower, where it begins with them. */
export const showContent = (what: What, row: RegisterRow) => withoutPlace(contentOf(what, row), towerText(row))

export const correctable = (row: RegisterRow) => ['0', '4'].includes(String(row.defectStatus))

export function rowLook(what: What, row: RegisterRow): RowLook {
  // of a hazard the list does not say whether it has to be corrected
  const mayBeReturned = what === 'hazard' || correctable(row)
  const comment = mayBeReturned && row.reviewComment
  return {
    title: towerText(row),
    grade: gradeLook(what, row),
    lines: [
      row.hazardJaneTopic,
      showContent(what, row),
      [row.foundUserName, spokenTime(row.foundDateStr)].filter(Boolean).join('  '),
      comment && `审核意见：${comment}`,
    ],
  }
}
