/*
 * Plays the server side of planning and dispatching patrol work. Monthly plans hold towers; a
 * submit turns towers of plans, or towers or channels of lines, into tasks, which are then listed,
 * followed, changed, stopped or deleted. Plans and tasks live in the shared lists of the world,
 * and handlers change the stored objects directly, so a later request sees the result. Lists
 * arrive as text in which each entry ends with a mark. New plans and tasks are checked as a whole
 * before anything is added, so a refused request leaves both lists as they were.
 */
import type { TaskDetails } from '@/modules/tasks/dispatch/published/faBuDetail'
import type { DayEntry } from '@/modules/tasks/dispatch/published/riguankongList'
import type { FormLists, PublishedTask } from '@/modules/tasks/dispatch/requests'
import { type Answers, replacing } from '../answers'
import { addMenus } from '../menus'
import { channels, channelVisits } from '../patrol/channel'
import { storedRecord } from '../patrol/patrol'
import { dict, type Line, type Person, teams, type World } from '../world'
import {
  allVisits,
  dayOf,
  type MonthPlan,
  monthPlans,
  pastVisits,
  patrolled,
  type Task,
  tasks,
  within,
  workOf,
} from './work'

addMenus('任务管理', 600, ['任务下达', 'renwuxiadaIndex'], ['我的发布', 'wodefabu'], ['计划制定', 'monthTaskXiaDa'])

/** The entries of a list in which each is followed by a mark. */
const entries = (text = '', mark = ',') => text.split(mark).slice(0, -1)
/**
 * Any truthy value means success, so callers may pass an object or the new length from push;
 * undefined gives "N".
 */
const outcome = (done: unknown) => ({ res: done ? 'Y' : 'N' })
const named = ({ id, empName }: Person) => ({ id, empName })
const membersOf = (world: World, officeId?: string) => world.people.filter(person => person.office.id === officeId)
/**
 * Supervisors are simply the members of the section's office.
 */
const supervisors = (world: World) => membersOf(world, teams.section.id).map(named)
const patrolTeams = [teams.first, teams.second].map(({ id, name }) => ({ id, name }))
const lineOf = (world: World, id?: string) => world.lines.find(line => line.id === id)
const listed = ({ id, name }: Line) => ({ lineId: id, lineName: name })
/**
 * The tower has to exist, as the lookup is not checked here.
 */
const numbered = (world: World, id: string) => ({ id, towerNo: world.tower(id)!.towerNo })
const taskOf = (world: World, id: string) => tasks(world).find(task => task.id === id)

// ---- monthly plans ----

const planTypes = dict('1:周期巡视', '2:三跨巡视', '3:隐患巡视')
/**
 * A plan that carries no type gets one from its kind: "1" if periodic, otherwise "3". Type "2" can
 * therefore come only from the plan itself.
 */
const typeOf = (plan: MonthPlan) => plan.type ?? (plan.kind === 'periodic' ? '1' : '3')
/**
 * A plan keeps no line of its own; the line of its first tower stands for it. This needs at least
 * one tower, and all of them on one line.
 */
const lineOfPlan = (world: World, plan: MonthPlan) => lineOf(world, world.tower(plan.towerIds[0])?.lineId)!
function planRow(world: World, plan: MonthPlan) {
  const { name: lineName, voltageGrade: dianyadengji } = lineOfPlan(world, plan)
  return { id: plan.id, name: plan.name, lineName, dianyadengji, managerName: world.person(plan.managerId!)?.empName }
}
/**
 * A stopped task no longer counts for its plan, which is what frees its towers for a new task.
 */
const tasksOfPlan = (world: World, planId: string) =>
  tasks(world).filter(task => task.planId === planId && !task.stopped)
/**
 * The plan's towers that no running task has taken: with t1, t2, t3 planned and a task on t1, t2
 * and t3 are left.
 */
const openTowers = (world: World, plan: MonthPlan) =>
  plan.towerIds.filter(id => !tasksOfPlan(world, plan.id).some(task => task.towerIds.includes(id)))

/**
 * Adds one plan for each month asked for, or returns false and adds none.
 */
