import { reactive } from 'vue'
import { notice, once } from '@/core/feedback'
import type { DictItem } from '@/core/helpers'
import { asList } from '@/core/locals'
import { goHome } from '@/core/screens'
import { stationItems, stationUsers } from '@/domain/pick/staff'
import { saving } from '@/kit/draft/saving'
import { type Check, passes } from '@/kit/form/checks'
import type { Dictionary } from '@/kit/form/dictionaries'
import type { Field } from '@/kit/form/fields'
import { guardUnsaved } from '@/kit/form/unsaved'
import { pagedList } from '@/kit/list/pagedList'
import { askedAhead } from '@/kit/load/askedAhead'
import { getLineList } from '../lines'

/** A task as it is sent; several ids or names are joined by commas. */
export interface Task {
  kpiId: string
  kpiName: string
  deptId: string
  executiverId: string
  executiverName: string
  /** The deadline. */
  dispatcheDateStr: string
  lineId: string
  towerIds: string
  taskName: string
  remarks: string
}

/** In what the forms that give out a task differ. */
interface DispatchKind {
  title: string
  /** What can be asked for: KPIs, or kinds of detection. */
  kpis: Dictionary
  /** Several of them are ticked; else one is chosen. */
  several?: boolean
  /** Nothing when the server refuses. */
  towers(lineId: string): Promise<DictItem[] | undefined>
  /** What is typed, below the towers. */
  texts: Field<DispatchForm>[]
  /** Sends it; false when the server refuses, which the user has been told. */
  send(task: Task): Promise<boolean>
  /** What is said when the server has it. */
  done?: string
}

const blank = (handed: Partial<Task>) => ({
  kpiId: handed.kpiId ?? '',
  kpiName: '',
  kpiIds: handed.kpiId?.split(',').filter(Boolean) ?? [],
  deptId: handed.deptId ?? '',
  executors: [] as string[],
  dispatcheDateStr: handed.dispatcheDateStr ?? '',
  lineId: handed.lineId ?? '',
  towers: handed.towerIds?.split(',').filter(Boolean) ?? [],
  taskName: handed.taskName ?? '',
  remarks: handed.remarks ?? '',
})
type DispatchForm = ReturnType<typeof blank>

const getUserList = async (deptId: string) =>
  (await stationUsers(deptId))?.map(({ id, empName }) => ({ value: id, label: empName }))

/** Gives out a task: what is to be done, by whom, until when, and at which towers. It begins with what is `handed`. */
export function dispatchForm(kind: DispatchKind, handed: Partial<Task> = {}) {
  const form = reactive(blank(handed))
  guardUnsaved(() => form)

  const kpis = askedAhead(async () => [...((await kind.kpis()) ?? [])])
  const kpiList = pagedList(kpis)
  const teams = askedAhead(async () => asList(await stationItems()))
  const lines = askedAhead(getLineList)
  const userList = pagedList<DictItem>(async () => (form.deptId ? getUserList(form.deptId) : []))
  const towerList = pagedList<DictItem>(async () => {
    const { lineId } = form
    const towers = lineId ? await kind.towers(lineId) : []
    // a refusal does not say that the line has none
    if (lineId && lineId === form.lineId && towers?.length === 0) void notice('该线路下没有杆塔！')
    return towers
  })
  function changeByOffice() {
    form.executors = []
    void userList.restart()
  }
  function changeByLineId() {
    form.towers = []
    void towerList.restart()
  }

  const kpi: Field<DispatchForm> = { key: 'kpiId', labelKey: 'kpiName', label: '项目', dict: kpis, required: true }
  const who: Field<DispatchForm>[] = [
    ...(kind.several ? [] : [kpi]),
    { key: 'deptId', label: '班组', dict: teams, required: true, changed: changeByOffice },
  ]
  const where: Field<DispatchForm>[] = [
    { key: 'dispatcheDateStr', label: '日期', date: { min: '2016-02-01' }, required: true },
    // the list of lines is long, and offered with a search; the dictionary names the one that was handed over
    { key: 'lineId', label: '线路', dict: lines, offers: lines, required: true, changed: changeByLineId },
  ]

  function chosenKpis() {
    if (!kind.several) return { kpiId: form.kpiId, kpiName: form.kpiName }
    // what was handed over goes out as it came, also when the list of choices did not
    const { kpiId, kpiName = '' } = handed
    if (form.kpiIds.join(',') === kpiId) return { kpiId, kpiName }
    const ticked = kpiList.rows.filter(item => form.kpiIds.includes(item.value))
    return { kpiId: ticked.map(item => item.value).join(','), kpiName: ticked.map(item => item.label).join(',') }
  }
  function filledTask(): Task {
    const { deptId, executors, dispatcheDateStr, lineId, towers, taskName, remarks } = form
    // by id: two people of a team may have the same name
    const names = executors.flatMap(id => userList.rows.find(user => user.value === id)?.label ?? [])
    const chosen = { executiverId: executors.join(','), executiverName: names.join(','), towerIds: towers.join(',') }
    return { ...chosenKpis(), ...chosen, deptId, dispatcheDateStr, lineId, taskName, remarks }
  }
  // nobody but its executors can look a task up: after a lost answer the user is asked before it is given out again
  const save = saving({
    wait: '提交中！',
    keptAs: `dispatch_${kind.title}`,
    about: (task: Task) => [task.kpiId, task.lineId],
    send: kind.send,
  })
  const submit = once(async () => {
    const task = filledTask()
    const checks: Check[] = [
      [!task.kpiId, '请选择项目！'],
      [!task.deptId, '请选择班组！'],
      [!task.executiverId, '请选择执行人！'],
      [!task.dispatcheDateStr, '请选择日期！'],
      [!task.lineId, '请选择线路！'],
      [!task.towerIds, '请选择杆塔！'],
    ]
    if (!passes(checks, 'notice') || !(await save(task))) return
    if (kind.done) void notice(kind.done, 800)
    goHome()
  })

  return { kind, form, who, where, kpiList, userList, towerList, submit }
}
export type DispatchScreen = ReturnType<typeof dispatchForm>
