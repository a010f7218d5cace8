import type { Grade } from '@/kit/list'

/** How grave an alarm work order is: 3 is the worst, though people take the first level for it. */
const levels: Record<string, { grade: Grade; color: string } | undefined> = {
  1: { grade: { text: '一般', tone: 'mild' }, color: '#5EBB90' },
  2: { grade: { text: '重要', tone: 'warn' }, color: '#EFB151' },
  3: { grade: { text: '紧急', tone: 'bad' }, color: '#E94A87' },
}
type Level = string | number | undefined
/** An order of another level has neither a colour nor a mark. */
export const levelColor = (orderLevel: Level) => levels[orderLevel ?? '']?.color
export const levelGrade = (orderLevel: Level) => levels[orderLevel ?? '']?.grade
export const levelWord = (orderLevel: Level) => levelGrade(orderLevel)?.text
