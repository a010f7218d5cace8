import { context, onLogout } from '@/core/context'
import { getLastDateOfMonth, getNowDate } from '@/core/dates'
import { alert } from '@/core/feedback'
import type { Params } from '@/core/http'
import { installation } from '@/core/installation'
import { asList } from '@/core/locals'
import { type Field, takesAlong } from '@/kit/form'
import { askedAhead, unlessLost } from '@/kit/load'
import {
  dispatching,
  type FormLists,
  get,
  getDatas,
  idList,
  memberOffers,
  membersOf,
  type MonthlyPlan,
  type NumberedTower,
  ownTeam,
  teamOffers,
} from '../requests'
import type { Entries, Filled, Group, Place, TaskRules } from './taskForm'

// ---- what the forms share ----

const places = (towers?: NumberedTower[]) =>
  asList(towers).map(({ id, towerNo }): Place => ({ id, number: towerNo || '未知' }))
/** In whatever order they were ticked. */
const sortedIds = (ids: string) => ids.split(',').sort().join()
const onDay = (day = getNowDate()): Entries => ({ startDateStr: day, endDateStr: day, remarks: '' })
const date = { min: '2016-02-01' }
const firstDay: Field<Entries> = {
  key: 'startDateStr',
  label: '开始日期',
  date,
  changed: takesAlong('startDateStr', 'endDateStr'),
}
const lastDay: Field<Entries> = { key: 'endDateStr', label: '结束日期', date }
/** A task goes out in the address of its request: a server refuses one that is too long. */
export const remarks: Field<Entries> = { key: 'remarks', label: '任务描述', type: 'area', maxLength: 300 }
const supervisor = (lists: () => Promise<FormLists>): Field<Entries> => ({
  key: 'conyrolUserId',
  labelKey: 'conyrolUserName',
  label: '监督负责人',
  placeholder: '可不选',
  offers: async () => [{ value: '', label: '无' }, ...memberOffers((await lists()).jianduList)],
})

/**
 * Makes the function that sends a task. All three kinds go out by one request; `kindParams` differ by kind. `areOpen`
 * tells right before whether the places can still be dispatched.
 */
const submitting =
  (
    title: string,
    kindParams: (filled: Filled) => Params,
    areOpen?: (groups: Group[]) => Promise<boolean>,
  ): TaskRules['sending'] =>
  kept => {
    let chosen: Group[] = []
    const dispatch = dispatching(title, kept, { prepare: async () => !areOpen || areOpen(chosen) })
    async function send(filled: Filled) {
      chosen = filled.groups
      const { selectedCanrurenIds, startDateStr, endDateStr, remarks } = filled
      const params = { selectedCanrurenIds, startDateStr, endDateStr, remarks, ...kindParams(filled) }
      await dispatch('/task/submit', params)
    }
    return { send, by: dispatch.by }
  }

/** The lines with their towers, or with their channels. */
function linesOf({ lineList }: FormLists, channels = false): Group[] {
  return asList(lineList).map(({ id, lineName, voltage, towerList, tongdaoList }) => ({
    id,
    name: lineName,
    voltage,
    places: channels
      ? asList(tongdaoList).map(({ id, startNo, endNo }) => ({
          id,
          number: [startNo, endNo].filter(Boolean).join('~'),
        }))
      : places(towerList),
  }))
}
/**
 * The parameters that special and supervision tasks have in common. The server makes a task of each line: names,
 * towers, levels and lines are texts with a part for every line, "id1----id2----".
 */
function tasksOfLines({ groups, conyrolUserId = '' }: Filled): Params {
  const forEachLine = (part: (line: Group) => string) => groups.map(line => `${part(line)}----`).join('')
  return {
    weekname: forEachLine(line => `${line.name}-${line.places.map(place => place.number).join('、')}`),
    towerIds: forEachLine(line => idList(line.places)),
    voltageLevel: forEachLine(line => line.voltage ?? ''),
    lineId: forEachLine(line => line.id),
    // a special task; a supervision is sent as one too, and told apart by its `workContent`
    workType: 4,
    importantGrade: '',
    inspectionCycle: '',
    status: 1,
    conyrolUserId,
  }
}

