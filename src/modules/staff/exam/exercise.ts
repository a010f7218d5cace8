import { context } from '@/core/context'
import { alert, once } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { goto } from '@/core/screens'
import { examHttp, type ExamType, orAlert } from './requests'

const title = '考试练习'
export const exerciseCtrl = () => ({
  title,
  gotoMoni: once(async () => {
    const answer = await orAlert(title, () => examHttp<ExamType>('get', 'gotoMoni', { id: context.user.id }))
    if (!ok(answer, '1') || !answer.t) return alert(title, refusalOr(answer))
    goto('examdetail', { item: answer.t })
  }),
})
