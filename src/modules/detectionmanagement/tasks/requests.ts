import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { spokenTime } from '@/kit/dates/format'
import { dictionaries } from '@/kit/form'
import { serverPage } from '@/kit/list'
import type { Kpi } from '../kpi/requests'
import { lookUp } from '../lines'
import type { AssumedOrder } from './assumed'

/** One tower of a dispatched task, for one of its executors. */
export interface TaskRecord extends AssumedOrder {
  id: string
  taskId?: string
  taskName?: string
  /** The code of a kind of detection, or the id of a KPI. */
  kpiId: string
  kpiCode?: string
  /** The detection record that was made for it. */
  detectionId?: string
  towerId: string
  towerNo?: string
  towerName?: string
  lineId?: string
  lineName?: string
  voltageGrade?: string
  /** Its result, not its progress: "1" qualified, another value unqualified, empty without a result yet. */
  status?: string | number
  /** The KPI record that was made for it. */
  recordId?: string
  /** The photo of the check-in, on the static server. */
  signPic?: string
}

/** What inspections are about, by the `kpiId` of their tasks. */
export const kpis = dictionaries(async () =>
  (await lookUp<Kpi>('/olvuXjKpiTask/getKpis'))?.map(({ id, name }) => ({ value: id, label: name })),
)('kpis')

/** Somebody's tasks: "0" those in progress, "1" the finished ones. Look-ups need `mustList`, as `serverPage` says. */
export const getDetectionList = (status: string, { mustList = false, executiverId = context.user.id } = {}) =>
  serverPage<TaskRecord>(1, {
    method: 'get',
    url: '/olvuXjKpiTask/getDetectionList',
    params: { executiverId, status },
    success: null,
    mustList,
  })

/** Until when it is to be done: "后天", with a mark when that has passed. */
export function deadlineOf({ dispatcheDateStr: day = '' }: TaskRecord) {
  const isLate = day.length >= 10 && day.slice(0, 10) < getNowDate()
  return day && spokenTime(day) + (isLate ? '（已超期）' : '')
}

export function resultOf({ status }: TaskRecord) {
  if ((status ?? '') === '') return
  return String(status) === '1' ? '合格' : '不合格'
}