function makePlans(params: Record<string, string>, world: World) {
  const { monthStr, officeId, manager, type, name, grade, inspectionCycle: cycle } = params
  // The piece after the last mark is dropped: "05,06," gives 05 and 06, but "05,06" would lose 06.
  const [months, towerIds] = [entries(params.month), entries(params.towerIds)]
  // Type 1 needs nothing more, 2 needs leapOver and 3 needs inspectionKey. An unknown type yields
  // undefined and so fails the check below.
  const neededByType = { 1: true, 2: params.leapOver, 3: params.inspectionKey }[type]
  // The first month and the first tower stand in this list so that empty lists are refused.
  const complete = [monthStr, officeId, manager, grade, cycle, neededByType, params.createId, months[0], towerIds[0]]
  // One tower with another line refuses the whole request, since lineOfPlan looks at the first
  // tower alone.
  if (!complete.every(Boolean) || towerIds.some(id => world.tower(id)?.lineId !== params.lineId)) return false
  const plan = {
    kind: type === '1' ? 'periodic' : 'special',
    type,
    officeId,
    name,
    managerId: manager,
    grade,
    cycle,
  } as const
  // Every month gets its own id and its own copy of the towers, so that a change to one plan's
  // array can't reach the others.
  for (const month of months)
    monthPlans(world).push({ ...plan, id: world.newId(), month: `${monthStr}-${month}`, towerIds: [...towerIds] })
  return true
}

// ---- tasks ----

type Made = Pick<Task, 'kind' | 'name' | 'officeId' | 'lineId' | 'towerIds'> & Partial<Task>
/** One task of each plan: "t1,t2,:p1;t3,:p2;". */
const fromPlans = ({ towerIds: all }: Record<string, string>, world: World) =>
  entries(all, ';').map((part): Made | undefined => {
    // For "t1,t2,:p1" the part before the colon keeps its closing comma, which entries relies on.
    const [ids, planId] = part.split(':')
    const plan = monthPlans(world).find(one => one.id === planId)
    const towerIds = entries(ids)
    // Towers already taken by a running task of the plan can't be dispatched again. The undefined
    // returned here makes the submit refuse all its parts.
    if (!plan || !towerIds.every(id => openTowers(world, plan).includes(id))) return
    const line = lineOfPlan(world, plan)
    // Gives a name such as "line(#3,#4)", built from tower numbers, not ids.
    const name = `${line.name}(${towerIds.map(id => `#${numbered(world, id).towerNo}`).join(',')})`
    // The kind is "periodic" whatever the kind of the plan. changeQuDuanByXl uses this to leave
    // such tasks out when it is asked for a line without a plan.
    return { kind: 'periodic', name, planId, officeId: plan.officeId, lineId: line.id, towerIds }
  })
/** One task of each line: "l1----l2----". Its towers and its name come in lists alike: "t1,t2,----t3,----". */
const fromLines = (params: Record<string, string>, world: World) =>
  entries(params.lineId, '----').map((lineId, at): Made | undefined => {
    // The parameter called name carries the id of the office; the task's own name comes from
    // weekname.
    const { workContent, monitor, manager: managerId, name: officeId } = params
    // Split twice: in "t1,t2,----t3,----" the part at 1 is "t3,", which gives t3. A part that is
    // absent gives an empty list and is refused below.
    const ids = entries(entries(params.towerIds, '----')[at])
    const name = entries(params.weekname, '----')[at]
    if (!lineOf(world, lineId) || !ids.length || !name || !workContent || !officeId) return
    // For type "2" the ids are those of channels. They are kept apart from towerIds, which stays
    // empty, so that no channel id is looked up as a tower.
    const places = params.type === '2' ? { towerIds: [], channelIds: ids } : { towerIds: ids }
    // The kind later decides who may be added to the task: supervisors for "supervision", else the
    // members of its office.
    const kind = workContent === '2' ? 'supervision' : 'special'
    return { kind, name, officeId, lineId, workContent, monitor, managerId, ...places }
  })

