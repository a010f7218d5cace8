/*
 * Sets up the report on a month's tasks, narrowed by owner, type and grade. The month strip and
 * the choosers hold what is selected, and `load` reads them afresh on each call to build its
 * request and turn the answer into a table.
 */
import { context } from '@/core/context'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import type { Member } from '@/domain/pick/staff'
import { type AnalysedTask, narrowing, taskColumns, typeAndGrade } from '@/domain/tasks/taskAnalysis'
import { monthStrip } from '@/kit/dates/monthStrip'
import { unrefused } from '@/kit/load'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'

/** The month's tasks of the user's team, and the way to plan more. */
export function monthTaskCtrl() {
  const officeId = context.user.office?.id
  const period = monthStrip(undefined, { again: true })
  // The members' ids become the values, so `owner.value()` can go to the server as `manager`.
  const owner = narrowing('设备主人', async () => {
    const request = { method: 'get', url: '/task/changeFuZeRen', params: { id: officeId } } as const
    const { userList } = await httpBare<{ userList?: Member[] }>(request)
    return asList(userList).map(({ id, empName }) => ({ value: id, label: empName }))
  })
  const kind = typeAndGrade()
  async function load() {
    // `kind.params()` is spread last, so its keys would win over equal ones before it.
    const params = { monthStr: period.yearMonth, officeId, manager: owner.value(), ...kind.params() }
    const tasks = await unrefused<AnalysedTask[]>({ method: 'get', url: '/task/findTaskAnaylzeList', params })
    return { table: tableOf(tasks, taskColumns) }
  }
  const report = reportScreen({ title: '月度任务', period, views: [{ choosers: [owner, ...kind.choosers], load }] })

  function addTask() {
    // the next month strip opens on today's month again
    Object.assign(context, { time_year: undefined, time_month: undefined })
    // Comes after the reset, so that the plan does not open with the month still kept in the
    // context.
    goto('monthTaskXiaDa')
  }
  return { report, addTask }
}