// ---- periodic tasks, made of monthly plans

/** The days last picked for a periodic task: the next one begins with them. */
let pickedDays: Partial<Pick<Entries, 'startDateStr' | 'endDateStr'>> = {}
let pickedOn = ''
/**
 * Days that are over are forgotten unless they were picked today: the next task would be overdue at once. Plans of a
 * `month` do not begin with days that were picked for those of another one, and those of a month to come begin with its
 * first day.
 */
function daysToBegin(month = '') {
  const today = getNowDate()
  const { startDateStr = '', endDateStr = startDateStr } = pickedDays
  if (endDateStr < today && pickedOn < today) pickedDays = {}
  const [first, last] = [`${month}-01`, month && getLastDateOfMonth(month)]
  const isOfAnother = last >= today && (endDateStr < first || startDateStr > last)
  return isOfAnother ? onDay(first > today ? first : today) : { ...onDay(), ...pickedDays }
}
onLogout(() => {
  pickedDays = {}
})
/**
 * Of the day that the user has not `picked`, only today is left out: it will be another one tomorrow. The first day of a
 * month to come is that of the next task too.
 */
function noteDays(entries: Entries, picked: 'startDateStr' | 'endDateStr') {
  pickedOn = getNowDate()
  for (const key of ['startDateStr', 'endDateStr'] as const)
    if (key === picked || entries[key] !== pickedOn) pickedDays[key] = entries[key]
}

export interface PeriodicItem {
  selectedYuedujihuaIds: string
  /** The month of the plans. */
  month?: string
  /** The type of task by which the plans were chosen. The form has no use for it. */
  workType?: string
  /** The device owner by whom the plans were chosen. */
  manager?: string
}
export function periodic({ selectedYuedujihuaIds: ids, month, manager }: PeriodicItem): TaskRules {
  const title = '周期任务'
  async function firstDayPicked(entries: Entries) {
    noteDays(entries, 'startDateStr')
    const endsBefore = entries.endDateStr < entries.startDateStr
    const lastFollowsFirst = endsBefore || (await installation()).renwuxiadaDateCfgSetting === '0'
    if (!lastFollowsFirst) return
    entries.endDateStr = entries.startDateStr
    lastDayPicked(entries)
  }
  const lastDayPicked = (entries: Entries) => noteDays(entries, 'endDateStr')
  async function plans(): Promise<Group[]> {
    const url = '/task/getTowersByYueDujihuaIds'
    // the user has chosen no day yet
    return asList(await get<MonthlyPlan[]>(url, { ids, startDateStr: '' }, 150_000)).map(plan => ({
      id: plan.id,
      name: plan.name || plan.lineName || '月计划',
      places: places(plan.towerlist),
    }))
  }
  /** A colleague, or the user himself elsewhere, may have dispatched some of the towers since the form was opened. */
  async function areOpen(groups: Group[]) {
    const now = (await unlessLost(plans())) ?? []
    const taken = groups.flatMap(plan => {
      const open = now.find(({ id }) => id === plan.id)?.places
      return plan.places.filter(place => open && !open.some(({ id }) => id === place.id))
    })
    const numbers = taken.map(({ number }) => `#${number}`).join('、')
    if (numbers) void alert(title, `${numbers}已下达，请取消选择后重新提交`)
    return !numbers
  }
  return {
    title,
    of: sortedIds(ids),
    start: daysToBegin(month),
    fields: {
      // the last day is sent as it was picked, also when it is before the first
      last: [{ ...firstDay, changed: firstDayPicked }, { ...lastDay, changed: lastDayPicked }, remarks],
    },
    placesBy: 'plan',
    placesPanel: 'open',
    groups: plans,
    people: () => membersOf(ownTeam()),
    canTickAllPeople: true,
    checks: filled => [
      [!filled.groups.length, title, '请选择巡视杆塔？'],
      [!filled.selectedCanrurenIds, title, '请选择参与人？'],
    ],
    sending: submitting(
      title,
      ({ groups }) => ({ towerIds: groups.map(plan => `${idList(plan.places)}:${plan.id};`).join(''), manager }),
      areOpen,
    ),
  }
}

