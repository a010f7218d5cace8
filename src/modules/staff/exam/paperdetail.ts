import { shallowRef } from 'vue'
import { asList } from '@/core/locals'
import { whetherShown } from '@/core/screens'
import { checkExaming, examHttp, type FinishedExam, loadShown, orAlert, type PaperQuestion } from './requests'

const title = '查看试卷'

/** A paper that was handed in, with what was answered. */
export function paperdetailCtrl({ id, examType }: FinishedExam) {
  const questions = shallowRef<PaperQuestion[]>([])
  void checkExaming(whetherShown())
  const ask = () => examHttp<PaperQuestion[]>('get', 'paperdetail', { id })
  const state = loadShown(
    title,
    () => orAlert(title, ask),
    found => (questions.value = asList(found)),
  )
  return { title: examType?.examTypeName ?? title, state, questions }
}
