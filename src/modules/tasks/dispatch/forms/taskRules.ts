import { context } from '@/core/context'
import { getLastDateOfMonth, getNowDate } from '@/core/dates'
import { confirm, toast } from '@/core/feedback'
import { type Answer, type Params, refusedInWords } from '@/core/http'
import { asList } from '@/core/locals'
import { back } from '@/core/screens'
import type { DateOptions } from '@/kit/dates/pickDate'
import type { Field } from '@/kit/form/fields'
import { repeatable } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import { askedAhead } from '@/kit/load/askedAhead'
import type { TaskDetails } from '../published/faBuDetail'
import { backToPublished, daysOf } from '../published/published'
import {
  dispatching,
  followed,
  type FormLists,
  get,
  getDatas,
  idList,
  isSpecial,
  isSupervision,
  memberOffers,
  membersOf,
  type MonthlyPlan,
  type NumberedTower,
  ownTeam,
  type PublishedTask,
  staffOf,
  teamOffers,
} from '../requests'
import type { Entries, Filled, Group, Place, TaskRules } from './taskForm'

declare module '@/core/context' {
  interface Context {
    /** The days last picked for a periodic task: the next one begins with them. */
    firstDateStr_zqrw?: string
    endDateStr_zqrw?: string
    /** "0": the last day of a periodic task follows its first. */
    renwuxiadaDateCfgSetting?: string
  }
}

// ---- what the forms share ----

const places = (towers?: NumberedTower[]) => asList(towers).map(({ id, towerNo }): Place => ({ id, number: towerNo }))
const today = (): Entries => ({ startDateStr: getNowDate(), endDateStr: getNowDate(), remarks: '' })
const firstDay: Field<Entries> = { key: 'startDateStr', label: '开始日期', date: { min: '2016-02-01' } }
const lastDay: Field<Entries> = { ...firstDay, key: 'endDateStr', label: '结束日期' }
const remarks: Field<Entries> = { key: 'remarks', label: '任务描述', type: 'area' }
const supervisor = (lists: () => Promise<FormLists>): Field<Entries> => ({
  key: 'conyrolUserId',
  labelKey: 'conyrolUserName',
  label: '监督负责人',
  placeholder: '可不选',
  offers: async () => [{ value: '', label: '无' }, ...memberOffers((await lists()).jianduList)],
})

function submitting(title: string) {
  const dispatch = dispatching(title)
  return async (filled: Filled, more: Params) => {
    const { selectedCanrurenIds, startDateStr, endDateStr, remarks } = filled
    const params = { selectedCanrurenIds, startDateStr, endDateStr, remarks, ...more }
    if (await dispatch('/task/submit', params)) back()
  }
}

function linesOf({ lineList }: FormLists, channels = false): Group[] {
  return asList(lineList).map(({ id, lineName, voltage, towerList, tongdaoList }) => ({
    id,
    name: lineName,
    voltage,
    places: channels
      ? asList(tongdaoList).map(({ id, startNo, endNo }) => ({ id, number: `${startNo}~${endNo}` }))
      : places(towerList),
  }))
}
/** The server makes one task of each line, from the parts of four lists. */
function overLines({ groups, conyrolUserId = '' }: Filled): Params {
  const each = (part: (line: Group) => string) => followed(groups.map(part), '----')
  return {
    weekname: each(line => `${line.name}-${line.places.map(place => place.number).join('、')}`),
    towerIds: each(line => idList(line.places)),
    voltageLevel: each(line => line.voltage ?? ''),
    lineId: each(line => line.id),
    workType: 4,
    importantGrade: '',
    inspectionCycle: '',
    status: 1,
    conyrolUserId,
  }
}

// ---- dispatching ----

