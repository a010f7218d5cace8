/*
 * Answers the requests of the screens that list, show and review reported problems, and adds their
 * menus and to-do counts on import. A list request runs the records through matches and a rule on
 * their step, then through rows. A review goes through find and advance, which moves the record to
 * its next step, and the answer shows the record as changed. The handlers share the records that
 * dangers(world) holds, so a review shows in the next list or count.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { type Danger, dangers, filesOf, recordFiles, shown, steps } from './dangers'
import { toDoCounts } from '../home/home'
import { addMenus } from '../menus'
import { tracking } from './risk'
import { advance, find, flowsOf, lineOf, waitsFor } from './riskWorkflow'
import { labelOf, type Person, teams, type World } from '../world'

addMenus(
  '隐患缺陷',
  510,
  ['我的待办', 'daiBanForDangerUpgrades2'],
  ['缺陷任务', 'recordTask'],
  ['我的隐患点', 'myDefectsList'],
)
addMenus(
  '隐患缺陷审核',
  510,
  ['隐患审核', 'defectsUpgradesShenHe'],
  ['缺陷审核', 'recordUpgradesShenHe'],
  ['风险审核', 'defectsUpgradesReportList'],
)
// the older screens are still granted beside the upgraded ones
addMenus(
  '旧版审核',
  600,
  ['旧版隐患审核', 'defectsShenHe'],
  ['旧版缺陷审核', 'recordShenHe'],
  ['旧版风险审核', 'defectsReportList'],
  ['旧版待办', 'daiBanForDanger2'],
)

/** The older screens know the same steps by other names, and find them in an address. */
const firstSteps: Record<string, string> = {
  fxsh_simple: 'yjsh',
  sbzrcl_simple: 'fxcl',
  fxbhsh_simple: 'xqes',
  ybh: 'ybh',
}
/**
 * The spread stands first, so the members worked out here win over those of shown. The two
 * coordinates fall back to those of the tower only when the record has null or nothing there; an
 * empty string would stay.
 */
export function detail(world: World, danger: Danger) {
  const record = shown(world, danger)
  const line = lineOf(world, danger)
  return {
    ...record,
    ownerNames: ownersOf(world, danger),
    officeName: Object.values(teams).find(team => team.id === line?.officeId)?.name,
    dangerScaleStr: labelOf(world, 'DANGER_TYPE_DESCRIBE_GRADE', danger.dangerScale),
    dangerRangeStr: labelOf(world, 'DANGER_TYPE_DESCRIBE_GRADE', danger.dangerRange),
    recordWdBaidu: danger.recordWdBaidu ?? world.tower(danger.recordTower)?.latitudeBaidu,
    recordJdBaidu: danger.recordJdBaidu ?? world.tower(danger.recordTower)?.longitudeBaidu,
  }
}
/**
 * The owners are the people in the team of the record's line who hold the role fxcly, which
 * riskWorkflow gives to the linemen. If nobody fits, the result is an empty string.
 */
const ownersOf = (world: World, danger: Danger) => {
  const team = lineOf(world, danger)?.officeId
  return world.people
    .filter(person => person.office.id === team && person.roles.some(({ enname }) => enname === 'fxcly'))
    .map(person => person.empName)
    .join('、')
}
/**
 * The older screens read the step out of the address in formKey: at sbzrcl_simple it ends in
 * roleType=fxcl. A step without an entry in firstSteps would put the word undefined there, so a
 * new step needs one. The flow goes out oldest first here, while findFlowList turns it round.
 */
function detailForFirst(world: World, danger: Danger) {
  const record = detail(world, danger)
  const { taskDefinitionKey: step } = danger
  const formKey = `danger,/danger/review?roleType=${firstSteps[step]}`
  // Elsewhere the candidate is the role that waitsFor asks for at this step. The repair names bbz
  // instead, which linemen are given together with fxcly.
  const candidate = step === 'sbzrcl_simple' ? 'bbz' : steps[step][1]
  return { ...record, task: { ...record.task, candidate, formKey }, flowList: flowsOf(world, danger) }
}

/** The rows of a list; each has the id of the next, to which the review goes on. */
const rows = (world: World, found: Danger[]) =>
  yes(
    found.map((danger, at) => ({
      ...shown(world, danger),
      ownerNames: ownersOf(world, danger),
      nextId: found[at + 1]?.id ?? 0,
    })),
    '1',
  )
