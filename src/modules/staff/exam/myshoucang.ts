import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { goto, onShown } from '@/core/screens'
import { type QuestionType, typeOf, type TypeWord } from './questions'
import { examHttp, loadShown } from './requests'

const title = '我的收藏'
type Counts = Partial<Record<TypeWord, number | string>>

/** How many questions of each type are favourites of the user; a tap on a type begins their practice. */
export function myshoucangCtrl() {
  const counts = ref<Counts>({})
  const ask = () => examHttp<Counts>('get', 'shoucangIndex', { userid: context.user.id })
  const state = loadShown(
    title,
    () => loading(ask),
    found => (counts.value = found ?? {}),
  )
  // the user may have changed his favourites in a practice
  onShown(() => void state.again())
  return {
    title,
    state,
    counts,
    gotoDetail(type: QuestionType) {
      if (!state.ready) return
      const word = typeOf(type)?.word
      if (word && Number(counts.value[word]) > 0) return goto('examexercise', { item: '3', type })
      return alert(title, '该类型题目还未收藏!')
    },
  }
}
