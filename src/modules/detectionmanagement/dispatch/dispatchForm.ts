import { reactive, watch } from 'vue'
import type { DictItem } from '@/core/dicts'
import { getNowDate } from '@/core/dates'
import { loading, notice } from '@/core/feedback'
import { asList } from '@/core/locals'
import { goHome, whetherShown } from '@/core/screens'
import { stationItems, stationUsers } from '@/domain/pick/staff'
import { haveCommon, keepEntered } from '@/kit/saving'
import { type Check, type Dictionary, type Field, passes } from '@/kit/form'
import { pagedList, type PagedListOf } from '@/kit/list'
import { askedAhead, unlessLost } from '@/kit/load'
import { getLineList } from '../lines'
import { getDetectionList } from '../tasks/requests'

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

/** What differs between the forms that dispatch inspections and detections. */
interface DispatchKind {
  title: string
  /** What a task can be about: KPIs, or kinds of detection. */
  kpis: Dictionary
  /** A task can be about several of them. */
  several?: boolean
  /** Loads the towers of a line; nothing when the server refuses. */
  towers(lineId: string): Promise<DictItem[] | undefined>
  /** The text fields below the towers. */
  texts: Field<DispatchForm>[]
  /** Asked right before the task goes out. Unless it returns true, it has told the user why the task is not sent. */
  prepare?(task: Task): Promise<boolean>
  /** Sends the task. False when the server refuses it, which the user has been told. */
  send(task: Task): Promise<boolean>
  /** Shown when the task has been saved. */
  doneText?: string
}

const formOf = (task: Partial<Task>) => ({
  kpiId: task.kpiId ?? '',
  kpiName: '',
  /** In place of `kpiId`, where a task can be about several. */
  kpiIds: task.kpiId?.split(',').filter(Boolean) ?? [],
  deptId: task.deptId ?? '',
  executors: [] as string[],
  dispatcheDateStr: task.dispatcheDateStr ?? '',
  lineId: task.lineId ?? '',
  towers: task.towerIds?.split(',').filter(Boolean) ?? [],
  taskName: task.taskName ?? '',
  remarks: task.remarks ?? '',
})
type DispatchForm = ReturnType<typeof formOf>

const getUserList = async (deptId: string) =>
  (await stationUsers(deptId))?.map(({ id, empName }) => ({ value: id, label: empName }))

/**
 * Dispatches a task: what is to be done, by whom, until when, and at which towers. The form begins with what is known
 * of the task already.
 */
