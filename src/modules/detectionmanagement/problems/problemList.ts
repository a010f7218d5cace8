import { alert, busy, loading, toast } from '@/core/feedback'
import { http, ok, tellFailed } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { goto } from '@/core/screens'
import { kindOf } from '@/domain/detection/kinds'
import type { PhotoKey } from '@/domain/detection/standardKinds'
import { imgUrlsOf, qxItemOf } from '@/domain/detection/problems'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen, serverPage } from '@/kit/list'
import { type AssumedMembers, laterStates } from './assumed'

/** A detection that the equipment has not passed, whether it still waits for a decision or has had one. */
export interface Problem extends AssumedMembers {
  id: string
  xmCode: string
  detectionId: string
  towerId?: string
  towerNo?: string
  lineName?: string
  state?: string
}
/** The state of a new problem. */
const waiting = '01'

/** The photos of the detection, for the defect report; nothing for a kind of detection that hands none over to it. */
async function photosOf({ xmCode, detectionId }: Problem) {
  const { record, photos } = kindOf(xmCode) ?? {}
  if (!record || !photos) return
  const answer = await loading(() => http<Partial<Record<PhotoKey, string>>>(record(detectionId)))
  return ok(answer, '0') ? imgUrlsOf(answer.t, photos) : ''
}
async function gotoQx(problem: Problem) {
  goto('defectsReportYJ', { item: null, qxItem: qxItemOf(problem, problem.id, await photosOf(problem)) })
}

const openRecord = ({ xmCode, detectionId }: Problem) => kindOf(xmCode)?.open(detectionId)

/** Ignores a problem. The answer has no status, so the user is shown what the server says. */
async function gotoHl(id: string) {
  const answer = await busy('处理中...', () =>
    http<string>({ method: 'get', url: '/olvuDetectionRroblem/hlProblem', params: { id }, quiet: true }),
  ).catch(failure => tellFailed(failure, () => toast('忽略失败，请检查网络后重试')))
  if (answer === undefined) return false
  const text = answer.t || refusalText(answer)
  if (text) void alert('提示', text)
  return true
}

export const olvuDetectionRroblemListCtrl = () =>
  listScreen<Problem>({
    title: '问题库',
    tabs: { items: [{ code: waiting, label: '待处理' }, ...laterStates] },
    // `sticky`: emptying the field by hand leaves its condition in force; only the reset lifts it
    filter: listFilter([
      { key: 'lineName', label: '线路名称', encode: 'uri', sticky: true },
      { key: 'jcxmName', label: '检测项目', encode: 'uri', sticky: true },
      { key: 'towerNo', label: '杆塔号', encode: 'escape', sticky: true },
      { key: 'beginSurveydate', label: '开始日期', date: {}, sticky: true },
      { key: 'endSurveydate', label: '结束日期', date: {}, sticky: true },
    ]),
    pages: ({ pageNo, tab, conditions }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/olvuDetectionRroblem/listForOlvuDetectionRroblem',
        params: { ...conditions, state: tab },
        timeout: 15_000,
        success: '0',
        paging: counted(8),
      }),
    row: problem => ({
      title: nameOfTower(problem),
      right: kindOf(problem.xmCode)?.name,
      lines: [spokenTime(problem.surveydate?.slice(0, 10))],
    }),
    open: openRecord,
    actions: (problem, tab) => [
      // a tap on the row does the same: the button shows the user that he can look before he decides
      tab === waiting && !!kindOf(problem.xmCode) && { label: '查看记录', run: () => openRecord(problem) },
      tab === waiting && {
        label: '忽略',
        confirm: ['忽略', '确定将该问题忽略吗？'],
        run: () => gotoHl(problem.id),
        after: 'reload',
      },
      tab === waiting && { label: '生成缺陷', look: 'main', run: () => gotoQx(problem) },
    ],
  })