export interface PeriodicItem {
  selectedYuedujihuaIds: string
  renwudate: string
  workType?: string
  /** The device owner by whom the plans were chosen. */
  manager?: string
}
export function periodic({ selectedYuedujihuaIds: ids, renwudate, manager }: PeriodicItem): TaskRules {
  const title = '周期任务'
  const submit = submitting(title)
  const { firstDateStr_zqrw = getNowDate(), endDateStr_zqrw = getNowDate() } = context
  function pickedFirst(entries: Entries) {
    context.firstDateStr_zqrw = entries.startDateStr
    if (context.renwuxiadaDateCfgSetting === '0') context.endDateStr_zqrw = entries.endDateStr = entries.startDateStr
  }
  return {
    title,
    start: { startDateStr: firstDateStr_zqrw, endDateStr: endDateStr_zqrw, remarks: '' },
    fields: {
      last: [
        { ...firstDay, changed: pickedFirst },
        { ...lastDay, changed: entries => (context.endDateStr_zqrw = entries.endDateStr) },
        remarks,
      ],
    },
    panel: 'open',
    async groups() {
      const url = '/task/getTowersByYueDujihuaIds'
      return asList(await get<MonthlyPlan[]>(url, { ids, startDateStr: renwudate }, 150_000)).map(plan => ({
        id: plan.id,
        name: plan.name || plan.lineName || '月计划',
        places: places(plan.towerlist),
      }))
    },
    people: () => membersOf(ownTeam()),
    allPeople: true,
    checks: filled => [
      [!filled.groups.length, title, '请选择巡视杆塔？'],
      [!filled.selectedCanrurenIds, title, '请选择参与人？'],
    ],
    send(filled) {
      const towerIds = filled.groups.map(plan => `${idList(plan.places)}:${plan.id};`).join('')
      return submit(filled, { towerIds, manager })
    },
  }
}

export interface LinesItem {
  lineIds: string
  renwudate: string
  officeId?: string
}
export function special({ lineIds }: LinesItem, type_teshu: 1 | 2): TaskRules {
  const title = '特殊任务'
  const submit = submitting('任务下达')
  const channels = type_teshu === 2
  const lists = askedAhead(() =>
    getDatas({ sex: 1, stepType: type_teshu, id: lineIds, companyCode: context.user.companyId }),
  )
  return {
    title,
    start: { ...today(), sendSms: '0' },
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
    groups: async () => linesOf(await lists(), channels),
    people: async ({ officeid }) => (officeid ? membersOf(officeid) : []),
    checks: filled => [
      [(filled.workContent ?? '') === '', title, '请选择作业内容？'],
      [!filled.groups.length, '任务下达', channels ? '请选择巡视通道？' : '请选择巡视杆塔 ？'],
      [!filled.officeid, '任务下达', '请选择班组？'],
      [!filled.selectedCanrurenIds, '任务下达', '请选择参与人 ？'],
    ],
    send(filled) {
      const { officeid, workContent, sendSms } = filled
      const own = { name: officeid, deptId: officeid, workContent, sendSms, type: type_teshu }
      return submit(filled, { ...overLines(filled), ...own })
    },
  }
}

export interface SupervisionItem extends LinesItem {
  /** "1" by person: the towers of `manager`. Else by line. */
  monitor?: '1' | '2'
  manager?: string
}
export function supervision({ lineIds, monitor, manager, officeId }: SupervisionItem): TaskRules {
  const title = '监察任务'
  const submit = submitting(title)
  const byPerson = monitor === '1'
  const lists = askedAhead(() =>
    getDatas({ id: lineIds, companyCode: context.user.companyId, userid: byPerson ? manager : undefined }),
  )
  return {
    title,
    facts: () => [['监察方式', byPerson ? '按人' : '按线路']],
    start: today(),
    fields: { last: [supervisor(lists), firstDay, lastDay, remarks] },
    groups: async () => linesOf(await lists()),
    people: async () => asList((await lists()).jianduList),
    checks: filled => [
      [!filled.groups.length, title, '请选择巡视杆塔？'],
      [!filled.selectedCanrurenIds, title, '请选择参与人？'],
    ],
    send: filled =>
      submit(filled, {
        ...overLines(filled),
        workContent: 2,
        name: byPerson ? officeId : ownTeam(),
        monitor,
        manager,
      }),
  }
}

// ---- changing ----

/** `noLine` names no line: a task that has none is offered no towers, rather than all. */
const changes = {
  xiugairenwu: { base: 'taskName', noLine: '-932432423', needsPeople: true, supervises: false },
  xiugairenwuForTeShu: { base: 'lineName', noLine: '-43242340', needsPeople: false, supervises: true },
} as const

/** A periodic task stays within the month of its plan. */
function allowedDays({ workType, mouth }: PublishedTask): DateOptions {
  if (String(workType) !== '1' || !mouth) return {}
  return { min: `${mouth}-01`, max: getLastDateOfMonth(mouth) }
}

