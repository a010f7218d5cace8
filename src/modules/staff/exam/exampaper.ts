import { computed, effectScope, reactive } from 'vue'
import { alert, confirm } from '@/core/feedback'
import { asList } from '@/core/locals'
import { waitingFor } from '@/core/outbox'
import { beforeLeaving, every } from '@/core/screens'
import { refusalText } from '@/kit/list/serverPage'
import { loadOnce } from '@/kit/load/loadOnce'
import type { PhotoListOf } from '@/kit/photos/photoList'
import { answerPhotos } from './answerPhotos'
import { getPaper } from './assumed'
import { endOf, examClock, isTimed } from './examClock'
import { handingIn, title } from './handIn'
import { paperAnswers } from './paperAnswers'
import { isFreeText } from './questions'
import type { PaperItem, PaperQuestion } from './requests'

/** A paper under way: its questions, its time, and what the user has answered so far. */
export function ExampaperCtrl(item: PaperItem) {
  const answers = paperAnswers(item.id)
  const { kept } = answers
  const paper = reactive({
    questions: [] as PaperQuestion[],
    currentNo: -1,
    /** The time is up: nothing more can be answered, only handed in. */
    over: false,
    /** Answers wait on the phone for a connection. */
    waiting: false,
  })
  const question = computed((): PaperQuestion | undefined => paper.questions[paper.currentNo - 1])
  const clock = examClock(() => timeUp())

  async function initPaper() {
    const answer = await getPaper(item.id)
    const questions = asList(answer.t?.list)
    if (!questions.length) {
      void alert(title, refusalText(answer) || '暂无题目')
      return false
    }
    // what was answered here and has not gone up is newer than what the server has
    for (const { id, anwser = '' } of questions) {
      if (anwser !== '' && !kept.unsent.includes(id)) kept.answers[id] = String(anwser)
    }
    paper.questions = questions
    paper.currentNo = Math.min(kept.currentNo, questions.length)
    if (kept.unsent.length) sendMeanwhile()
    if (!isTimed(item)) return
    const left = answer.t?.longtime
    if ((left ?? '') !== '' || !kept.deadline) kept.deadline = endOf(item, left)
    if (kept.deadline) clock.start(kept.deadline)
  }
  const state = loadOnce(initPaper)

  /** One list of photos a question, for as long as the paper is open. */
  const scope = effectScope()
  const photos = new Map<string, PhotoListOf>()
  function photosOf(asked: PaperQuestion) {
    const list = photos.get(asked.id) ?? scope.run(() => answerPhotos(asked, () => !paper.over))!
    photos.set(asked.id, list)
    return list
  }

  async function sendAnswers(quiet = false) {
    try {
      const refusal = await answers.send(quiet)
      paper.waiting = false
      return refusal
    } catch (failure) {
      paper.waiting = true
      throw failure
    }
  }
  function show(no: number) {
    if (no < 1 || no > paper.questions.length) return
    paper.currentNo = kept.currentNo = no
    sendMeanwhile()
  }
  let toldRefusal: string | undefined
  /**
   * Sends what was answered while the user goes on. Without a connection nothing disturbs him; a refusal is told once.
   */
  function sendMeanwhile() {
    function tellOnce(refusal?: string) {
      if (refusal && refusal !== toldRefusal) void alert(title, refusal)
      toldRefusal = refusal
    }
    void sendAnswers(true).then(tellOnce, () => {})
  }
  every(20_000, () => (paper.over ? handInDue() : paper.waiting && sendMeanwhile()))

  const isAnswered = ({ id, pics = {} }: PaperQuestion) =>
    !!kept.answers[id]?.trim() ||
    // a question that has not been opened yet has the photos with which the paper came
    (photos.get(id)?.photos ?? Object.values(pics)).some(Boolean) ||
    waitingFor(id).length > 0

  const { jiaojuan, timeUp, handInDue } = handingIn({
    paper,
    examId: () => question.value?.examId?.id ?? item.id,
    kept,
    isAnswered,
    sendAnswers: () => sendAnswers(),
    show,
    handedIn() {
      clock.stop()
      answers.forget()
    },
  })

  beforeLeaving(() => {
    if (!state.ready) return true
    if (paper.over)
      return confirm(title, '考试时间已到，试卷还没有交上，确定离开吗？', { ok: '离开', cancel: '继续交卷' })
    // what was written last has not gone up yet, and the user may not come back in time
    sendMeanwhile()
    return confirm(title, '还没有交卷，离开后考试时间继续计算，已答的题目会保留。', { ok: '离开', cancel: '继续考试' })
  })

  return {
    title,
    state,
    paper,
    clock,
    question,
    timed: computed(() => isTimed(item) && !!kept.deadline),
    answer: computed({
      get: () => kept.answers[question.value?.id ?? ''] ?? '',
      set(text) {
        if (!question.value || paper.over) return
        answers.set(question.value.id, text)
        // what is written goes up when the user turns to another question
        if (!isFreeText(question.value.questionId.questionTypeId)) sendMeanwhile()
      },
    }),
    photos: computed(() =>
      question.value && isFreeText(question.value.questionId.questionTypeId) ? photosOf(question.value) : undefined,
    ),
    isAnswered,
    show,
    jiaojuan,
  }
}
