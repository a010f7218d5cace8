import { setting } from '@/core/locals'
import type { Grade } from '@/kit/list/listTable'
import type { DangerRecord } from './dangerRecord'

/** The grades "1" to "4": a deployment has those by severity (0) or those by level (1). */
const schemes: Record<string, string[]> = {
  0: ['一般', '严重', '危急', '其他'],
  1: ['一级', '二级', '三级', '四级'],
}
/** By the first two characters of a grade's name: 危急缺陷 has the colour of 危急. */
const tones: Record<string, Grade['tone']> = {
  危急: 'bad',
  一级: 'bad',
  重大: 'bad',
  严重: 'warn',
  二级: 'warn',
  一般: 'mild',
  三级: 'mild',
  危险: 'mild',
}
type Typed = Pick<DangerRecord, 'dangerRecordType'>
/** How a record is graded: only hazards are ever graded by level. */
const schemeOf = ({ dangerRecordType }: Typed) =>
  String(dangerRecordType) === '1' ? String(setting('danger_grade') ?? 0) : '0'
/** The dictionary of a record's grades. */
export const gradeDict = (record: Typed) =>
  schemeOf(record) === '1' ? 'danger_Range_Level' : 'DANGER_TYPE_DESCRIBE_GRADE'
/** The same for a review that may make a hazard of a risk: the record's own dictionary, then those of other types. */
export const gradeDicts = (record: Typed) => [
  ...new Set([record, { dangerRecordType: 0 }, { dangerRecordType: 1 }].map(gradeDict)),
]

/** How a grade looks in every list, by its name. */
export const gradeNamed = (text?: string): Grade | undefined =>
  text ? { text, tone: tones[text.slice(0, 2)] } : undefined
/** The same for the code of a record's grade, "1" to "4"; any other has no mark. */
export const gradeMark = (grade: unknown, scheme: string) => gradeNamed(schemes[scheme]?.[Number(grade) - 1])
/** The grade of a record in a list. */
export const recordGrade = (record: DangerRecord) => gradeMark(record.dangerRange, schemeOf(record))
/** By severity, also where hazards are graded by level; a record without a grade is marked 其他. */
export const severityMark = (grade: unknown) => gradeMark(grade || 4, '0')

/** The grade that a reporter gives, as a field of his form. */
export const gradeField = {
  key: 'dangerScale',
  label: '风险等级',
  type: 'radio',
  dict: 'DANGER_TYPE_DESCRIBE_GRADE',
} as const
