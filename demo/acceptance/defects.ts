/*
 * Runs acceptance defects from report through review to re-check. The world holds one array of
 * defects, newest first; a defect's stage decides which step it waits for, who may take that step
 * and which lists show it, while its flows record the steps already taken. Lists and counts share
 * the same row selectors, so their numbers agree. Files are kept apart from the defects and joined
 * by id when a detail is asked for, since they may arrive before the defect does.
 */
import type { YsDefect, YsFlow } from '@/domain/acceptance/defect'
import { type Answers, type Handler, no, page, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { filesOf, recordFiles } from '../risk/dangers'
import { keepUpload } from '../session/uploads'
import { labelOf, part, type World } from '../world'
import { acceptanceGroup, newLines, newTower, newTowers } from './newLine'

addMenus(
  '线路验收',
  1060,
  ['验收缺陷上报', 'lineYsDangerRe'],
  ['验收缺陷复检', 'lineYsDangerFJList'],
  ['验收缺陷记录', 'lineYsDangerRecord'],
)
addMenus('验收管理', 1060, ['验收缺陷审核', 'lineYsDangerShList'], ['验收缺陷记录', 'lineYsDangerRecord'])

/** As the records' tabs count: "1" to review, "2" to re-check, "3" not eliminated, "4" eliminated, "5" struck off. */
type Stage = 'saved' | '1' | '2' | '3' | '4' | '5'
interface StoredDefect extends YsDefect {
  recordUserId: string
  stage: Stage
  /**
   * The members by and tableid are for the server's use: they find a user's reviews and a step's
   * files, and detail takes them out of its answer.
   */
  flows: (YsFlow & { by: string; tableid?: string })[]
}
/** What else a defect brings: the lists of the measurements behind it. */
export const defectExtras: ((world: World, defect: StoredDefect) => object)[] = []

const reviewer = 'u-sunhao'
/** The step that a defect waits for, by its stage: "1" review, "2" re-check, also where it was not eliminated. */
const steps: Partial<Record<Stage, '1' | '2'>> = { 1: '1', 2: '2', 3: '2' }
/**
 * Undefined for "saved", "4" and "5", which wait for nobody.
 */
const waitsFor = ({ stage }: StoredDefect) => steps[stage]
/**
 * A review waits for the one reviewer, a re-check for any member of the acceptance group.
 */
const waitsOn = (defect: StoredDefect, step: string, user: string) =>
  waitsFor(defect) === step && (step === '1' ? user === reviewer : acceptanceGroup.members.includes(user))
const taskOf = (defect: StoredDefect) => {
  const step = waitsFor(defect)
  // The count of flows is part of the task id, so each noted step makes a new task. The seeded
  // ys-2 has one flow and the task ys-2-task1; after its review the id would end in task2, and a
  // request with the old one is refused.
  const task = { id: `${defect.id}-task${defect.flows.length}`, procInstId: `${defect.id}-run` }
  if (step === '1') return { task: { ...task, name: '缺陷审核' }, taskDefinitionKey: 'danger_ys_shenhe' }
  // Without a step this is undefined, which adds nothing when ysRow spreads it.
  return step && { task: { ...task, name: '缺陷复检' }, taskDefinitionKey: 'danger_ys_fuhe' }
}
function note(
  world: World,
  defect: StoredDefect,
  by: string,
  currentNode: string,
  more: Partial<StoredDefect['flows'][0]> = {},
) {
  defect.flows.push({ by, current: world.person(by)?.empName, currentNode, endTime: now(), ...more })
}

/** Files a defect at a tower of the new line; a failed measurement raises one too. */
export function addYsDefect(world: World, given: Omit<StoredDefect, 'flows'>, all = ysDefects(world)) {
  // An unknown tower gives no line or number here; save checks the tower before it calls.
  const { lineId: recordLine, lineName, towerNo } = newTower(world, given.recordTower) ?? {}
  const group = { majorType: acceptanceGroup.panelType, graveRemarks: acceptanceGroup.lName }
  // The order of the spreads sets who wins: given may replace the group and the start time, but
  // the line and tower number come from the tower, and the flows start empty.
  const defect: StoredDefect = { ...group, startTimeStr: now(), ...given, recordLine, lineName, towerNo, flows: [] }
  // A defect that is only saved has no report step yet; updateDangerous notes it when the defect
  // is handed in.
  if (defect.stage !== 'saved') note(world, defect, defect.recordUserId, '缺陷上报')
  all.unshift(defect)
  return defect
}
/**
 * Hands its own unfinished array to addYsDefect, whose default would call ysDefects from inside
 * its own making.
 */
export const ysDefects = part((world): StoredDefect[] => {
  const all: StoredDefect[] = []
  const body = { sbbj: 'pt1', sbbjstr: '杆塔', sdsb: 'pt1k1', sdsbstr: '塔身', fxbx: 'pt1k1l2', fxbxstr: '螺栓' }
  // The index sets how far a sample has come: ys-1 is only saved, ys-2 is reported, ys-3 is also
  // reviewed, and ys-4 is re-checked as well and so has three flows.
  for (const [at, stage] of (['saved', '1', '2', '4'] as const).entries()) {
    const [id, tower, leg] = [`ys-${at + 1}`, newTowers(world)[at], `${'ABCD'[at]}腿`]
    // The codes are ids that library.ts builds from positions in its tree: pt1k1p1 is the first
    // defect part of the first kind of the first type. Moving entries there changes what these
    // samples point to.
    const what = { ...body, fxlx: `pt1k1p${at + 1}`, fxlxstr: leg, qxlb: 'pt1k1c3', qxlbstr: '松动', defectType: '1' }
    const recordFinishRemarks = `${tower.lineName}${tower.towerNo}${leg}塔身螺栓松动`
    const defect = addYsDefect(
      world,
      { id, recordUserId: 'u-yangfan', recordTower: tower.id, stage, recordFinishRemarks, ...what },
      all,
    )
    // The defect's id as opid and this kind are what detail looks for to fill fxsbList.
    recordFiles(world).push({ id: `${id}-photo`, opid: id, kind: 'xlys_fxsb', filepath: 'img/photo.jpg' })
    if (at > 1) note(world, defect, reviewer, '缺陷审核', { remark: '送电前处理' })
    if (at > 2) note(world, defect, 'u-wangfang', '缺陷复检', { typeName: 'danger_ys_fuhe', remark: '已紧固' })
  }
  return all
})
const find = (world: World, id: string) => ysDefects(world).find(defect => defect.id === id)

/** A defect as a list has it. */
export function ysRow(world: World, defect: StoredDefect): YsDefect {
  const { stage, flows: _, ...stored } = defect
  return {
    ...stored,
    ...taskOf(defect),
    onFinish: stage === 'saved' ? '0' : '1',
    recordUserName: world.person(defect.recordUserId)?.empName,
    defectTypeStr: labelOf(world, 'ysxl_defect_type', defect.defectType),
  }
}
const detail: Handler = ({ id }, world) => {
  const defect = find(world, id)
  // Looked up before the defect is checked, because an unknown id is answered with its files too.
  const files = { fxsbList: filesOf(world, id, 'xlys_fxsb'), whAudioRecorderList: filesOf(world, id, 'voice1') }
  // files reach the server before their defect
  if (!defect) return yes(files, '1')
  const ysFlowList = defect.flows.map(({ by: _, tableid = '', ...flow }) => ({
    ...flow,
    gzpzList: filesOf(world, tableid, 'xlys_gzpz'),
    audiogzList: filesOf(world, tableid, 'voice2'),
  }))
  // The extras are merged last, so a list from them replaces a member of the same name.
  return yes(
    Object.assign({ ...ysRow(world, defect), ...files, ysFlowList }, ...defectExtras.map(more => more(world, defect))),
    '1',
  )
}

/**
 * Only these members are taken from a request. The id, the stage and the reporter are not among
 * them, so a change cannot overwrite them.
 */
const sentMembers =
  /^(sbbj|sdsb|fxlx|fxbx|sdss|qxlb)(str)?$|^(recordTower|recordFinishRemarks|dangerArea|defectType|majorType|graveRemarks|dateSilp|isSending|isPotential|acceptFlag|guage|startTimeStr)$/
/** What a request says of a defect; `encoded` are the texts that it has encoded once more. */
const defectIn = (params: Record<string, string>, encoded = /^(\w{4}str|recordFinishRemarks)$/) =>
  Object.fromEntries(
    Object.entries(params)
      .filter(([name]) => sentMembers.test(name))
      .map(([name, value]) => [name, encoded.test(name) ? decodeURI(value) : value]),
  )
function save(params: Record<string, string>, world: World, stage: Stage, encoded?: RegExp) {
  const { id, recordUserId, recordTower } = params
  // The client chooses the id, which lets files be uploaded under it beforehand; an id already in
  // use is refused, not updated.
  if (!id || find(world, id) || !newTower(world, recordTower) || !world.person(recordUserId))
    return no('缺陷保存失败', '1')
  // The checked id and reporter and the handler's own stage stand after the sent members.
  addYsDefect(world, { ...defectIn(params, encoded), id, recordUserId, stage })
  return yes()
}
/**
 * Looks for the tower before it writes, so false means that the defect is untouched. Members
 * missing from the request keep their values.
 */
function change(world: World, defect: StoredDefect, params: Record<string, string>) {
  const tower = newTower(world, params.recordTower)
  if (!tower) return false
  Object.assign(defect, defectIn(params), { lineName: tower.lineName, towerNo: tower.towerNo })
  return true
}

const ofGroup = (world: World, majorType?: string) =>
  ysDefects(world).filter(defect => !majorType || defect.majorType === majorType)
type Rows = (params: Record<string, string>, world: World) => StoredDefect[]
const reported: Rows = ({ recordUserId }, world) =>
  ysDefects(world).filter(defect => defect.recordUserId === recordUserId)
const pending: Rows = ({ ysSheheType, current, majorType }, world) =>
  ofGroup(world, majorType).filter(one => waitsOn(one, ysSheheType, current))
/**
 * Goes by the flows and not by the stage, so a defect stays in its reviewer's list after it has
 * moved on.
 */
const reviewed: Rows = ({ current }, world) =>
  ysDefects(world).filter(defect => defect.flows.some(flow => flow.by === current && flow.currentNode === '缺陷审核'))
/**
 * Stage "3" still waits for a re-check, so such a defect is found here and among the pending ones.
 */
const rechecked: Rows = ({ finshType, majorType }, world) =>
  ofGroup(world, majorType).filter(one => one.stage === (finshType === '1' ? '4' : '3'))
/**
 * The requests name their page member differently, hence pageName. Rows are cut to the page first
 * and only then given their names and tasks.
 */
const list =
  (rows: Rows, pageName: string): Handler =>
  (params, world) =>
    yes(
      page(rows(params, world), params[pageName], params.pageSize).t.list.map(one => ysRow(world, one)),
      '1',
    )
const count =
  (rows: Rows): Handler =>
  (params, world) => ({ t: rows(params, world).length })

export const answers: Answers = {
  'POST /acceptancePlan/getTeamTypeByUser'({ userId, lineId }, world) {
    const { members, ...group } = acceptanceGroup
    return newLines(world).some(line => line.id === lineId) && members.includes(userId)
      ? yes(group, '1')
      : { status: '0' }
  },
  'POST /lineReYs/getTowerList': ({ towerNo = '', pageNo, pageSize }, world) =>
    page(
      newTowers(world).filter(tower => tower.towerNo.includes(decodeURI(towerNo))),
      pageNo,
      pageSize,
      '1',
    ),

  'POST /photoUpload/upload'({ type: kind, opid, tableid }, world, call) {
    const id = world.newId()
    // A file sent with a tableid belongs to a step of the handling, and detail finds it through
    // that flow; otherwise it belongs to the defect itself.
    recordFiles(world).push({ id, opid: tableid || opid, kind, filepath: keepUpload(world, call, kind).slice(1) })
    return id
  },
  'POST /user/audioRecorderUpload': replacing(({ trackingId }, world, _call, replaced) => {
    // The replaced handler has to run first, because the last file record is then taken as the one
    // of this upload and given the trackingId.
    const answer = replaced()
    if (trackingId) recordFiles(world).at(-1)!.opid = trackingId
    return answer
  }),
  'POST /lineReYs/saveOfflineDanger': (params, world) => save(params, world, '1', /^recordFinishRemarks$/),
  'POST /lineReYs/saveDangerous': (params, world) => save(params, world, 'saved'),
  'POST /lineReYs/updateDangerous'(params, world) {
    const defect = find(world, params.id)
    // Once reviewed, a defect can no longer be edited; deletion below keeps to the same two
    // stages.
    if (!defect || !['saved', '1'].includes(defect.stage)) return no('该缺陷已审核，不能修改', '1')
    // The call of change stands last because it writes: a stale task id is refused before anything
    // is altered.
    if ((taskOf(defect)?.task.id ?? '') !== params['task.id'] || !change(world, defect, params))
      return no('修改失败', '1')
    // Editing a saved defect also hands it in for review; one already waiting for review keeps its
    // stage and gets no new flow.
    if (defect.stage === 'saved') {
      defect.stage = '1'
      note(world, defect, params.current, '缺陷上报')
    }
    return yes()
  },
  'POST /lineReYs/delLineReYs'({ id }, world) {
    const defect = find(world, id)
    if (!defect || !['saved', '1'].includes(defect.stage)) return no('该缺陷已审核，不能删除', '0')
    // Removes the defect from the world's own array; a filtered copy would leave the stored one as
    // it was.
    ysDefects(world).splice(ysDefects(world).indexOf(defect), 1)
    return { status: '1', flag: '删除成功' }
  },
  'POST /lineReYs/shenheYsDanger'(params, world) {
    const { id, current, tableid, 'act.flag': flag, 'act.comment': remark } = params
    const defect = find(world, id)
    const step = defect && waitsFor(defect)
    // Refuses a step that is not due, a user who may not take it, and a task id that an earlier
    // answer has made stale, as when a form is sent twice.
    if (!step || !waitsOn(defect, step, current) || taskOf(defect)?.task.id !== params['task.id'] || !flag)
      return no('该任务已被处理，提交失败')
    // The reviewer may correct the defect along with the verdict; a re-check leaves its
    // description alone.
    if (step === '1' && !change(world, defect, params)) return no('提交失败')
    note(world, defect, current, step === '1' ? '缺陷审核' : '缺陷复检', {
      remark,
      tableid,
      typeName: params.taskDefinitionKey,
    })
    // A review leads to "2" or "5", a re-check to "4" or "3". Any flag but "yes" counts as failed,
    // and after "3" the defect can be re-checked again.
    const [passed, failed]: Stage[] = step === '1' ? ['2', '5'] : ['4', '3']
    defect.stage = flag === 'yes' ? passed : failed
    return yes(undefined, '1')
  },
  'POST /lineReYs/dangerTopRecord': ({ relationId }, world) => (find(world, relationId) ? yes() : no('标记失败')),

  'GET /lineReYs/dangerYsRecordDetail': detail,
  'GET /lineReYs/getYsDanger': detail,
  'GET /lineReYs/myDangerYsList': list(reported, 'pageNo'),
  'GET /lineReYs/getMyDangerCount': count(reported),
  'GET /lineReYs/dangerYsList': list(pending, 'pageNo'),
  'GET /lineReYs/getshCount': count(pending),
  'GET /lineReYs/dangerYsYshList': list(reviewed, 'currentPage'),
  'GET /lineReYs/getyshCount': count(reviewed),
  'GET /lineReYs/dangerXiaoqueList': list(rechecked, 'currentPage'),
  'GET /lineReYs/getwyCount'(params, world) {
    // Asks the list's selector twice: "1" counts the eliminated defects, "2" those not eliminated.
    const [ycount, wcount] = ['1', '2'].map(finshType => rechecked({ ...params, finshType }, world).length)
    return { t: { ycount, wcount } }
  },
  'GET /lineReYs/getDangerLines': (_, world) =>
    yes(
      newLines(world).map(({ id, name }) => ({ id, lineName: name })),
      '1',
    ),
  'GET /lineReYs/getTowerByLine': ({ recordLine }, world) => {
    const towers = newTowers(world).filter(tower => tower.lineId === recordLine)
    return towers.length ? yes(towers, '1') : { status: '0' }
  },
  'GET /lineReYs/findYsDangerForDay'({ recordType, recordTower, firstDateStr, endDateStr, majorType }, world) {
    const days = new Map<string, YsDefect[]>()
    for (const defect of ofGroup(world, majorType)) {
      const day = defect.startTimeStr!.slice(0, 10)
      // A recordType of "0" takes every stage but "saved", which stays out whatever is asked; any
      // other value must equal the stage.
      const wanted = defect.stage !== 'saved' && ['0', defect.stage].includes(recordType)
      // Days are compared as text, with the first and the last one included.
      if (wanted && (!recordTower || defect.recordTower === recordTower) && day >= firstDateStr && day <= endDateStr)
        days.set(day, [...(days.get(day) ?? []), ysRow(world, defect)])
    }
    return yes(
      [...days].map(([recordTimeId, list]) => ({ recordTimeId, list })),
      '1',
    )
  },
}
