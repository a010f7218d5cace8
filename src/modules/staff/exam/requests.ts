import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { encodeParams, http, ok, type Params, type Request } from '@/core/http'
import { switchTo } from '@/core/screens'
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
  /** Seconds between exam photos; none is taken by itself. */
  photoupload: number
}
/** A question in one paper: photos and answers are filed under this entry. */
export interface PaperQuestion {
  id: string
  examId?: { id: string }
  questionId: { id?: string; questionTypeId: QuestionType; content?: string; questionAnswer?: string }
  /** What the user has answered; "0" can come as a number. */
  anwser?: string | number
  score?: string | number
  /** The paths of its photos, by their slots. */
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

/** The exam's requests carry their parameters in the address, also when they post. */
export function examHttp<T>(
  method: Request['method'],
  path: string,
  params?: Params,
  how: Pick<Request, 'timeout' | 'quiet'> = {},
) {
  const query = encodeParams(params)
  return http<T>({ method, url: `/exam/${path}${query && `?${query}`}`, timeout: 5000, ...how })
}
/** For work that the user waits for: a failure is also told under the title of the screen. */
export async function orAlert<T>(title: string, work: () => Promise<T>) {
  try {
    return await loading(work)
  } catch (failure) {
    void alert(title, '网络不稳定,请稍后再试')
    throw failure
  }
}

/** Sends a user who has an exam under way back to it, from all screens that could help him there. */
export async function checkExaming(here: () => boolean) {
  const answer = await examHttp<ExamType>('get', 'isExaming', { id: context.user.id })
  if (!ok(answer, '1') || !here()) return
  toast('请先完成考试!', 'bottom')
  switchTo('examdetail', { item: answer.t })
}
