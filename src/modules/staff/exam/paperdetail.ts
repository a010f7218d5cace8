import { shallowRef } from 'vue'
import { alert } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { asList } from '@/core/locals'
import { whetherShown } from '@/core/screens'
import { loadOnce } from '@/kit/load/loadOnce'
import { checkExaming, examHttp, type FinishedExam, orAlert, type PaperQuestion } from './requests'

const title = '查看试卷'

/** A paper that was handed in, with what was answered. */
export function PaperdetailCtrl({ id, examType }: FinishedExam) {
  const questions = shallowRef<PaperQuestion[]>([])
  void checkExaming(whetherShown())
  const state = loadOnce(async () => {
    const answer = await orAlert(title, () => examHttp<PaperQuestion[]>('get', 'paperdetail', { id }))
    if (ok(answer, '1')) questions.value = asList(answer.t)
    else void alert(title, refusalOr(answer))
    return ok(answer, '1')
  })
  return { title: examType?.examTypeName ?? title, state, questions }
}
