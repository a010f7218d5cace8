import { uriText } from '@/core/decodedTwice'
import { alert, busy, confirm } from '@/core/feedback'
import { http } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { back, returnTo } from '@/core/screens'
import type { QxItem } from '@/domain/report/towerReport'
import { byId, inDoubt, saving } from '@/kit/saving'
import { counted, rowsWith, serverPage } from '@/kit/list'
import { unlessLost } from '@/kit/load'
import { forgetFailed } from './failedLeft'
import type { KindCode, TowerPrefill } from './kinds'

/** The state of a problem that nobody has ignored or reported as a defect yet. */
const openState = '01'

/** The addresses of a record's photos as the defect report takes them. */
export const imgUrlsOf = <R>(record: R | undefined, keys: readonly (keyof R)[]) =>
  keys
    .map(key => record?.[key])
    .filter(Boolean)
    .join('|')

/**
 * What the defect report is given: the tower, the problem that it comes from, and the photos. A kind of detection that
 * takes no photos leaves `imgUrls` out.
 */
export const qxItemOf = (tower: TowerPrefill, problemId: string, imgUrls?: string): QxItem => ({
  id: tower.towerId ?? '',
  towerName: `${tower.lineName ?? ''}#${String(tower.towerNo ?? '').replaceAll('#', '')}`,
  problemId,
  ...(imgUrls !== undefined && { imgUrls }),
})

/** The problem of a detection that the equipment has not passed. Its record is saved already. */
interface FailedDetection {
  record: TowerPrefill & { id?: string }
  imgUrls?: string
  /** The record had been saved before, and is corrected now: its problem may wait in the library already. */
  corrected: boolean
  /** A defect is to be reported of it at once. */
  asDefect: boolean
}

/** The problems at a tower that nobody has ignored or reported as a defect yet, or the library's refusal. */
function problemsAt({ lineName = '', towerNo = '' }: TowerPrefill, quiet = false) {
  const url = '/olvuDetectionRroblem/listForOlvuDetectionRroblem'
  return serverPage<{ id: string; detectionId: string }>(1, {
    method: 'post',
    url,
    // the server decodes line and tower in two different ways
    params: { state: openState, lineName: uriText(lineName), towerNo: escape(towerNo) },
    success: '0',
    paging: counted(50),
    quiet,
  })
}
const problemsOf = async (record: FailedDetection['record'], quiet?: boolean) =>
  rowsWith(await problemsAt(record, quiet), { detectionId: record.id })
/**
 * Whether a colleague has reported or ignored the problem of a defect since its report was opened. False where the library
 * refuses to say.
 */
export async function isSettled({ towerName, problemId }: Pick<QxItem, 'towerName' | 'problemId'>) {
  // the name of a line may have a "#" too
  const end = towerName.lastIndexOf('#')
  const tower = { lineName: towerName.slice(0, end), towerNo: towerName.slice(end + 1) }
  const problems = await unlessLost(problemsAt(tower))
  return !!problems?.rows && !problems.rows.some(({ id }) => id === problemId)
}
/**
 * The problem of a corrected record that still waits; nothing where the library refuses to say. One that was ignored or
 * reported is settled: the record gets a new problem, if its user asks for one.
 */
async function earlierProblem(record: FailedDetection['record']) {
  return (await unlessLost(problemsOf(record)))?.rows?.[0]
}
const keptAs = (xmCode: KindCode) => `problem_${xmCode}`
/** The problem of that record that has gone out, and may have arrived. */
export function problemInDoubt(xmCode: KindCode, id?: string) {
  const sent = inDoubt(keptAs(xmCode)).map(({ attempt }) => attempt.args[0] as FailedDetection)
  return sent.find(({ record }) => record.id === id)
}
/** Saves the problems of that kind's failed detections: `settled` is given what a defect is reported with. */
export const problemSaving = (xmCode: KindCode, settled: (qxItem: QxItem, failed: FailedDetection) => unknown) =>
  saving({
    keptAs: keptAs(xmCode),
    about: ({ record }: FailedDetection) => record.id,
    decision: () => '加入问题库',
    async send({ record, corrected }: FailedDetection) {
      const earlier = corrected && (await earlierProblem(record))
      if (earlier) return earlier
      const json = { detectionId: record.id, state: openState, xmCode }
      const answer = await http<string>({ method: 'post', url: '/olvuDetectionRroblem/save', json, timeout: 60_000 })
      if (hasStored(answer, '0')) return { id: answer.t }
      // the title alone would mean the detection
      void alert('保存失败，请重新提交！', withReason('检测已保存，但它的问题没有存入问题库。', answer))
    },
    lookUp: {
      ...byId(
        record => problemsOf(record),
        ({ record }: FailedDetection) => record,
      ),
      // the detection is saved too
      overtaken: back,
    },
    note: ({ record }) => record.id,
    arrived: id => forgetFailed(xmCode, id),
    // the defect report needs its id
    answer: problem => problem,
    settled(problem, failed) {
      // for TypeScript alone: with `answer`, it is never true
      if (problem !== true) return settled(qxItemOf(failed.record, problem.id, failed.imgUrls), failed)
    },
  })

/**
 * A record that had failed passes since its correction: as long as its problem waits, a colleague may make a defect of it.
 * True when that has led its user to the library.
 */
export async function ledToProblem(record: FailedDetection['record']) {
  // the correction is saved, whatever comes of this
  const problems = await busy('保存中...', () => problemsOf(record, true)).catch(() => undefined)
  if (!problems?.rows?.length) return false
  const text = '该检测已改为合格，但问题库中还有它的问题，是否去忽略？'
  if (!(await confirm('提示', text, { ok: '去处理', cancel: '稍后处理' }))) return false
  returnTo('olvuDetectionRroblemList')
  return true
}
