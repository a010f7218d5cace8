import { context } from '@/core/context'
import { dictionaries } from '@/kit/form/dictionaries'
import { serverPage } from '@/kit/list/serverPage'
import type { Kpi } from '../kpi/requests'
import { lookUp } from '../lines'

/** One tower of a dispatched task, for one of its executors. */
export interface TaskRecord {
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

export function resultOf({ status }: TaskRecord) {
  if ((status ?? '') === '') return
  return String(status) === '1' ? '合格' : '不合格'
}
