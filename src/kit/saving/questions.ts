import { spokenTime } from '@/kit/dates/format'
import type { Attempt } from './keptDraft'
import { type Found, isUser } from './lookUps'

// What the user is told and asked of a record that he has sent, as it follows from what is known of that. Nothing is looked
// up or changed here.

export type Choice = [text: string, act: () => unknown]
/** `stands` says why he cannot change the record, where that is not only because it may have arrived. */
export type Question = [text: string, choices: Choice[], stands?: string]

const named = (attempt?: Attempt) => (attempt?.decision ? `“${attempt.decision}”` : '')

interface Answers<R> {
  lookAgain: () => unknown
  accept: (record?: R) => unknown
  /** `hasSeen`: he has just read what is there already. */
  sendAgain: (hasSeen?: boolean) => unknown
}
/** It may have arrived. `found` is there once no request can come any more. `mayEnd`: his word alone ends the form. */
export function whetherArrived<R>(
  attempt: Attempt,
  found: Found<R> | undefined,
  mayEnd: boolean,
  { lookAgain, accept, sendAgain }: Answers<R>,
  other: Choice,
): Question {
  const look: Choice = ['再查一次', lookAgain]
  if (found?.is === 'alike') {
    const isIt = found.records.map((record): Choice => [`是：${found.shows(record)}`, () => accept(record)])
    const text = '上次提交没有收到答复。服务器上有相同的记录，是刚才提交的吗？'
    return [text, [...isIt, ['不是，再次提交', () => sendAgain(true)], other]]
  }
  if (found?.is === 'unknown') {
    const text = `${named(attempt)}上次提交没有收到答复，手机查不到是否成功，再次提交可能会重复。请先核实。`
    const isThere: Choice = mayEnd ? ['已经成功', () => accept()] : look
    return [`${text}\n${found.hint ?? ''}`.trim(), [['没有成功，再次提交', () => sendAgain()], isThere, other]]
  }
  return [`${named(attempt)}未确认是否已提交`, [look, other]]
}

/** The form shows another record about the same, of which nothing has gone out yet. */
export const ofEarlier = ({ time }: Attempt, [text, ...rest]: Question): Question => [
  `${spokenTime(time)}的提交：${text}`,
  ...rest,
]

const next = '下一条先点“先做别的”'
/** It did not get through. `repeat` is his tap, where the form still knows it. */
export function unsent(repeat: (() => unknown) | undefined, change: () => unknown, other: Choice): Question {
  const again: Choice[] = repeat ? [['再次提交', repeat]] : []
  return ['提交未完成，内容已保存在手机上', [...again, ['修改这条', change], other], `要改点“修改这条”，${next}`]
}
export const beingChanged = (other: Choice): Question => [`正在修改这条，${next}`, [other]]

export const savedText = (attempt: Attempt) =>
  attempt.decision ? `您上次提交的${named(attempt)}已生效` : '上次提交的记录已保存成功'

type Moved = Found<unknown> & { is: 'moved' }
/** Somebody has taken the step: the user himself, if he has tried to before, or a colleague. */
export function movedText({ by, isWithdrawn, hasCounted, which = '' }: Moved, attempt?: Attempt) {
  if (hasCounted) return `您上次提交的${named(attempt) || '内容'}已成功，之后该记录又回到本环节，请查看后重新办理。`
  if (isWithdrawn) return '该记录已撤回或退回，您的提交未被采用。'
  if (isUser(by)) return '您已处理过该记录，本次提交未被采用。'
  if (by) return `该记录已由${by}处理，您的提交未被采用。`
  const hint = attempt ? `请核对是否为您提交的${named(attempt) || '结果'}。` : '您的提交未被采用。'
  return `该记录已进入下一步，${hint}\n${which}`.trim()
}
/** What becomes of his photos then. Where his earlier try may be what has taken the step, the server may have them too. */
export const photosText = ({ by, isWithdrawn }: Moved, attempt?: Attempt) =>
  attempt && !by && !isWithdrawn
    ? '如果是您提交的，服务器已有照片。结束填写后，本机上的照片将被删除。'
    : '您拍的照片只在本机上，结束填写后将被删除。'
