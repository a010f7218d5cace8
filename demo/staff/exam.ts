/*
 * Runs exams and practice over one question bank. `openExam` begins a paper or goes on with the
 * open one, the answer and picture requests fill its entries, and `submitPaper` scores it and sets
 * `ended`. From then on `entryOf` no longer finds its entries, so the paper can't change. Practice
 * is separate: it walks through the bank by number and stores nothing but each person's
 * favourites.
 */
import { getNowFormatDate } from '../../src/core/dates'
import { type Answers, type Call, no, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { weekday } from '../tasks/work'
import { part, type World } from '../world'
import { bank } from './questionBank'

addMenus('员工服务', 1660, ['安规考试', 'exam'], ['考试练习', 'exercise'])

/**
 * `limitTime` is in minutes, and `totalNo` is how many questions `begin` takes from the end of the
 * bank. `ifOpen` occurs as a string and as a number, which is why `gotoExam` compares it through
 * `String`.
 */
export const examTypes = [
  { id: 'type-1', examTypeName: '模拟考试', ifOpen: '1', totalNo: 10, ifLimitTime: '1', limitTime: 60 },
  { id: 'type-2', examTypeName: '2026年安规考试', ifOpen: '1', totalNo: 8, ifLimitTime: '1', limitTime: 30 },
  { id: 'type-3', examTypeName: '工作负责人资格考试', ifOpen: 0, totalNo: 10, ifLimitTime: '1', limitTime: 90 },
]
const typeOf = (id: string) => examTypes.find(one => one.id === id)

interface Exam {
  id: string
  userId: string
  typeId: string
  /** When it was begun, and when handed in. */
  begun: number
  /**
   * Its presence closes the exam: saving, pictures and a second submission are refused once it is
   * set.
   */
  ended?: string
  score?: number
  /**
   * One entry for each question, with an id of its own by which answers and pictures are saved.
   * `pics` maps the places '1' to '3' to upload paths.
   */
  paper: { id: string; questionId: string; anwser: string; pics: Record<string, string> }[]
}
const now = () => getNowFormatDate().slice(0, 16)
/**
 * Takes the last `totalNo` questions; a shorter bank gives a shorter paper. Entry ids count from
 * one, so exam `paper-0` has `paper-0-1` to `paper-0-10`. The type must exist in `examTypes`.
 */
const begin = (id: string, userId: string, typeId: string): Exam => ({
  id,
  userId,
  typeId,
  begun: Date.now(),
  paper: bank
    .slice(-typeOf(typeId)!.totalNo)
    .map((question, at) => ({ id: `${id}-${at + 1}`, questionId: question.id, anwser: '', pics: {} })),
})
/**
 * Everybody starts with one mock exam already handed in, so score lists are not empty and
 * `underWay` passes it over.
 */
export const exams = part((world): Exam[] =>
  world.people.map(({ id }, at) => {
    const exam = begin(`paper-${at}`, id, 'type-1')
    // Of ten entries, those at 0, 4 and 8 get 'B' and the other seven take the bank's answer at
    // that index. The score of 70 is set by hand below, not calculated.
    for (const [index, entry] of exam.paper.entries()) entry.anwser = index % 4 ? bank[index].questionAnswer : 'B'
    return { ...exam, begun: 0, ended: '2026-12-01 10:20', score: 70 }
  }),
)
const questionOf = (id: string) => bank.find(one => one.id === id)!
/**
 * Goes below zero when the time is over. An exam of 30 minutes begun 10 minutes ago gives 1800 -
 * 600 = 1200.
 */
const secondsLeft = ({ begun, typeId }: Exam) =>
  Math.round((begun + typeOf(typeId)!.limitTime * 60_000 - Date.now()) / 1000)
/**
 * An exam that was not handed in still counts for just under five minutes after its time is up;
 * later a new one can be begun.
 */
const underWay = (world: World, userId?: string) =>
  exams(world).find(exam => exam.userId === userId && !exam.ended && secondsLeft(exam) > -300)
const finished = ({ id, typeId, score, ended }: Exam) => ({ id, examType: typeOf(typeId), score, createDate: ended })

/** Begins an exam, or goes on with the one that is under way. */
export function openExam(world: World, userId: string, typeId: string) {
  // The open exam is returned even if it is of another type than asked for; `gotoExam` refuses
  // that case before it calls this.
  const known = underWay(world, userId)
  if (known) return known
  const exam = begin(world.newId(), userId, typeId)
  // New exams go to the front, so searches meet the latest first and the score list runs from new
  // to old.
  exams(world).unshift(exam)
  return exam
}
/** The entry of a paper that the user is working on. */
const entryOf = (world: World, { user }: Call, id: string) => {
  // Requests name only the entry, so its exam is searched among the user's own. Another person's
  // entry and one of a finished exam both give undefined.
  const exam = exams(world).find(one => one.userId === user!.id && one.paper.some(entry => entry.id === id))
  return exam && !exam.ended ? exam.paper.find(entry => entry.id === id) : undefined
}

// ---- practice ----------------------------------------------------------------------------------------------------

export const favourites = part(
  world => new Map(world.people.map(person => [person.id, new Set(['question-1', 'question-6'])])),
)
/**
 * Types '0' and '1' take the whole bank, '3' the user's favourites of one question type, and other
 * values all questions of that type.
 */
function practice(world: World, userId: string, { exerciseType, questionType }: Record<string, string>) {
  if (exerciseType === '0' || exerciseType === '1') return bank
  const ofType = bank.filter(one => one.questionTypeId === questionType)
  return exerciseType === '3' ? ofType.filter(one => favourites(world).get(userId)!.has(one.id)) : ofType
}
/**
 * Numbers count from one. In mixed order ten questions put number 1 at index 7, number 2 at 4 and
 * number 10 at 0. The factor 7 reaches each question once as long as their count is not a multiple
 * of 7.
 */
function practised(world: World, userId: string, asked: Record<string, string>, number: number) {
  const questions = practice(world, userId, asked)
  // An empty selection is a success without a question, while a number beyond either end gives
  // status '2'.
  if (!questions.length) return yes(undefined, '1')
  if (number > questions.length || number < 1) return { status: '2' }
  // at random means here: in another order
  const at = asked.exerciseType === '1' ? (number * 7) % questions.length : number - 1
  const { questionTypeId, ...question } = questions[at]
  const shoucang = favourites(world).get(userId)!.has(question.id) ? 1 : 0
  const place = { no: number, nums: questions.length, shoucang }
  return yes({ ...question, ...place, examQuestionType: { id: questionTypeId } }, '1')
}

export const answers: Answers = {
  'GET /exam/getExaming': () => yes(examTypes, '1'),
  'GET /exam/updateUser': ({ id, appVersion }, world) => {
    const person = world.person(id)
    return person && appVersion ? yes({ photo: person.photo, pthotsStatus: '1' }) : no('用户不存在')
  },
  'POST /exam/gotoExam': (asked, world, { user }) => {
    const type = typeOf(asked['examType.id'])
    if (!type || asked['user.id'] !== user!.id) return no('考试不存在', '0')
    if (String(type.ifOpen) === '0') return no('考试还未开放', '0')
    // Both sides must agree: mode '0' goes with the mock exam and other modes with the rest. The
    // test hangs on the type's name, so renaming it in `examTypes` means changing it here.
    if ((type.examTypeName === '模拟考试') !== (asked.examMode === '0')) return no('考试模式不符', '0')
    // Has to be read before `openExam` adds a new exam, because it decides between '2' for resumed
    // and '1' for begun.
    const known = underWay(world, user!.id)
    if (known && known.typeId !== type.id) return no(`请先完成${typeOf(known.typeId)!.examTypeName}`, '0')
    return yes(openExam(world, user!.id, type.id).id, known ? '2' : '1')
  },
  'GET /exam/getphotoupload': () => yes(60, '1'),
  'GET /exam/getPaper': ({ id }, world, { user }) => {
    const exam = exams(world).find(one => one.id === id && one.userId === user!.id)
    if (!exam || exam.ended) return no('考试已结束')
    const list = exam.paper.map(({ questionId, ...entry }) => {
      // The solution is left out while the exam runs. Saved answers and pictures go along, so a
      // reopened paper shows what was done.
      const { questionAnswer: _, ...question } = questionOf(questionId)
      return { ...entry, examId: { id }, questionId: question }
    })
    return yes({ longtime: secondsLeft(exam), list }, '1')
  },
  'POST /exam/saveAnswer': ({ id, anwser }, world, call) => {
    const entry = entryOf(world, call, id)
    if (!entry) return no('答案保存失败，考试已结束')
    entry.anwser = anwser ?? ''
    return yes(undefined, '1')
  },
  'POST /Image/upload': replacing(({ type, id, index }, world, call, replaced) => {
    // Several features share this address and tell their uploads apart by `type`; what is not an
    // exam picture goes on to the handler replaced here.
    if (type !== 'exam_paper') return replaced()
    const entry = entryOf(world, call, id)
    if (!entry || !['1', '2', '3'].includes(index)) return no('上传失败，考试已结束')
    const path = keepUpload(world, call, type)
    entry.pics[index] = path
    return path
  }),
  'POST /exam/removePic': ({ id, index }, world, call) => {
    const entry = entryOf(world, call, id)
    if (!entry?.pics[index]) return no('照片不存在')
    Reflect.deleteProperty(entry.pics, index)
    return yes()
  },
  'POST /exam/submitPaper': ({ id }, world, { user }) => {
    const exam = exams(world).find(one => one.id === id && one.userId === user!.id)
    if (!exam) return no('试卷不存在')
    if (exam.ended) return no('试卷已提交，不能重复交卷')
    // Only an exact match counts, so an entry left empty is wrong unless the bank's answer is
    // empty too. Seven right out of eight give 87.5, rounded to 88.
    const right = exam.paper.filter(({ questionId, anwser }) => questionOf(questionId).questionAnswer === anwser)
    Object.assign(exam, { ended: now(), score: Math.round((right.length / exam.paper.length) * 100) })
    return yes(finished(exam), '1')
  },
  'GET /exam/isExaming': ({ id }, world) => {
    const exam = underWay(world, id)
    return exam ? yes(typeOf(exam.typeId), '1') : no('没有进行中的考试', '0')
  },

  'GET /exam/gotoMoni': () => yes(examTypes[0], '1'),
  'GET /exam/getExercisePaper': (asked, world, { user }) =>
    practised(world, user!.id, asked, Math.max(1, Number(asked.currentNo))),
  'GET /exam/nextQuestion': (asked, world, { user }) => {
    if (!asked.questionId || !/^[01]$/.test(asked.ifRight)) return no('参数错误')
    // Operation '1' goes back and others go forward. From 10 of 10 the next number is 11, which
    // `practised` answers with status '2'.
    return practised(world, user!.id, asked, Number(asked.currentNo) + (asked.operateType === '1' ? -1 : 1))
  },
  'POST /exam/shoucang': ({ questionid }, world, { user }) => {
    favourites(world).get(user!.id)!.add(questionid)
    return yes(undefined, '1')
  },
  'POST /exam/cancelShoucang': ({ questionid }, world, { user }) => {
    favourites(world).get(user!.id)!.delete(questionid)
    return yes(undefined, '1')
  },
  'GET /exam/shoucangIndex': ({ userid }, world) => {
    // Starts from the bank, so a favourite whose id is not in it isn't counted, and an unknown
    // user gets zeros.
    const marked = bank.filter(one => favourites(world).get(userid)?.has(one.id))
    const count = (type: string) => marked.filter(one => one.questionTypeId === type).length
    const counts = { danxuan: '1', duoxuan: '2', panduan: '3', wenda: '4', gongzuopiao: '6' }
    return yes(Object.fromEntries(Object.entries(counts).map(([word, type]) => [word, count(type)])), '1')
  },

  'GET /exam/getExamScore': ({ id }, world) =>
    yes(
      exams(world)
        .filter(exam => exam.userId === id && exam.ended)
        .map(finished),
      '1',
    ),
  'GET /exam/paperdetail': ({ id }, world, { user }) => {
    // Must be finished, because unlike `getPaper` this answer includes the solutions.
    const exam = exams(world).find(one => one.id === id && one.userId === user!.id && one.ended)
    if (!exam) return no('试卷不存在')
    return yes(
      exam.paper.map(({ questionId, ...entry }) => ({ ...entry, examId: { id }, questionId: questionOf(questionId) })),
      '1',
    )
  },
  'GET /exam/benzhourenwu': () =>
    yes(
      {
        taskName: '冬季安全学习',
        content: '完成安规顺序练习，并参加一次模拟考试',
        startDate: weekday(1),
        endDate: weekday(7),
      },
      '1',
    ),
}
