import { context } from '@/core/context'
import { locals } from '@/core/locals'
import { type QuestionType, typeOf, type TypeWord } from './questions'

declare module '@/core/locals' {
  interface Stored {
    /**
     * The question that a user (by his id) has seen last: in the practice of all questions, and in that of each type.
     */
    [key: `${string}_${'shunxu' | TypeWord}`]: { no: number | string }
  }
}

/** The titles of a practice by its mode. "2", the practice of one type, has none here. */
export const exerciseTitles: Record<string, string | undefined> = { 0: '顺序练习', 1: '随机练习', 3: '我的收藏' }

/** Where the phone keeps how far the user is; nothing for a practice that begins anew each time. */
function progressKey(mode: string, type?: QuestionType) {
  const { id } = context.user
  if (mode === '0') return `${id}_shunxu` as const
  // a practice at random, or of his favourites, begins anew each time
  if (exerciseTitles[mode]) return undefined
  const word = typeOf(type)?.word
  return word && (`${id}_${word}` as const)
}
/** The question that a practice begins with. */
export function firstNo(mode: string, type?: QuestionType) {
  const key = progressKey(mode, type)
  const lastSeen = key && locals.getObject(key).no
  return Number(lastSeen || 1)
}
export function setQuesrionNo(no: number | string, mode: string, type?: QuestionType) {
  const key = progressKey(mode, type)
  if (key) locals.setObject(key, { no })
}
