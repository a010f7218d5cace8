import { computed, effectScope, reactive } from 'vue'
import { context } from '@/core/context'
import { alert, busy, confirm, once, toast } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { sendWaiting, takeBack, waitingFor, whyWaiting } from '@/core/outbox'
import { beforeLeaving, every, onShown, stillHere, switchTo } from '@/core/screens'
import { stopsAll } from '@/core/upload'
import { saving } from '@/kit/draft/saving'
import { wordsOf } from '@/kit/list/serverPage'
import { loadOnce } from '@/kit/load/loadOnce'
import type { PhotoListOf } from '@/kit/photos/photoList'
import { answerPhotos } from './answerPhotos'
import { getPaper } from './assumed'
import { endOf, examClock, isTimed } from './examClock'
import { paperAnswers } from './paperAnswers'
import { isFreeText } from './questions'
import { examHttp, type FinishedExam, type PaperItem, type PaperQuestion } from './requests'

const title = '考试中'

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
  let finished: FinishedExam | undefined
  const here = stillHere()
  const asking = new AbortController()
  const clock = examClock(() => {
    paper.over = true
    asking.abort()
    return jiaojuan('0')
  })

  async function initPaper() {
    const answer = await getPaper(item.id)
    const questions = asList(answer.t?.list)
    if (!questions.length) {
      void alert(title, wordsOf(answer) || '暂无题目')
      return false
    }
    // what was answered here and has not gone up is newer than what the server has
    for (const { id, anwser = '' } of questions)
      if (anwser !== '' && !kept.unsent.includes(id)) kept.answers[id] = String(anwser)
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
  function photosOf(one: PaperQuestion) {
    const list = photos.get(one.id) ?? scope.run(() => answerPhotos(one, () => !paper.over))!
    photos.set(one.id, list)
    return list
  }

  const sendAnswers = (quiet = false) =>
    answers.send(quiet).then(
      refusal => ((paper.waiting = false), refusal),
      failure => {
        paper.waiting = true
        throw failure
      },
    )
  function show(no: number) {
    if (no < 1 || no > paper.questions.length) return
    paper.currentNo = kept.currentNo = no
    sendMeanwhile()
  }
  let told: string | undefined
  /** Without a connection the screen says that answers wait, and nothing else disturbs; a refusal is told once. */
  const sendMeanwhile = () =>
    void sendAnswers(true).then(
      refusal => {
        if (refusal && refusal !== told) void alert(title, refusal)
        told = refusal
      },
      () => {},
    )
  every(20_000, () => paper.waiting && sendMeanwhile())

  async function photosArrived() {
    const due = paper.questions.filter(({ id }) => waitingFor(id).length)
    for (const { id } of due) await busy('正在上传答案照片...', 120_000, () => sendWaiting(id))
    // one that the server does not take any more must not hold back the paper for good
    const holdsBack = ({ refused }: { refused?: boolean }) => !paper.over || !refused
    const left = due.find(({ id }) => waitingFor(id).some(holdsBack))
    if (!left) return true
    show(paper.questions.indexOf(left) + 1)
    const why = ['上传答案', whyWaiting(left.id)] as const
    // when the time is up, the user cannot delete it any more either
    if (paper.over) return confirm(...why, { emphasis: '未上传的照片不能再补交', ok: '仍然交卷', cancel: '稍后再试' })
    void alert(...why)
    return false
  }
  /** Asks about a paper that would go without an answer; when the time ends meanwhile, that decides it. */
  async function goesAnyway(why: string, cancel: string) {
    const { over } = paper
    return (await confirm(title, why, { ok: '仍然交卷', cancel, signal: asking.signal })) || paper.over !== over
  }
  /** Everything that the user has answered has to be there before the paper is. */
  const nextQuestion = once(async () => {
    const refusal = await busy('正在提交答案...', 60_000, () => sendAnswers()).catch(async failure => {
      // an answer that the server fails on each time must not hold back the paper for good
      const text = '有答案没有被服务器接收，请稍后再试。'
      if (stopsAll(failure) || !(await goesAnyway(text, '稍后再试'))) throw failure
    })
    if (refusal && paper.over) void alert(title, refusal)
    else if (refusal && !(await goesAnyway(refusal, '返回修改'))) return
    if (await photosArrived()) await submitPaper()
  })
  /** What the server did not take before the hand-in, it never will. */
  async function dropPhotos() {
    const left = paper.questions.flatMap(one => waitingFor(one.id))
    if (!left.length) return
    void alert('上传答案', `有${left.length}张照片没有被接收，不在已提交的试卷中。\n${left[0].reason ?? ''}`.trim())
    for (const { file } of left) await takeBack(file)
  }
  const handIn = saving(
    {
      wait: '正在交卷...',
      async send() {
        const id = question.value?.examId?.id ?? item.id
        const answer = await examHttp<FinishedExam>('post', 'submitPaper', { id })
        if (ok(answer, '1')) return answer.t
        void alert(title, answer.flag ?? '')
      },
      async find() {
        const { t } = await examHttp<FinishedExam[]>('get', 'getExamScore', { id: context.user.id })
        return asList(t).find(({ id }) => id === (question.value?.examId?.id ?? item.id))
      },
    },
    kept,
  )
  async function submitPaper() {
    finished = await handIn()
    if (!finished) return
    clock.stop()
    answers.forget()
    void dropPhotos()
    if (here()) showResult()
    else toast('考试时间已到，试卷已提交', 'bottom')
  }
  /** The time may end while the user looks at a message: then the result is what he comes back to. */
  const showResult = () => finished && switchTo('submit', { item: finished })
  onShown(showResult)
  async function jiaojuan(type: '0' | '1') {
    const open = paper.questions.filter(one => !isAnswered(one)).length
    const emphasis = open ? `还有${open}题未作答` : undefined
    if (type === '1' && !(await confirm(title, '是否确定交卷', { emphasis, signal: asking.signal }))) return
    await nextQuestion()
  }
  const isAnswered = ({ id, pics = {} }: PaperQuestion) =>
    !!kept.answers[id]?.trim() ||
    // the photos of a question that has not been opened yet are those that the paper came with
    (photos.get(id)?.photos ?? Object.values(pics)).some(Boolean) ||
    waitingFor(id).length > 0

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
    jiaojuan: () => jiaojuan(paper.over ? '0' : '1'),
  }
}