export function publishedRow(world: World, task: Task): PublishedTask {
  const line = lineOf(world, task.lineId)!
  // The name member holds the office id, as in the submitted form, while the task's name goes out
  // as weekname. A task without a plan has no mouth or monthId.
  return {
    id: task.id,
    weekname: task.name,
    lineId: line.id,
    lineName: line.name,
    voltageLevel: line.voltageGrade,
    ...workOf(world, task),
    status: task.stopped ? '4' : '1',
    startDate: task.from,
    endDate: task.to,
    remarks: task.remarks,
    mouth: monthPlans(world).find(plan => plan.id === task.planId)?.month,
    monthId: task.planId,
    name: task.officeId,
    monitor: task.monitor,
    manager: task.managerId,
  }
}
/**
 * Takes the last fitting visit in list order within the task's own dates, so a visit before or
 * after them doesn't mark the tower as done.
 */
const visitAt = (world: World, { from, to }: Task, towerId: string) =>
  allVisits(world).findLast(
    visit => visit.towerId === towerId && visit.opstatus === '2' && within(visit.intime, from, to),
  )
function placeOf(world: World, id: string) {
  const { towerName, latitudeBaidu, longitudeBaidu } = world.tower(id)!
  return { towerName, latitudeBaidu, longitudeBaidu, towerLandformStr: '丘陵' }
}
export function detailsOf(world: World, task: Task): TaskDetails {
  const line = lineOf(world, task.lineId)!
  // Stays undefined for a task without channelIds, and that alone makes the result type "1" with
  // towers. An opId is undefined until there is a visit within the task's dates.
  const ofChannels = task.channelIds?.map(id => ({
    id,
    towerName: channels(world).find(channel => channel.id === id)?.name,
    opId: channelVisits(world).findLast(visit => visit.channelId === id && within(visit.intime, task.from, task.to))
      ?.opid,
  }))
  // The chosen people go out with a comma after each id, the form that entries reads when they are
  // sent back.
  return {
    type: ofChannels ? '2' : '1',
    towers:
      ofChannels ?? task.towerIds.map(id => ({ id, ...placeOf(world, id), opId: visitAt(world, task, id)?.opid })),
    ...listed(line),
    taskName: line.name,
    canrurenNames: task.userIds.map(id => world.person(id)?.empName).join('、'),
    selectedCanrurenIds: task.userIds.map(id => `${id},`).join(''),
  }
}

