import type { Flow } from '@/domain/danger/dangerRecord'
import { type Danger, dangers, steps } from './dangers'
import { oldDangers } from './openProblems'
import { sendPush } from '../messages/messages'
import { now } from '../patrol/patrol'
import { forget } from '../register/store'
import { dict, extendWorld, part, type Person, type World } from '../world'

// The workflow of reported problems: review by the team leader, repair by the owner, review of the repair, closed.

/** A question of a review, under its heading. */
export const question = (description: string, ...items: string[]) =>
  dict(...items).map(item => ({ ...item, description }))
extendWorld(world => {
  // linemen look after the equipment of their team, and repair what is wrong with it
  for (const person of world.people) {
    if (['xsy', 'jxy'].includes(person.roleEname)) {
      person.roles.push(...['fxcly', 'bbz'].map(enname => ({ enname, dataScope: '8' })))
    }
  }
  Object.assign(world.dictionaries, {
    RECORD_TYPE_SH: question('审核结果', '1:通过', '2:不通过', '3:现场处理'),
    RECORD_TYPE_XQ: question('消缺结果', '1:通过', '2:不通过'),
    DANGER_AGREED_DISAGREED: question('审核意见', '1:同意', '2:不同意'),
    DANGER_RECORD_TYPE: question('问题类型', '0:风险', '1:隐患', '2:缺陷'),
    DANGER_DEAL_TYPE: question('处理方式', '1:班组处理', '2:停电处理', '3:带电作业'),
    DANGER_CHECK_CYCLE: question('巡视周期', '1:每日', '2:每周', '3:每月'),
    DANGER_CHECK_TYPE: question('检修类型', '1:日常维护', '2:计划检修'),
    all_rectify: question('是否全部整改', '1:是', '0:否'),
    leader_message: question('通知领导', '1:是', '0:否'),
    ON_REPORT: question('是否上报', '1:是', '0:否'),
    danger_fence: dict('1:警示牌', '2:限高架', '3:防撞墩', '4:隔离围栏'),
  })
  const grades = world.dictionaries.DANGER_TYPE_DESCRIBE_GRADE
  for (const item of [...grades, ...world.dictionaries.danger_Range_Level]) Object.assign(item, { description: '等级' })
})

/** What has happened to each record, oldest first. */
const flows = part(() => new Map<string, Flow[]>())
export function flowsOf(
  world: World,
  { id, recordUserId, recordStartTimeStr, recordRemarks, taskDefinitionKey }: Danger,
) {
  const known = flows(world).get(id)
  if (known) return known
  const reported = {
    current: world.person(recordUserId)?.empName ?? '',
    currentNode: '上报',
    nextNode: steps.fxsh_simple[0],
    remark: recordRemarks,
    endTime: recordStartTimeStr,
  }
  const reviewed = {
    current: '王芳',
    currentNode: steps.fxsh_simple[0],
    nextNode: steps.sbzrcl_simple[0],
    remark: '请尽快处理',
    endTime: `${recordStartTimeStr.slice(0, 10)} 16:40:00`,
  }
  return taskDefinitionKey === 'sbzrcl_simple' ? [reported, reviewed] : [reported]
}

export const lineOf = (world: World, danger: Danger) => world.lineOf(danger.recordTower)
/** Leaders review what is reported on their team's lines, the team's linemen repair it. */
export function waitsFor(world: World, danger: Danger, me?: Person) {
  const [, role] = steps[danger.taskDefinitionKey]
  return me?.roles.some(({ enname }) => enname === role) && lineOf(world, danger)?.officeId === me.office.id
}

/** Where a decision leads from each step, by its flag; a repair names none. */
const branches: Record<string, Record<string, string>> = {
  fxsh_simple: { 1: 'sbzrcl_simple', 2: 'ybh', 3: 'fxbhsh_simple' },
  sbzrcl_simple: { '': 'fxbhsh_simple' },
  fxbhsh_simple: { '': 'ybh', 1: 'ybh', 2: 'sbzrcl_simple' },
}
const decided = ['dangerRecordType', 'dangerRange', 'sdss', 'sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx']

export function advance(world: World, danger: Danger, me: Person, params: Record<string, string>) {
  const next = branches[danger.taskDefinitionKey]?.[params.flag ?? '']
  if (!next || !waitsFor(world, danger, me)) return false
  const taken = {
    current: me.empName,
    currentNode: steps[danger.taskDefinitionKey][0],
    nextNode: steps[next][0],
    remark: params.opinion ?? params.riskOpinion ?? '',
    endTime: now(),
  }
  flows(world).set(danger.id, [...flowsOf(world, danger), taken])
  for (const member of decided) if (params[member]) Object.assign(danger, { [member]: params[member] })
  for (const [member, text] of Object.entries(params)) {
    if (/^(sd|sb|fx)\w\w[sS]tr$/.test(member) && text) Object.assign(danger, { [member]: decodeURIComponent(text) })
  }
  if (next === 'ybh') close(world, danger)
  danger.taskDefinitionKey = next
  return true
}
/** What is closed is not shown near the tower any more, and waits for no review in the register; of a repair the reporter hears. */
export function close(world: World, { id, recordUserId, recordRemarks, taskDefinitionKey }: Danger) {
  for (const what of ['defect', 'hazard'] as const) forget(world, what, id)
  const reporter = world.person(recordUserId)
  if (!reporter || taskDefinitionKey !== 'fxbhsh_simple') return
  const content = `您上报的“${recordRemarks}”已闭环`
  sendPush(world, reporter, {
    modulesId: 'm-danger',
    title: '风险闭环',
    content,
    objectId: id,
    urlApp: 'defectsDetail',
  })
}

/** Whoever opens a problem that only the register has finds its record too. */
export function find(world: World, id: string) {
  const known = dangers(world).find(one => one.id === id)
  if (known) return known
  const danger = oldDangers(world).find(one => one.id === id)
  if (danger) dangers(world).push(danger)
  return danger
}