// ---- special tasks, on towers or channels of some lines

export interface LinesItem {
  lineIds: string
  /** The team chosen in the menus above the lines. Only a supervision by person is sent to it. */
  officeId?: string
}
/** `type_teshu` is 1 for a task on towers, 2 for one on channels. */
export function special({ lineIds }: LinesItem, type_teshu: 1 | 2): TaskRules {
  const title = '特殊任务'
  const channels = type_teshu === 2
  const lists = askedAhead(() =>
    // the server wants `sex` 1 here; what that means is not known
    getDatas({ sex: 1, stepType: type_teshu, id: lineIds, companyCode: context.user.companyId }),
  )
  return {
    title,
    of: `${type_teshu}_${sortedIds(lineIds)}`,
    start: { ...onDay(), sendSms: '0' },
    fields: {
      first: [
        {
          key: 'workContent',
          labelKey: 'workContentStr',
          label: '作业内容',
          required: true,
          offers: async () => asList((await lists()).workContentList),
        },
      ],
      team: [
        {
          key: 'officeid',
          labelKey: 'officeName',
          label: '负责班组',
          required: true,
          offers: async () => teamOffers((await lists()).officeList),
          empties: ['conyrolUserId', 'conyrolUserName'],
        },
      ],
      last: [supervisor(lists), firstDay, lastDay, { key: 'sendSms', label: '短信通知', type: 'switch' }, remarks],
    },
    placesBy: channels ? 'channel' : 'line',
    groups: async () => linesOf(await lists(), channels),
    people: async ({ officeid }) => (officeid ? membersOf(officeid) : []),
    checks: filled => [
      [(filled.workContent ?? '') === '', title, '请选择作业内容？'],
      [!filled.groups.length, '任务下达', channels ? '请选择巡视通道？' : '请选择巡视杆塔 ？'],
      [!filled.officeid, '任务下达', '请选择班组？'],
      [!filled.selectedCanrurenIds, '任务下达', '请选择参与人 ？'],
    ],
    sending: submitting('任务下达', filled => {
      const { officeid, workContent, sendSms } = filled
      // `name` is the id of the team too
      const team = { name: officeid, deptId: officeid }
      return { ...tasksOfLines(filled), ...team, workContent, sendSms, type: type_teshu }
    }),
  }
}

// ---- supervision tasks

export interface SupervisionItem extends LinesItem {
  /** "1" supervises a person, `manager`, by his towers. Otherwise lines are supervised. */
  monitor?: '1' | '2'
  manager?: string
}
export function supervision({ lineIds, monitor, manager, officeId }: SupervisionItem): TaskRules {
  const title = '监察任务'
  const byPerson = monitor === '1'
  const lists = askedAhead(() =>
    getDatas({ id: lineIds, companyCode: context.user.companyId, userid: byPerson ? manager : undefined }),
  )
  return {
    title,
    of: `${byPerson ? manager : ''}_${sortedIds(lineIds)}`,
    facts: () => [['监察方式', byPerson ? '按人' : '按线路']],
    start: onDay(),
    fields: { last: [supervisor(lists), firstDay, lastDay, remarks] },
    placesBy: 'slide',
    groups: async () => linesOf(await lists()),
    people: async () => asList((await lists()).jianduList),
    checks: filled => [
      [!filled.groups.length, title, '请选择巡视杆塔？'],
      [!filled.selectedCanrurenIds, title, '请选择参与人？'],
    ],
    sending: submitting(title, filled => ({
      ...tasksOfLines(filled),
      // tells a supervision from other special tasks
      workContent: 2,
      // the id of the team that the task goes to
      name: byPerson ? officeId : ownTeam(),
      monitor,
      manager,
    })),
  }
}