/** Plans are made, dispatched as tasks, followed, changed and ended. */
export const answers: Answers = {
  'GET /sys/checkIsBzz': ({ id }, world) => (world.person(id)?.positionName === '班长' ? 'Y' : 'N'),
  'GET /task/checkIsJianchaRenYuan': ({ id }, world) =>
    supervisors(world).some(supervisor => supervisor.id === id) ? 'Y' : 'N',
  'POST /task/getDataForJianChaIndex': (_params, world) => ({
    dianYaList: world.dictionaries.VOLTAGE_GRADE,
    banzuList: patrolTeams,
  }),
  'POST /xunshi/getQueryData': () => ({ workTypeList: planTypes }),
  'GET /task/changeFuZeRen': ({ id }, world) => ({
    userList: membersOf(world, id).map(named),
    jianduList: supervisors(world),
  }),
  'GET /task/changeXlByDydj': ({ appFlag, voltageLevel, officeId }, world, { user }) => {
    // Without appFlag, or with "alldataquery", lines of all teams are given. Otherwise the office
    // asked for counts, or the user's own if none is named.
    const team = appFlag && officeId !== 'alldataquery' ? (officeId ?? user!.office.id) : undefined
    // A filter that isn't set lets every line through.
    const lines = world.lines.filter(
      line => (!team || line.officeId === team) && (!voltageLevel || line.voltageGrade === voltageLevel),
    )
    return { lineList: lines.map(listed), deptName: Object.values(teams).find(one => one.id === team)?.name }
  },
  'GET /task/changeXlBySheBeiZhuRen': ({ id }, world) =>
    world.lines.filter(line => line.officeId === world.person(id)?.office.id).map(listed),
  'GET /task/getDatas': ({ id, stepType }, world): FormLists => ({
    lineList: world.lines
      .filter(line => entries(id).includes(line.id))
      .map(line => ({
        id: line.id,
        lineName: line.name,
        voltage: line.voltageGrade,
        ...(stepType === '2'
          ? {
              tongdaoList: channels(world)
                .filter(channel => channel.lineId === line.id)
                .map(({ id, startNo, endNo }) => ({ id, startNo, endNo })),
            }
          : { towerList: line.towers.map(tower => numbered(world, tower.id)) }),
      })),
    jianduList: supervisors(world),
    officeList: patrolTeams,
    workContentList: world.dictionaries.work_content.filter(content => content.value !== '2'),
    dianYaList: world.dictionaries.VOLTAGE_GRADE,
    importantGradeList: world.dictionaries.IMPORTANT_GRADE,
    inspectionCycleList: dict('7:每周', '15:每半月', '30:每月'),
  }),

  'POST /task/getTowerForMonthTask': ({ officeId, lineId, manager }, world) => {
    const line = lineOf(world, lineId)
    // Both the line and the manager have to belong to the office, else there are no towers to
    // choose from.
    if (line?.officeId !== officeId || world.person(manager)?.office.id !== officeId) return []
    // The mark goes out as the text "false", not as a boolean.
    return line.towers.map(({ id, towerNo }) => ({ towerId: id, towerNo, checked: 'false' }))
  },
  'GET /task/submitForMonthTask': (params, world) => outcome(makePlans(params, world)),
  'GET /task/changeYueDuJiHua': ({ monthStr, officeId, manager, type, lineId }, world) => ({
    whtaskmonthList: monthPlans(world)
      .filter(plan => plan.kind !== 'supervision' && plan.month === monthStr && plan.officeId === officeId)
      .filter(plan => (!manager || plan.managerId === manager) && (!type || typeOf(plan) === type))
      .filter(plan => !lineId || lineOfPlan(world, plan).id === lineId)
      .map(plan => planRow(world, plan))
      .reverse(),
  }),
  'GET /task/getTowersByYueDujihuaIds': ({ ids }, world) =>
    entries(ids).flatMap(id =>
      monthPlans(world)
        .filter(plan => plan.id === id)
        .map(plan => ({ ...planRow(world, plan), towerlist: openTowers(world, plan).map(id => numbered(world, id)) })),
    ),

  'GET /task/submit': (params, world) => {
    const { startDateStr: from, endDateStr: to, createId: publisherId, remarks } = params
    const userIds = entries(params.selectedCanrurenIds)
    // Work type "4" is dispatched by line, everything else from plans. All tasks are built first,
    // and none is stored yet.
    const made = (params.workType === '4' ? fromLines : fromPlans)(params, world)
    // A single undefined among the new tasks refuses them all, so a submit is never half done.
    if (!from || !to || !publisherId || !userIds.length || !made.length || made.includes(undefined))
      return outcome(false)
    // The day of publishing is kept because getMyPublish selects by it.
    const common = { from, to, publisherId, remarks, published: dayOf() }
    // Each task gets its own copy of the people. changeCanyurenForVisita pushes into that array,
    // and with a shared one a person added to one task would join all tasks of the submit.
    for (const task of made) tasks(world).push({ ...task!, ...common, id: world.newId(), userIds: [...userIds] })
    return outcome(true)
  },
  'GET /task/getMyPublish': ({ createDateString }, world, { user }) => ({
    whTaskVisitaList: tasks(world)
      .filter(task => task.publisherId === user!.id && task.published === createDateString)
      .map(task => publishedRow(world, task))
      .reverse(),
  }),
  'GET /task/getTaskDetails': ({ id }, world) => (taskOf(world, id) ? detailsOf(world, taskOf(world, id)!) : {}),
  'GET /task/getEmpByVisitaId': ({ taskId }, world) => {
    const task = taskOf(world, taskId)
    // For an unknown task selectedUserList is undefined.
    return {
      userList: task?.kind === 'supervision' ? supervisors(world) : membersOf(world, task?.officeId).map(named),
      selectedUserList: task?.userIds.map(objId => ({ objId })),
    }
  },
  'POST /task/changeCanyurenForVisita': ({ id, selectedCanrurenIds }, world) =>
    outcome(taskOf(world, id)?.userIds.push(...entries(selectedCanrurenIds))),
  'GET /task/changeQuDuanByXl': ({ monthId, lineId }, world) => {
    const plan = monthPlans(world).find(one => one.id === monthId)
    // With a plan, its running tasks count. Without one, it is the line's tasks of other kinds
    // that end today or later; the dates are compared as text.
    const under = plan
      ? tasksOfPlan(world, plan.id)
      : tasks(world).filter(task => task.lineId === lineId && task.kind !== 'periodic' && task.to >= dayOf())
    // A tower patrolled under two tasks may appear twice, which does no harm as the list is just
    // searched.
    const done = under.flatMap(task => patrolled(world, task.towerIds, task.from, task.to))
    // The plan's towers come first, then those of the line, and an unknown line gives an empty
    // list.
    const ids = plan?.towerIds ?? lineOf(world, lineId)?.towers.map(tower => tower.id) ?? []
    return { towersList: ids.map(id => ({ ...numbered(world, id), finshFlag: done.includes(id) ? 1 : 0 })) }
  },
  'GET /task/update': (params, world) => {
    const { weekname: name, startDateStr: from, endDateStr: to, remarks } = params
    const [task, towerIds] = [taskOf(world, params.id), entries(params.towerIds)]
    // Checked before anything is touched, so a refused change leaves the task as it was. A stopped
    // task can't be changed.
    if (!task || task.stopped || !name || !from || !to || !towerIds.length) return outcome(false)
    const userIds = entries(params.selectedCanrurenIds)
    // Writes into the stored task itself, so nothing has to be put back. Clearing channelIds
    // matters: detailsOf would otherwise go on showing channels and ignore the new towers. Remarks
    // that are not sent are cleared too.
    Object.assign(task, { name, from, to, remarks, towerIds, userIds, channelIds: undefined })
    return outcome(true)
  },
  'GET /task/zhongzhi': ({ id, status }, world) => {
    const task = taskOf(world, id)
    if (!task || status !== '4') return outcome(false)
    // The task stays in the list and is shown with status "4", but its towers are open again in
    // the plan.
    task.stopped = true
    return outcome(task)
  },
  'POST /task/deleteTask': ({ id }, world) => {
    const at = tasks(world).findIndex(task => task.id === id)
    // Without this check an unknown id would give splice a -1, which removes the last task of the
    // list.
    if (at < 0) return 'N'
    tasks(world).splice(at, 1)
    return 'Y'
  },

  'POST /xunshi/getOlvuJobOpForTdkh': replacing(({ id }, world, _call, replaced) => {
    // Past visits are answered from their stored record; any other id goes on to the handler that
    // this one replaces.
    const past = pastVisits(world).find(visit => visit.opid === id)
    return past ? storedRecord(past) : replaced()
  }),
  'GET /task/getRiGuanKongList': ({ workId }, world) => {
    const task = taskOf(world, workId)
    // One entry for each tower, visited or not; an unknown task gives undefined instead of a list.
    const riGuanKongList = task?.towerIds.map((towerId): DayEntry => {
      const visit = visitAt(world, task, towerId)
      // The entry's id joins task and tower, and deleteTaskForDay splits it again. Without a
      // visit, opid and photo are "0" and optime is midnight at the start of the task's last day.
      return {
        id: `${task.id}:${towerId}`,
        towerId,
        ...placeOf(world, towerId),
        ...workOf(world, task),
        status: visit ? 1 : 0,
        opid: visit?.opid ?? '0',
        photo: visit?.filepath ? `/${visit.filepath}` : '0',
        optime: visit?.intime ?? `${task.to} 00:00:00`,
      }
    })
    return { riGuanKongList }
  },
  'GET /task/deleteTaskForDay': ({ id = '' }, world) => {
    // Turns "task:tower" back into its two ids, so a task id must not contain a colon.
    const [taskId, towerId] = id.split(':')
    const task = taskOf(world, taskId)
    // Taking the tower out of the task also opens it again in the task's plan, as openTowers reads
    // this list.
    if (task) task.towerIds = task.towerIds.filter(id => id !== towerId)
    return outcome(task)
  },
}
