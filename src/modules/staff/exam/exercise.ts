import { context } from '@/core/context'
import { alert, once } from '@/core/feedback'
import { ok } from '@/core/http'
import { goto } from '@/core/screens'
import { examHttp, type ExamType, orAlert } from './requests'

const title = '考试练习'
export const ExerciseCtrl = () => ({
  title,
  gotoMoni: once(async () => {
    const answer = await orAlert(title, () => examHttp<ExamType>('get', 'gotoMoni', { id: context.user.id }))
    if (!ok(answer, '1')) return alert(title, answer.flag || '操作未完成，请重试!')
    goto('examdetail', { item: answer.t })
  }),
})
