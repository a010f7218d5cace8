import { ref } from 'vue'
import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { ok } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list/listScreen'
import type { ListTable } from '@/kit/list/listTable'
import { limitText } from './examClock'
import { examHttp, type ExamType, type FinishedExam } from './requests'

interface ExamTable<Row> extends Omit<ListTable<Row>, 'pages' | 'empty'> {
  path: string
  none: string
}
/** A list that comes in one piece. When it could not be loaded it is empty, and says so. */
function examList<Row>({ path, none, ...table }: ExamTable<Row>) {
  const empty = ref(none)
  return listScreen<Row>({
    ...table,
    get empty() {
      return empty.value
    },
    async pages() {
      const answer = await examHttp<Row[]>('get', path, { id: context.user.id }).catch(() => undefined)
      empty.value = answer ? (refusedInWords(answer) ?? none) : '加载失败，请下拉刷新'
      return ok(answer, '1') ? asList(answer!.t) : []
    },
  })
}

const isClosed = ({ ifOpen }: ExamType) => String(ifOpen) === '0'
export const ExamCtrl = () =>
  examList<ExamType>({
    title: '安规考试',
    path: 'getExaming',
    none: '暂无考试',
    renewsOnReturn: true,
    corner: () => ({ label: '成绩', run: () => goto('score') }),
    row: row => ({
      title: row.examTypeName,
      right: isClosed(row) ? '未开放' : '可参加',
      tone: isClosed(row) ? undefined : 'good',
      lines: [[row.totalNo && `共${row.totalNo}题`, limitText(row)].filter(Boolean).join(' · ')],
    }),
    open: row => (isClosed(row) ? alert('安规考试', '考试还未开放，敬请期待!') : goto('examdetail', { item: row })),
  })

export const ScoreCtrl = () =>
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