/** The conditions that the filters of the lists send. */
export function matches(world: World, danger: Danger, asked: Record<string, string | undefined>) {
  const line = lineOf(world, danger)
  // An absent or empty condition accepts every record. Otherwise the comparison is strict, so a
  // number in the record would not equal the same digits in a request.
  const is = (wanted: string | undefined, value: unknown) => !wanted || wanted === value
  return (
    is(asked.dangerRecordType, danger.dangerRecordType) &&
    is(asked.taskDefinitionKey ?? asked.reportStatue, danger.taskDefinitionKey) &&
    is(asked.dangerRange, danger.dangerRange) &&
    is(asked.recordTower, danger.recordTower) &&
    is(asked.recordLine, line?.id) &&
    is(asked.officeId, line?.officeId) &&
    is(asked.deptId, world.person(danger.recordUserId)?.office.id) &&
    danger.recordStartTimeStr.slice(0, 10) >= (asked.firstDateStr ?? '') &&
    danger.recordStartTimeStr.slice(0, 10) <= (asked.endDateStr || '9')
  )
}
/**
 * Makes the handler of one list; kind reads from each request whose records are meant, since the
 * addresses encode that choice differently.
 */
const list =
  (kind: (asked: Record<string, string>) => 'own' | 'all' | 'open'): Handler =>
  (asked, world, { user }) => {
    const which = kind(asked)
    // Own asks for the user's role and team at the present step. A choice that is neither all nor
    // own counts as open, also the undefined that a type outside 0 to 2 gives.
    function wanted(danger: Danger) {
      if (which === 'all') return true
      return which === 'own' ? waitsFor(world, danger, user) : danger.taskDefinitionKey !== 'ybh'
    }
    // Gives the value that onFinish is compared with: 2 for a closed record, 1 for any other.
    const closed = (danger: Danger) => (danger.taskDefinitionKey === 'ybh' ? '2' : '1')
    // the first review decides whether a reported risk is a hazard or a defect: until then it is neither
    const dangerRecordType = asked.dangerRecordType ?? (asked.yjshType === '1' ? '0' : undefined)
    // The worked out dangerRecordType comes after the spread so that it replaces the one in the
    // request. With yjshType 1 and no type of its own, a request thus finds only records of type
    // 0.
    const found = dangers(world).filter(
      danger => matches(world, danger, { ...asked, dangerRecordType }) && wanted(danger),
    )
    // `onFinish` counts in the newer lists only: the older ones always send the same value
    return rows(world, asked.type ? found.filter(one => !asked.onFinish || asked.onFinish === closed(one)) : found)
  }
/**
 * Takes the type first and the person later, so that the same count serves the home screen and
 * getListCount.
 */
const waiting = (type: string) => (world: World, me: Person) =>
  dangers(world).filter(danger => danger.dangerRecordType === type && waitsFor(world, danger, me)).length
// Fills the table of the home module in place, which happens as soon as this module is imported.
// The names do not follow the types: defectsNum counts type 0, the risks, and recordNum counts
// type 2, the defects.
Object.assign(toDoCounts, { defectsNum: waiting('0'), dangerNum: waiting('1'), recordNum: waiting('2') })

const update =
  (show: typeof detail): Handler =>
  (params, world, { user }) => {
    const danger = find(world, params.id)
    // The order matters: advance checks and changes in one go, so it may run only for a record
    // that was found, and show must come after it. Flag 1 at fxsh_simple leads to sbzrcl_simple;
    // sent a second time, it finds no branch there and gets this refusal.
    if (!danger || !advance(world, danger, user!, params)) return no('该记录已被处理，请刷新列表')
    return yes(show(world, danger))
  }
const states: Handler = () =>
  yes(
    Object.entries(steps).map(([value, [label]]) => ({ value, label })),
    '1',
  )
/**
 * With a tower the answer holds its problems of every type and step, closed ones too. Without one
 * it holds the hazards, type 1, on the lines of the given person's team.
 */
const myHazards: Handler = ({ equipmentUser, recordTower }, world) => {
  if (recordTower)
    return rows(
      world,
      dangers(world).filter(danger => danger.recordTower === recordTower),
    )
  const me = world.person(equipmentUser)
  const mine = (danger: Danger) => danger.dangerRecordType === '1' && lineOf(world, danger)?.officeId === me?.office.id
  return rows(world, dangers(world).filter(mine))
}
/**
 * The kind gzpz occurs twice under different owners: gzPicList collects it from the tracking
 * entries of the record, clPicList from the record itself.
 */
