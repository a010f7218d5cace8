import { getLastDateOfMonth } from '@/core/dates'
import { alert, confirm, toast } from '@/core/feedback'
import { type Answer } from '@/core/http'
import { hasStored, refusedInWords, withReason } from '@/core/refusals'
import { asList } from '@/core/locals'
import type { DateOptions } from '@/kit/dates/pickDate'
import { repeatable } from '@/kit/saving'
import type { TaskDetails } from '../published/faBuDetail'
import { backToPublished, daysOf, listedNow } from '../published/published'
import {
  commaList,
  get,
  idList,
  isSpecial,
  isSupervision,
  offeredTowers,
  type PublishedTask,
  staffOf,
  towersOfPlan,
} from '../requests'
import type { Filled, Place, TaskRules } from './taskForm'
import { remarks } from './taskRules'

/**
 * The two forms. `nameFrom` is the member with which the new name of the task begins. `noLine` is an id that no line
 * has. It is sent for a task without a line: without any id the server would list the towers of all lines.
 * `takesSupervision`: the form also changes supervision tasks, which have other towers and people to choose from.
 */
const editions = {
  xiugairenwu: { nameFrom: 'taskName', noLine: '-932432423', needsPeople: true, takesSupervision: false },
  xiugairenwuForTeShu: { nameFrom: 'lineName', noLine: '-43242340', needsPeople: false, takesSupervision: true },
} as const
export type ChangeForm = keyof typeof editions

/** A periodic task stays within the month of its plan. */
function allowedDays({ workType, mouth }: PublishedTask): DateOptions {
  if (String(workType) !== '1' || !mouth) return {}
  return { min: `${mouth}-01`, max: getLastDateOfMonth(mouth) }
}

const idsIn = (list = '') => list.split(',').filter(Boolean)
const idsOf = (rows?: readonly { id: string }[]) => asList(rows).map(row => row.id)
type Texts = Pick<Filled, 'startDateStr' | 'remarks'>
const textsOf = ({ startDate = '', remarks = '' }: Partial<PublishedTask>): Texts => ({
  startDateStr: startDate,
  remarks,
})
/**
 * The ids that the server has by now (`stored`), with the user's changes from `before` to `ticked`: a colleague may have
 * changed them meanwhile. What the user has `touched` stands as he has it, also where he takes it back after a lost answer.
 */
function merged(stored: string[], before: string[], ticked: string[], touched: Set<string>) {
  for (const id of [...before, ...ticked]) if (before.includes(id) !== ticked.includes(id)) touched.add(id)
  return [...new Set([...stored, ...ticked])].filter(id => (touched.has(id) ? ticked : stored).includes(id))
}