export function dispatchForm(kind: DispatchKind, knownTask: Partial<Task> = {}) {
  const form = reactive(formOf(knownTask))
  const kept = keepEntered({ form })

  const kpis = askedAhead(async () => [...((await kind.kpis()) ?? [])])
  const kpiList = pagedList(kpis)
  const teams = askedAhead(async () => asList(await stationItems()))
  const lines = askedAhead(getLineList)
  const isShown = whetherShown()
  const userList = pagedList<DictItem>(async () => (form.deptId ? getUserList(form.deptId) : []))
  const towerList = pagedList<DictItem>(async () => {
    const { lineId } = form
    if (!lineId) return []
    const towers = await kind.towers(lineId)
    // the user may have chosen another line meanwhile, or left the form
    if (towers?.length === 0 && lineId === form.lineId && isShown()) void notice('该线路下没有杆塔！')
    return towers
  })
  watch(() => form.deptId, userList.restart)
  watch(() => form.lineId, towerList.restart)

  const kpi: Field<DispatchForm> = { key: 'kpiId', labelKey: 'kpiName', label: '项目', dict: kpis, required: true }
  /** The fields above the executors. */
  const firstFields: Field<DispatchForm>[] = [
    ...(kind.several ? [] : [kpi]),
    { key: 'deptId', label: '班组', dict: teams, required: true, empties: ['executors'] },
  ]
  /** The fields between the executors and the towers. */
  const nextFields: Field<DispatchForm>[] = [
    {
      key: 'dispatcheDateStr',
      label: '日期',
      date: { min: '2016-02-01' },
      required: true,
      // a task for an overdue warning begins with the day on which that was due
      caution: ({ dispatcheDateStr: day }) => (day && day < getNowDate() ? '已过期' : undefined),
    },
    // `offers` shows the long list of lines with a search; `dict` names the line that the form begins with
    { key: 'lineId', label: '线路', dict: lines, offers: lines, required: true, empties: ['towers'] },
  ]

  /** The choices among which these are ticked: after a restart they may still be on their way. */
  async function choicesFor(ticked: string[], list: PagedListOf<DictItem>) {
    if (ticked.length && !list.loaded) await loading(list.refresh)
    return list.rows
  }
  async function chosenKpis() {
    if (!kind.several) return { kpiId: form.kpiId, kpiName: form.kpiName }
    // where the user has changed nothing, the names are known, even if the list of choices could not be loaded
    const { kpiId, kpiName = '' } = knownTask
    if (form.kpiIds.join(',') === kpiId) return { kpiId, kpiName }
    const ticked = (await choicesFor(form.kpiIds, kpiList)).filter(item => form.kpiIds.includes(item.value))
    return { kpiId: ticked.map(item => item.value).join(','), kpiName: ticked.map(item => item.label).join(',') }
  }
  async function filledTask(): Promise<Task> {
    const { deptId, executors, dispatcheDateStr, lineId, towers, taskName, remarks } = form
    const users = await choicesFor(executors, userList)
    const names = executors.flatMap(id => users.find(user => user.value === id)?.label ?? [])
    const chosen = { executiverId: executors.join(','), executiverName: names.join(','), towerIds: towers.join(',') }
    return { ...(await chosenKpis()), ...chosen, deptId, dispatcheDateStr, lineId, taskName, remarks }
  }
  /**
   * What the first of its executors has to do of it, as he has a record for each kind and tower. Nothing where the server
   * does not say.
   */
  async function recordsOf({ kpiId, towerIds, executiverId }: Task) {
    const [kinds, towers, [first]] = [kpiId, towerIds, executiverId].map(ids => ids.split(','))
    const page = await unlessLost(getDetectionList('0', { executiverId: first }))
    return page?.rows?.filter(row => kinds.includes(row.kpiId) && towers.includes(row.towerId))
  }
  const save = kept.saving({
    wait: '提交中！',
    // also in a form that was opened for other warnings of that line
    keptAs: `dispatch_${kind.title}`,
    about: ({ kpiId, lineId, towerIds }: Task) => [kpiId, lineId, towerIds],
    // the server makes a task of each kind, tower and executor. With a kind and a tower in common it would be given out
    // twice, also to another executor: the first one may have been a slip
    overlaps: (earlier: string[], [kinds, line, towers]: [string, string, string]) =>
      [kinds, line, towers].every((ids, at) => haveCommon(earlier[at].split(','), ids.split(','))),
    prepare: kind.prepare,
    send: kind.send,
    lookUp: {
      sent: async task => ({ task, idsBefore: (await recordsOf(task))?.map(({ id }) => id) }),
      async find({ sent }) {
        const { task, idsBefore } = sent as { task: Task; idsBefore?: string[] }
        const rows = await recordsOf(task)
        // a task of last month, which nobody has done yet, would pass for this one
        if (!rows || !idsBefore) return { is: 'unknown' }
        const added = rows.filter(({ id }) => !idsBefore.includes(id))
        // a colleague may have given out a part of it meanwhile
        const isThere = task.kpiId
          .split(',')
          .every(kind =>
            task.towerIds.split(',').every(id => added.some(row => row.kpiId === kind && row.towerId === id)),
          )
        // a server may list a user's own tasks alone: who finds none is asked
        return isThere ? { is: 'present', record: task } : { is: 'unknown' }
      },
    },
    settled() {
      if (kind.doneText) void notice(kind.doneText, 800)
      goHome()
    },
  })
  const submit = save.by(async () => {
    const task = await filledTask()
    const checks: Check[] = [
      [!task.kpiId, '请选择项目！'],
      [!task.deptId, '请选择班组！'],
      [!task.executiverId, '请选择执行人！'],
      [!task.dispatcheDateStr, '请选择日期！'],
      [!task.lineId, '请选择线路！'],
      [!task.towerIds, '请选择杆塔！'],
    ]
    if (passes(checks, 'notice')) await save(task)
  })

  return { kind, form, firstFields, nextFields, kpiList, userList, towerList, submit }
}
export type DispatchScreen = ReturnType<typeof dispatchForm>
