import { ref } from 'vue'
import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { asList } from '@/core/locals'
import { isRenewing } from '@/core/renewal'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, type ListTable, type RowLook } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { limitText } from './examClock'
import { hubStrip } from './hubs'
import { examHttp, type ExamType, examUnderWay, type FinishedExam } from './requests'

interface ExamTable<Row> extends Omit<ListTable<Row>, 'pages' | 'empty'> {
  path: string
  none: string
  /** Asked along with the rows. */
  alongside?: () => Promise<unknown>
}
/**
 * A list that comes in one piece. When it could not be loaded it is empty, and says so; only where it renews itself, its
 * rows stand.
 */
function examList<Row>({ path, none, alongside, ...table }: ExamTable<Row>) {
  const empty = ref(none)
  return listScreen<Row>({
    ...table,
    get empty() {
      return empty.value
    },
    async pages() {
      const asked = examHttp<Row[]>('get', path, { id: context.user.id })
      const rows = isRenewing() ? asked : asked.catch(() => undefined)
      const [answer] = await Promise.all([rows, alongside?.()])
      empty.value = answer ? (refusedInWords(answer) ?? none) : '加载失败，请下拉刷新'
      return ok(answer, '1') ? asList(answer!.t) : []
    },
  })
}

const isClosed = ({ ifOpen }: ExamType) => String(ifOpen) === '0'
export function examCtrl() {
  let underWay: string | undefined
  function standingOf(row: ExamType): Pick<RowLook, 'right' | 'tone'> {
    if (row.id === underWay) return { right: '进行中', tone: 'warn' }
    return isClosed(row) ? { right: '未开放' } : { right: '可参加', tone: 'good' }
  }
  return examList<ExamType>({
    title: '安规考试',
    path: 'getExaming',
    none: '暂无考试',
    async alongside() {
      underWay = (await orNothing(examUnderWay({ quiet: true })))?.id
    },
    corner: () => ({ label: '成绩', run: () => goto('score') }),
    row: row => ({
      title: row.examTypeName,
      ...standingOf(row),
      lines: [[row.totalNo && `共${row.totalNo}题`, limitText(row)].filter(Boolean).join(' · ')],
    }),
    open: row => (isClosed(row) ? alert('安规考试', '考试还未开放，敬请期待!') : goto('examdetail', { item: row })),
    strip: hubStrip('exam'),
  })
}

export const scoreCtrl = () =>
  examList<FinishedExam>({
    title: '考试成绩',
    path: 'getExamScore',
    none: '暂无考试成绩',
    row: ({ examType, score, createDate }) => ({
      title: examType?.examTypeName,
      right: (score ?? '') === '' ? '' : `${score}分`,
      lines: [spokenTime(createDate)],
    }),
    open: row => goto('paperdetail', { item: row }),
  })
