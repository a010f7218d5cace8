import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { type Answer, encodeParams, http, ok, type Params, type Request } from '@/core/http'
import { refusalOf, refusalOr, type Success } from '@/core/refusals'
import { asList } from '@/core/locals'
import { switchTo } from '@/core/screens'
import { rowsWith } from '@/kit/list/readRows'
import { loadOnce } from '@/kit/load/loadOnce'
import type { QuestionType } from './questions'

export interface ExamType {
  id: string
  /** "模拟考试" is the mock exam. */
  examTypeName: string
  /** 0 while it cannot be sat yet. */
  ifOpen?: string | number
  totalNo?: string | number
  ifLimitTime?: string | number | boolean
  limitTime?: string | number
}
/** An exam that the user has sat. */
export interface FinishedExam {
  id: string
  examType: ExamType
  score?: string | number
  createDate?: string
}
/** What the paper is opened with. */
export interface PaperItem extends Pick<ExamType, 'totalNo' | 'ifLimitTime' | 'limitTime'> {
  /** The exam as the server has opened it for the user. */
  id: string
  /** The seconds between two photos of the examinee, as the server wants them. The client takes none by itself. */
  photoupload: number
}
/** A question as it stands in one paper: its answer and photos are filed under this `id`. */
export interface PaperQuestion {
  id: string
  examId?: { id: string }
  questionId: { id?: string; questionTypeId: QuestionType; content?: string; questionAnswer?: string }
  /** The user's answer. "0" may come as a number. */
  anwser?: string | number
  score?: string | number
  /** The paths of its photos, by the numbers of their slots: `{ 1: '/upload/exam/7.jpg' }`. */
  pics?: Record<string, string | undefined>
}
export interface PracticeQuestion {
  id: string
  no: number | string
  nums: number | string
  shoucang?: number | string
  examQuestionType: { id: QuestionType }
  questionAnswer?: string | number
  content?: string
}

/** A request for exams: also a POST has its parameters in the address. */
export function examHttp<T>(
  method: Request['method'],
  path: string,
  params?: Params,
  how: Pick<Request, 'timeout' | 'quiet'> = {},
) {
  const query = encodeParams(params)
  return http<T>({ method, url: `/exam/${path}${query && `?${query}`}`, timeout: 5000, ...how })
}
type How = Parameters<typeof examHttp>[3]
/** Stores something; returns why the server has not taken it. */
export const refusalIn = async (path: string, params: Params, success: Success, how?: How) =>
  refusalOf(await examHttp('post', path, params, how), { url: `/exam/${path}`, success, ...how })
export const submitPaper = (id: string, how?: How) => examHttp<FinishedExam>('post', 'submitPaper', { id }, how)
/** The exam with that id among those that the user has handed in. */
export async function finishedExam(id: string, how?: How) {
  const answer = await examHttp<FinishedExam[]>('get', 'getExamScore', { id: context.user.id }, how)
  return rowsWith(ok(answer, '1') ? { rows: asList(answer.t) } : { refused: '' }, { id })
}
/** Covers the screen during the work, and tells a failure in an alert with the screen's title. */
export async function orAlert<T>(title: string, work: () => Promise<T>) {
  try {
    return await loading(work)
  } catch (failure) {
    void alert(title, '网络不稳定,请稍后再试')
    throw failure
  }
}

/** Loads what a screen shows: `show` gets it, or the user is told why the server has refused it. */
export const loadShown = <T>(title: string, ask: () => Promise<Answer<T>>, show: (found?: T) => void) =>
  loadOnce(async () => {
    const answer = await ask()
    if (ok(answer, '1')) show(answer.t)
    else void alert(title, refusalOr(answer))
    return ok(answer, '1')
  })

/** The kind of exam that the user has begun and not handed in; nothing also where the server does not say. */
export async function examUnderWay(how?: How) {
  const answer = await examHttp<ExamType>('get', 'isExaming', { id: context.user.id }, how)
  return ok(answer, '1') ? answer.t : undefined
}
/** Leads a user who has begun an exam back to it: the screens that call this could help him with his answers. */
export async function checkExaming(here: () => boolean) {
  const item = await examUnderWay()
  if (!item || !here()) return
  toast('请先完成考试!', 'bottom')
  switchTo('examdetail', { item })
}