/** Changes the towers, the people, the day and the description of a published task. */
export function changeRules(task: PublishedTask, form: ChangeForm): TaskRules {
  const { nameFrom, noLine, needsPeople, takesSupervision } = editions[form]
  const taskName = (towers: Place[], mark: string) =>
    `${task[nameFrom] ?? ''}(${towers.map(tower => mark + tower.number).join(',')})`
  const hasSeveralDays = !!task.endDate && task.endDate !== task.startDate
  // the form has one day only, so that any change here shortens the task to that day
  const oneDayLeft =
    hasSeveralDays && `该任务原定${daysOf(task)}，修改后只保留一天。只添加人员时，请用“我的发布”中的“添加参与人”。`
  // the form knows towers only, so that any change here takes the channels off the task
  const channels = asList(task.tongdaos).length
  const noChannelLeft =
    !!channels && `该任务原定巡视${channels}条通道，修改后改为巡视所选杆塔。要保留通道，请删除后重新下达。`

  /** Which towers are offered: those of the monthly plan, of the supervised person, or of the line. */
  function queryTowers() {
    const isPeriodic = (task.workType ?? '') !== '' && !isSpecial(task)
    if (isPeriodic) return towersOfPlan(task.monthId)
    const lineId = task.lineId || noLine
    const supervisesPerson = takesSupervision && String(task.monitor) === '1'
    return offeredTowers(supervisesPerson ? { lineId, isTeShuJianCha: '1', id: task.manager } : { lineId })
  }
  async function loadTowers() {
    return (await queryTowers()).map(({ id, towerNo, finshFlag }) => ({
      id,
      number: towerNo || '未知',
      finished: String(finshFlag) === '1',
    }))
  }
  let offered: Place[] = []
  async function loadPeople() {
    const staff = await staffOf(task.name)
    const refused = refusedInWords(staff)
    if (refused !== undefined) return { refused }
    return asList(takesSupervision && isSupervision(task) ? staff.jianduList : staff.userList)
  }

  /** What the task had when the form was opened. */
  const before = { towers: idsOf(task.towers), people: idsIn(task.selectedCanrurenIds), texts: textsOf(task) }
  const touched = { towers: new Set<string>(), people: new Set<string>(), texts: new Set<string>() }
  /** The same as the server has them now. */
  async function storedNow() {
    const asked = get<TaskDetails>('/task/getTaskDetails', { id: task.id, lineId: task.lineId })
    const [details, listed] = await Promise.all([asked, listedNow(task)])
    const texts = listed ? textsOf(listed) : before.texts
    // an answer without the task does not mean that the task's towers are gone
    if (!details.towers && !details.taskName) return { ...before, texts }
    return { towers: idsOf(details.towers), people: idsIn(details.selectedCanrurenIds), texts }
  }
  /** The day and the description: what the user has changed, and of the rest what the server has by now. */
  function newestTexts(stored: Texts, entered: Texts) {
    const texts = { ...entered }
    for (const key of ['startDateStr', 'remarks'] as const) {
      if (entered[key] !== before.texts[key]) touched.texts.add(key)
      if (!touched.texts.has(key)) texts[key] = stored[key]
    }
    return texts
  }
  async function update({ groups: [{ places: ticked }], selectedCanrurenIds, ...entered }: Filled) {
    const stored = await storedNow()
    const towerIds = merged(stored.towers, before.towers, idsOf(ticked), touched.towers)
    // patrolled since the form was opened: off the task, that work would no longer count for it
    const finished = (await loadTowers()).filter(
      ({ id, finished }) => finished && stored.towers.includes(id) && !towerIds.includes(id),
    )
    const towers = offered.filter(({ id }) => [...towerIds, ...idsOf(finished)].includes(id))
    // a colleague has meanwhile taken all ticked towers off the task
    if (!towers.length) {
      toast('其余杆塔已被移出该任务，请重新打开后再修改！')
      return false
    }
    const people = merged(stored.people, before.people, idsIn(selectedCanrurenIds), touched.people)
    const { startDateStr, remarks } = newestTexts(stored.texts, entered)
    const answer = await get<Answer>('/task/update', {
      weekname: taskName(towers, '-'),
      id: task.id,
      towerIds: idList(towers),
      selectedCanrurenIds: commaList(people),
      startDateStr,
      endDateStr: startDateStr,
      remarks,
    })
    if (hasStored(answer, 'Y')) return { finished }
    toast(withReason('任务修改失败，请尝试重新提交！', answer))
  }

  return {
    title: '任务修改',
    of: task.id,
    facts: ticked => [
      ['任务名称', ticked ? taskName(ticked, '#') : task.weekname],
      ['原定日期', hasSeveralDays ? `${daysOf(task)}，修改后只保留一天` : ''],
      ['原定通道', channels ? `${channels}条，修改后改为所选杆塔` : ''],
    ],
    start: { ...before.texts, endDateStr: '' },
    fields: { last: [{ key: 'startDateStr', label: '任务日期', date: allowedDays(task) }, remarks] },
    placesPanel: 'closed',
    async groups() {
      offered = await loadTowers()
      return [{ id: task.id, name: '', places: offered }]
    },
    people: loadPeople,
    peopleOptional: !needsPeople,
    present: { placeIds: before.towers, userIds: before.people, userNames: task.canrurenNames },
    checks: filled => [
      [!filled.groups.length, '任务修改提交', '请选择杆塔？'],
      [needsPeople && !filled.selectedCanrurenIds, '任务修改提交', '请选择参与人？'],
    ],
    sending(kept) {
      const save = kept.saving({
        wait: '加载中...',
        lookUp: repeatable,
        send: update,
        async settled(saved) {
          toast('任务修改成功！')
          if (saved !== true && saved.finished.length) await alert('温馨提示', '已完成的杆塔不可取消')
        },
        leave: backToPublished,
      })
      async function send(filled: Filled) {
        const emphasis = [oneDayLeft, noChannelLeft].filter(Boolean).join('')
        if (await confirm('任务修改', '确认修改该任务?', { emphasis })) await save(filled)
      }
      return { send, by: save.by }
    },
  }
}
