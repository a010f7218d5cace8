import { setting } from '@/core/locals'

/** A deployment grades by severity or by level; each grade has its mark, from the least to the last. */
const schemes: Record<string, [name: string, text: string][]> = {
  0: [
    ['yiban', '一般'],
    ['yanzhong', '严重'],
    ['weiji', '危急'],
    ['qita', '其他'],
  ],
  1: [
    ['yiji', '一级'],
    ['erji', '二级'],
    ['sanji', '三级'],
    ['siji', '四级'],
  ],
}
export const gradeScheme = () => String(setting('danger_grade') ?? 0)

/** The mark of a record's grade; without one of the four there is none. */
export function gradeMark(grade: unknown, scheme = gradeScheme()) {
  const mark = schemes[scheme]?.[Number(grade) - 1]
  return mark && { name: mark[0], text: mark[1] }
}
