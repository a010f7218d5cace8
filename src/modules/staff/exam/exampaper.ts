import { computed, effectScope, reactive } from 'vue'
import { alert, confirm } from '@/core/feedback'
import { tellFailed } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { waitingFor } from '@/core/outbox'
import { beforeLeaving, every } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import type { PhotoListOf } from '@/kit/photos'
import { answerPhotos } from './answerPhotos'
import { getPaper } from './assumed'
import { endOf, examClock, isTimed } from './examClock'
import { handingIn, title } from './handIn'
import { paperAnswers } from './paperAnswers'
import { isFreeText } from './questions'
import type { PaperItem, PaperQuestion } from './requests'

/** A paper under way: its questions, its time, and what the user has answered so far. */
export function exampaperCtrl(item: PaperItem) {
  const answers = paperAnswers(item.id)
  const { kept } = answers
  const paper = reactive({
    questions: [] as PaperQuestion[],
    /** Counts from 1. */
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
    // an answer that has not gone up yet is newer than the server's
    for (const { id, anwser = '' } of questions) {
      if (anwser !== '' && !kept.unsent.includes(id)) kept.answers[id] = String(anwser)
    }
    paper.questions = questions
    paper.currentNo = Math.min(kept.currentNo, questions.length)
    if (kept.unsent.length) sendMeanwhile()
    if (!isTimed(item)) return
    const secondsLeft = answer.t?.longtime ?? ''
    if (secondsLeft !== '' || !kept.deadline) kept.deadline = endOf(item, secondsLeft)
    if (kept.deadline) clock.start(kept.deadline)
  }
  const state = loadOnce(initPaper)

  /** The photos of each question that the user has opened, by its id. */
  const photos = new Map<string, PhotoListOf>()
  // a `computed` calls `photosOf`: without this scope, nothing would end the lists together with the screen
  const scope = effectScope()
  function photosOf(opened: PaperQuestion) {
    const list = photos.get(opened.id) ?? scope.run(() => answerPhotos(opened, () => !paper.over))!
    photos.set(opened.id, list)
    return list
  }

  async function sendAnswers({ quiet = false } = {}) {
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
   * Sends the answers while the user goes on. He is told of a refusal, once, and after a tap that his session has ended,
   * but not of a lost connection.
   */
  function sendMeanwhile({ tapped = true } = {}) {
    function tellOnce(refusal?: string) {
      if (refusal && refusal !== toldRefusal) void alert(title, refusal)
      toldRefusal = refusal
    }
    void sendAnswers({ quiet: true }).then(tellOnce, failure => tapped && tellFailed(failure, () => {}))
  }
  every(20_000, () => {
    if (paper.over) void handInDue()
    else if (paper.waiting) sendMeanwhile({ tapped: false })
  })

  function isAnswered({ id, pics = {} }: PaperQuestion) {
    if (kept.answers[id]?.trim() || waitingFor(id).length) return true
    // until the question is opened, its photos are those that the server has sent with the paper
    const shownPhotos = photos.get(id)?.photos ?? Object.values(pics)
    return shownPhotos.some(Boolean)
  }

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
    // an answer in words has not gone up yet, and the user may not come back in time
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
        // an answer in words goes up when the user turns to another question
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