const pictures = (world: World, id: string) => ({
  sbPicList: filesOf(world, id, 'fxsb'),
  gzPicList: tracking(world)
    .filter(one => one.recordId === id)
    .flatMap(one => filesOf(world, one.id, 'gzpz')),
  clPicList: filesOf(world, id, 'gzpz'),
})

/** The lists and reviews of risks, hazards and defects. */
export const answers: Answers = {
  'GET /dangerUpgrades/defectsTodoList': list(({ type }) => (['own', 'all', 'open'] as const)[Number(type)]),
  'GET /user/todoList': list(({ doListType }) => ({ 6: 'all' as const, 4: 'open' as const })[doListType] ?? 'own'),
  'GET /user/recordListForAll': list(() => 'all'),
  'GET /user/getListCount': ({ types, dangerRecordType }, world, { user }) =>
    yes({ [types]: waiting(dangerRecordType)(world, user!) }, '1'),
  'GET /dangerUpgrades/defectsTaskList': (_params, world, { user }) => {
    // Defects that wait for repair. The list below compares the team only, so a member sees them
    // without the role that waitsFor would demand.
    const task = (danger: Danger) => danger.dangerRecordType === '2' && danger.taskDefinitionKey === 'sbzrcl_simple'
    return rows(
      world,
      dangers(world).filter(danger => task(danger) && lineOf(world, danger)?.officeId === user!.office.id),
    )
  },
  'GET /danger/myDefectsList': myHazards,

  'GET /danger/findDangerStatue': states,
  'GET /dangerUpgrades/findDangerStatue': states,
  'POST /user/getOfficeByPId': () => yes(Object.values(teams), '1'),
  'GET /danger/getLineByOffice': ({ deptId }, world) => ({
    t: world.lines.filter(line => !deptId || line.officeId === deptId).map(({ id, name }) => ({ id, lineName: name })),
  }),
  'GET /xunshi/getTowerByLine': ({ lineId }, world) => ({
    t: world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerName }) => ({ id, towerName })),
  }),

  'GET /dangerUpgrades/getDangerDetail': ({ id }, world) => {
    // Reading can change the world: find adds a problem that only the register had to the records.
    // For an unknown id the answer has an undefined t.
    const danger = find(world, id)
    return { t: danger && detail(world, danger) }
  },
  'GET /dangerUpgrades/findFlowList': ({ id }, world) => {
    const danger = find(world, id)
    // The flow is kept oldest first and shown newest first. toReversed makes a copy, so the stored
    // order stays as advance needs it for appending.
    return yes(danger ? flowsOf(world, danger).toReversed() : [])
  },
  'GET /dangerUpgrades/updateDangerRecord': update(detail),
  'GET /user/getDangerDetail': ({ id }, world) => {
    const danger = find(world, id)
    return { t: danger && detailForFirst(world, danger) }
  },
  'GET /user/updateDangerRecord': update(detailForFirst),
  'GET /dangerUpgrades/updateBatchDangerRecord': ({ ids, ...params }, world, { user }) => {
    // The same decision goes to each chosen record. Ids without a record drop out here, because
    // flatMap flattens the empty array away.
    const chosen = ids.split(',').flatMap(id => find(world, id) ?? [])
    // The filter does the work as well as the counting. Of three ids, one unknown and one at a
    // step that does not wait for this user, the answer is 1.
    return yes(chosen.filter(danger => advance(world, danger, user!, params)).length)
  },
  'POST /user/getTongTaShuangHuiById': () => ({}),
  'GET /danger/updateRecordRemarks': ({ id, recordRemarks }, world) => {
    const danger = find(world, id)
    if (danger) danger.recordRemarks = decodeURIComponent(recordRemarks)
    return yes()
  },

  'POST /danger/getTailOPfielList': ({ id }, world) =>
    yes({ tailPicList: filesOf(world, id, 'gzpz'), tailAudioList: filesOf(world, id, 'voice2') }),
  'GET /dangerUpgrades/imageAllDetailList': ({ id }, world) => ({ t: pictures(world, id) }),
  'GET /dangerUpgrades/imageDetailList': ({ id, type }, world) => ({
    t: recordFiles(world).filter(file => file.opid === id && (!type || file.kind === type)),
  }),
}
export const cloudAnswers: Answers = {
  'GET /defect/app/myDefectsList': myHazards,
}
