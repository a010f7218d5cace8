import type { Flow } from '@/domain/danger/dangerRecord'
import { now } from '../patrol/patrol'
import type { Danger } from '../risk/dangers'
import { entries } from '../risk/riskLibrary'
import { detail } from '../risk/riskReview'
import { close, lineOf, question } from '../risk/riskWorkflow'
import { extendWorld, part, type Person, type World } from '../world'

// The O&M edition takes the reported records through workflows of its own: defects by the technician and the section,
// hazards, in its older one, by the safety officer and the director.

extendWorld(world => {
  Object.assign(world.dictionaries, {
    RECORD_TYPE_SH_NEW: question('审核结果', '1:通过', '2:不通过', '3:暂不处理'),
    danger_type_levle: question('隐患等级', '1:一般', '2:严重', '3:危急'),
    report_record: question('处理方式', '1:班组处理', '2:上报处理'),
  })
})

/** Each step: its name, the role that takes it, and where each branch leads; a step without a decision names none. */
export const omSteps: Record<string, [name: string, role: string, branches: Record<string, string>]> = {
  jsysh: ['技术员审核', 'yjzjsy', { 1: 'sbzrcl', 2: 'sjksh', 3: 'qxqr', 4: 'sjksh_zbcl' }],
  sjksh: ['生技科审核', 'yjzmanager', { 1: 'sbzrcl', 2: 'jsysh' }],
  sjksh_zbcl: ['暂不处理审核', 'yjzmanager', { 1: 'ybh', 2: 'jsysh' }],
  qxqr: ['缺陷修改', 'fxcly', { '': 'jsysh' }],
  sbzrcl: ['设备主人处理', 'fxcly', { '': 'jsyxq' }],
  jsyxq: ['技术员验收', 'yjzjsy', { 1: 'ybh', 2: 'sjkxq', 3: 'sbzrcl' }],
  sjkxq: ['生技科验收', 'yjzmanager', { 1: 'ybh', 2: 'sbzrcl' }],
  aqysh: ['安全员审核', 'yjzzr', { 1: 'zrsh', 2: 'ybh' }],
  zrsh: ['主任审核', 'yjzjsy', { 1: 'jsycl', 2: 'aqysh' }],
  jsycl: ['技术员处理', 'yjzjsy', { '': 'aqyxqsh' }],
  aqyxqsh: ['安全员验收', 'yjzzr', { 1: 'ybh', 2: 'jsycl' }],
  ybh: ['已闭环', 'ybh', {}],
}
export const hazardSteps = ['aqysh', 'zrsh', 'jsycl', 'aqyxqsh', 'ybh']

/** The defects of the first day have come this far. */
const firstDay: Record<string, string> = {
  'danger-l-qd-050': 'sjksh',
  'danger-l-qd-074': 'sbzrcl',
  'danger-l-qd-098': 'jsyxq',
}
const runs = part(() => new Map<string, { step: string; flows: Flow[] }>())
/** Where a record stands, and what has happened to it, oldest first. */
export function runOf(world: World, danger: Danger) {
  const run = runs(world).get(danger.id) ?? begun(world, danger)
  // it may have been closed on the screens of another edition
  if (danger.taskDefinitionKey === 'ybh') run.step = 'ybh'
  return run
}
function begun(world: World, danger: Danger) {
  const [review, repair] = danger.dangerRecordType === '2' ? ['jsysh', 'sbzrcl'] : ['aqysh', 'jsycl']
  const step = firstDay[danger.id] ?? (danger.taskDefinitionKey === 'sbzrcl_simple' ? repair : review)
  const reported: Flow = {
    current: world.person(danger.recordUserId)?.empName,
    currentNode: '上报',
    nextNode: omSteps[step][0],
    remark: danger.recordRemarks,
    endTime: danger.recordStartTimeStr,
  }
  return { step, flows: [reported] }
}

/** The repair is for the line's own team, the correction for the reporter. */
export function omWaitsFor(world: World, danger: Danger, me: Person) {
  const { step } = runOf(world, danger)
  if (step === 'qxqr' && danger.recordUserId !== me.id) return false
  if (step === 'sbzrcl' && lineOf(world, danger)?.officeId !== me.office.id) return false
  return me.roles.some(({ enname }) => enname === omSteps[step][1])
}

/** The defects of the first day are classified by their words. */
function classified({ dangerRecordType, recordRemarks }: Danger) {
  const entry = dangerRecordType === '2' && entries.find(one => recordRemarks.includes(one.dangerName))
  if (!entry) return
  const ids = {
    sblx: entry.deviceTypeId,
    sdsb: entry.deviceId,
    sbbj: entry.partId,
    fxlx: entry.dangerId,
    fxbx: entry.id,
  }
  const names = { sblxstr: entry.deviceTypeName, sdsbstr: entry.deviceName, sbbjstr: entry.partName }
  return { ...ids, ...names, fxlxstr: entry.dangerName, fxbxstr: entry.describe }
}
export function omShown(world: World, danger: Danger) {
  const { step: taskDefinitionKey } = runOf(world, danger)
  const [name, description] = omSteps[taskDefinitionKey]
  const task = { name, description, taskDefinitionKey }
  return { ...classified(danger), ...detail(world, danger), taskDefinitionKey, task }
}

const stored =
  /^(dangerRange|dangerCheck\w+|report|mater\w+|isSoonDeal|phase|sizeType|lineDistinction|(sd|sb|fx)\w\w(str)?)$/
/** Takes the record one step on; false when that is not for this person, or the branch is none of the step's. */
export function omAdvance(world: World, danger: Danger, me: Person, { flag = '', ...params }: Record<string, string>) {
  const run = runOf(world, danger)
  const [currentNode, , branches] = omSteps[run.step]
  const next = branches[flag]
  if (!next || !omWaitsFor(world, danger, me)) return false
  const remark = decodeURIComponent(params.opinion ?? '')
  run.flows.push({ current: me.empName, currentNode, nextNode: omSteps[next][0], remark, endTime: now() })
  for (const [member, value] of Object.entries(params)) {
    // of the classification an empty level counts too
    if (stored.test(member) && (value || /^(sd|sb|fx)/.test(member)))
      Object.assign(danger, { [member]: member.endsWith('str') ? decodeURIComponent(value) : value })
  }
  run.step = next
  runs(world).set(danger.id, run)
  if (next === 'ybh') omClose(world, danger)
  return true
}
export function omClose(world: World, danger: Danger) {
  danger.taskDefinitionKey = 'ybh'
  close(world, danger)
}
