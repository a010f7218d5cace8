/** How grave an alarm work order is: 3 is the worst, though people take the first level for it. */
const levels: Record<string, { word: string; color: string } | undefined> = {
  1: { word: '一般', color: '#5EBB90' },
  2: { word: '重要', color: '#EFB151' },
  3: { word: '紧急', color: '#E94A87' },
}
/** An order of another level has no colour. */
export const levelColor = (orderLevel?: string | number) => levels[orderLevel ?? '']?.color
export const levelWord = (orderLevel?: string | number) => levels[orderLevel ?? '']?.word
