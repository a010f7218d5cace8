import type { Items } from '@/kit/form'

/** "1" one letter, "2" several, "3" true or false; all others are answered in words. */
export type QuestionType = string | number

/**
 * The types that can be practised. By `word` the phone keeps the user's progress, and the server counts his favourites.
 */
export const questionTypes = [
  { type: '1', word: 'danxuan', label: '单选题' },
  { type: '2', word: 'duoxuan', label: '多选题' },
  { type: '3', word: 'panduan', label: '判断题' },
  { type: '4', word: 'wenda', label: '问答题' },
  { type: '6', word: 'gongzuopiao', label: '工作票' },
] as const
export type TypeWord = (typeof questionTypes)[number]['word']
export const typeOf = (type?: QuestionType) => questionTypes.find(known => known.type === String(type))

const letters = ['A', 'B', 'C', 'D'].map(value => ({ value, label: value }))
const verdicts = [
  { value: '1', label: '正确' },
  { value: '0', label: '错误' },
]
const options: Record<string, Items | undefined> = { 1: letters, 2: letters, 3: verdicts }
export const optionsOf = (type: QuestionType) => options[type] ?? []
export const isFreeText = (type: QuestionType) => !options[type]

export const isTicked = (type: QuestionType, answer: string, value: string) =>
  String(type) === '2' ? answer.includes(value) : answer === value
/** The answer after a tap on an option: "AC" becomes "ABC" by a tap on B, and "A" by one on C. */
export function serverSideChange(type: QuestionType, answer: string, tapped: string) {
  if (String(type) !== '2') return tapped
  return letters
    .map(({ value }) => value)
    .filter(value => answer.includes(value) !== (value === tapped))
    .join('')
}
/** An answer as people say it: 正确 for "1" of a true-or-false question. */
export const inWords = (type: QuestionType, answer?: string | number) =>
  optionsOf(type).find(({ value }) => value === String(answer))?.label ?? String(answer ?? '')