const idsIn = (list = '') => list.split(',').filter(Boolean)
/** What stands there `now`, with what the user has added to it and taken off since it was as `before`. */
const changed = (now: string[], before: string[], given: string[]) => [
  ...now.filter(id => given.includes(id) || !before.includes(id)),
  ...given.filter(id => !before.includes(id) && !now.includes(id)),
]

export function change(task: PublishedTask, form: keyof typeof changes): TaskRules {
  const { base, noLine, needsPeople, supervises } = changes[form]
  const named = (towers: Place[], mark: string) =>
    `${task[base] ?? ''}(${towers.map(tower => mark + tower.number).join(',')})`
  const severalDays = task.endDate && task.endDate !== task.startDate
  // a change has one day only, also where the user came for something else
  const oneDayLeft = severalDays
    ? `该任务原定${daysOf(task)}，修改后只保留一天。只添加人员时，请用“我的发布”中的“添加参与人”。`
    : undefined
  function towerQuery(): Params {
    if ((task.workType ?? '') !== '' && !isSpecial(task)) return { monthId: task.monthId, isZhouQiFlag: 1 }
    const byPerson = supervises && String(task.monitor) === '1'
    return { lineId: task.lineId || noLine, ...(byPerson && { isTeShuJianCha: '1', id: task.manager }) }
  }
  let offered: Place[] = []
  const before = {
    towers: asList(task.towers).map(tower => tower.id),
    people: idsIn(task.selectedCanrurenIds),
  }
  const save = saving({
    wait: '加载中...',
    lookUp: repeatable,
    async send({ groups: [{ places: ticked }], selectedCanrurenIds, startDateStr, remarks }: Filled) {
      // it goes out whole, and a colleague may have changed the task meanwhile
      const now = await get<TaskDetails>('/task/getTaskDetails', { id: task.id, lineId: task.lineId })
      const isKnown = !!(now.towers || now.taskName)
      const theirs = isKnown
        ? { towers: asList(now.towers).map(({ id }) => id), people: idsIn(now.selectedCanrurenIds) }
        : before
      const towerIds = changed(
        theirs.towers,
        before.towers,
        ticked.map(({ id }) => id),
      )
      const towers = offered.filter(({ id }) => towerIds.includes(id))
      const people = changed(theirs.people, before.people, idsIn(selectedCanrurenIds))
      const what = { weekname: named(towers, '-'), id: task.id, towerIds: idList(towers) }
      const when = { startDateStr, endDateStr: startDateStr }
      const params = { ...what, selectedCanrurenIds: followed(people), ...when, remarks }
      const { res } = await get<Answer>('/task/update', params)
      toast(res === 'Y' ? '任务修改成功！' : '任务修改失败，请尝试重新提交！')
      return res === 'Y'
    },
  })
  return {
    title: '任务修改',
    facts: ticked => [
      ['任务名称', ticked ? named(ticked, '#') : task.weekname],
      ['原定日期', severalDays ? `${daysOf(task)}，修改后只保留一天` : ''],
    ],
    start: { startDateStr: task.startDate ?? '', endDateStr: '', remarks: task.remarks ?? '' },
    fields: { last: [{ key: 'startDateStr', label: '任务日期', date: allowedDays(task) }, remarks] },
    panel: 'closed',
    async groups() {
      const { towersList } = await get<{ towersList?: NumberedTower[] }>('/task/changeQuDuanByXl', towerQuery())
      const towers = asList(towersList).map(one => ({
        id: one.id,
        number: one.towerNo,
        finished: String(one.finshFlag) === '1',
      }))
      offered = towers
      return [{ id: task.id, name: '', places: towers }]
    },
    async people() {
      const staff = await staffOf(task.name)
      const refused = refusedInWords(staff)
      return refused === undefined
        ? asList(staff[supervises && isSupervision(task) ? 'jianduList' : 'userList'])
        : { refused }
    },
    peopleOptional: !needsPeople,
    present: {
      placeIds: before.towers,
      userIds: before.people,
      userNames: task.canrurenNames,
    },
    checks: filled => [
      [!filled.groups.length, '任务修改提交', '请选择杆塔？'],
      [needsPeople && !filled.selectedCanrurenIds, '任务修改提交', '请选择参与人？'],
    ],
    async send(filled) {
      if (!(await confirm('任务修改', '确认修改该任务?', { emphasis: oneDayLeft }))) return
      if (await save(filled)) backToPublished()
    },
  }
}
