/*
 * Holds the hidden-danger cases with their documents, missions and audit trail, and decides which
 * step follows and who may take it. Cases are plain string records that move along one of two step
 * lists, chosen by wayOf. stepAfter names the next step and moveCase carries it out, writing the
 * audit entry before it changes the case. Audit trails are derived on first use from the step a
 * case stands at, and grow from then on. Closing a case also updates the hazard lists of the risk
 * module.
 */
import type { Flow } from '@/domain/danger/dangerRecord'
import { openProblems } from '../risk/openProblems'
import { now } from '../patrol/patrol'
import { dangers, recordFiles } from '../risk/dangers'
import { find } from '../risk/riskWorkflow'
import { dict, extendWorld, part, type Person, type World } from '../world'

// The workflow of a hidden-danger case: reviews, liaison, handling, acceptances. A major one passes the safety
// supervision section and the chief inspector too; one that is rejected goes back to its reporter.

/** Each step with its name and the role that takes it. */
export const caseSteps: Record<string, [name: string, role: string]> = {
  aqyyjsh: ['安全员审核', 'aqy'],
  zrejsh: ['主任审核', 'yjzjsy'],
  ajksjsh: ['安监科审核', 'ajk'],
  ajkzjsh: ['总监审核', 'ajkzj'],
  jldj: ['建立对接', 'aqy'],
  yhcl: ['隐患处理', 'fxcly'],
  shys: ['审核验收', 'aqy'],
  yshc: ['验收核查', 'yjzjsy'],
  ajkys: ['安监科验收', 'ajk'],
  zjys: ['总监验收', 'ajkzj'],
  yhqr: ['隐患确认', 'fxcly'],
  ybh: ['已闭环', 'ybh'],
}
const usualWay = ['aqyyjsh', 'zrejsh', 'jldj', 'yhcl', 'shys', 'yshc', 'ybh']
/**
 * Relies on the key order of caseSteps, so a new step has to be inserted there at its place in the
 * flow.
 */
const majorWay = Object.keys(caseSteps).filter(step => step !== 'yhqr')
/**
 * A case of lower range that stands on a step missing from the usual way, such as "ajkys", follows
 * the major way, as it could not be located otherwise.
 */
const wayOf = ({ taskDefinitionKey: step, dangerRange }: StoredCase) =>
  dangerRange === '3' || !usualWay.includes(step) ? majorWay : usualWay

const described = (description: string, ...items: string[]) => dict(...items).map(item => ({ ...item, description }))
extendWorld(world => {
  const roles = { wangfang: ['aqy', 'pqrwyj'], sunhao: ['pqrwyj'], liuyang: ['ajk', 'ajkzj', 'pqrwyj'] }
  for (const [login, names] of Object.entries(roles)) {
    const held = world.person(`u-${login}`)!.roles
    // A new role is a copy of the first one under another name, so it keeps that role's other
    // fields. Names already held are not added again.
    for (const enname of names) if (!held.some(role => role.enname === enname)) held.push({ ...held[0], enname })
  }
  Object.assign(world.dictionaries, {
    DANGER_RESOURSE: dict('1:安全大检查', '2:人工巡视'),
    TREE_LINE: dict('1:树前线后', '2:树后线前'),
    MAJOR_TYPE: described('专业分类', '1:输电', '2:配电', '3:变电'),
    DEFECT_TYPE: described('详细分类', '1:建筑类', '2:施工类', '3:树竹类', '4:其他'),
    defect_danger_range: described('隐患级别', '1:危险点', '2:一般隐患', '3:重大隐患', '4:其他'),
    report_danger: described('处理方式', '1:班组处理', '2:上报处理'),
  })
})

/** A case as it is stored: what its forms have sent, by the names they sent it under. */
export type StoredCase = Record<string, string>
/** The documents of each class's dossier, in their order. */
const dossiers: Record<string, string[]> = {
  1: ['安全告知书', '现场勘察记录', '政府报备函', '整改验收记录'],
  2: ['安全告知书', '施工安全协议', '现场监护记录', '整改验收记录'],
  3: ['安全告知书', '现场勘察记录', '砍伐协议', '整改验收记录'],
  4: ['现场勘察记录', '整改验收记录'],
}
/**
 * The documents of a class share 100 evenly: 25 each for the four of class 1, 50 each for the two
 * of class 4. An unknown class has none.
 */
export const dossierTypes = (typeId: string) =>
  (dossiers[typeId] ?? []).map((name, at, all) => ({
    id: `${typeId}-${at + 1}`,
    name,
    sort: at + 1,
    graude: 100 / all.length,
  }))

/**
 * The Swedish locale writes a date as YYYY-MM-DD, so these strings sort by time.
 */
const daysAgo = (days: number) => `${new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv')} 09:20:00`
/**
 * The seeds refer to these by position, which differs from defectType: position 0 is the tree case
 * with type "3".
 */
const kinds: StoredCase[] = [
  {
    defectType: '3',
    simpleRemarks: '线下杨树超高',
    recordRemarks: '档中有成片杨树，生长很快',
    graveRemarks: '树线放电，线路跳闸',
    tree: '杨树',
    treeNum: '12棵',
    treeLine: '2',
    fxllr: '张家村 张建国',
  },
  {
    defectType: '2',
    simpleRemarks: '保护区内吊车施工',
    recordRemarks: '道路拓宽工程在线下吊装涵管',
    graveRemarks: '吊臂碰线',
    constructionUnit: '泉城路桥公司',
    dateSilp: '三个月',
  },
  { defectType: '1', simpleRemarks: '线下搭建彩钢房', recordRemarks: '养殖场新建彩钢棚，未加固', dangerArea: '80㎡' },
]
/**
 * The position gives the case id, and the mission below names "case-5" and "case-2", both on tower
 * 002. Reordering the rows would break that link.
 */
const seeds: [towerNo: string, kind: number, step: string, dangerRange: string][] = [
  ['001', 1, 'aqyyjsh', '3'],
  ['002', 2, 'aqyyjsh', '2'],
  ['009', 0, 'zrejsh', '2'],
  ['004', 0, 'jldj', '2'],
  ['002', 0, 'yhcl', '1'],
  ['015', 2, 'yhqr', '1'],
  ['021', 1, 'ajksjsh', '3'],
  ['030', 0, 'ybh', '2'],
]

export const caseStore = part(world => {
  const store = {
    cases: [] as StoredCase[],
    /** By case: its audit steps, and what else has been done on it. */
    audits: new Map<string, Flow[]>(),
    doings: new Map<string, Flow[]>(),
    flows: [] as StoredCase[],
    files: [] as StoredCase[],
    missions: [] as StoredCase[],
  }
  for (const [at, [towerNo, kind, taskDefinitionKey, dangerRange]] of seeds.entries()) {
    const id = `case-${at + 1}`
    const where = { recordTower: `l-qd-${towerNo}`, position: '大号侧120米', distance: '5.5m', temperature: '18℃' }
    const who = { recordUserId: 'u-liwei', recordStartTimeStr: daysAgo(at + 1), dangerSources: '2', majorType: '1' }
    store.cases.push({ id, dangerRecordType: '1', taskDefinitionKey, dangerRange, ...where, ...who, ...kinds[kind] })
    const filepath = 'img/photo.jpg'
    // Building the store also writes to the shared recordFiles: the photo of the report is filed
    // under the case id, that of the notice under the flow id.
    recordFiles(world).push({ id: `photo-${id}`, opid: id, kind: 'fxsb', filepath })
    // Of the seeds, those from liaison onwards get a delivered notice. The confirmation step is
    // left out because it follows a rejected review.
    if (!['jldj', 'yhcl', 'ybh'].includes(taskDefinitionKey)) continue
    const notice = { recordId: id, typeName: '安全告知书', companyName: '1' }
    const [words, when] = ['已向户主送达告知书', daysAgo(at)]
    store.flows.push({ ...notice, id: `flow-${id}`, opconten: words, opuserName: '王芳', optime: when })
    const file = { describe: words, empName: '王芳', createDate: when, filePath: filepath, needReupload: '0' }
    // shownCase counts this entry through recordId and typeName, so typeName has to match a name
    // in dossiers. These cases are of class 3 and so start with 25 of 100.
    store.files.push({ ...notice, ...file, id: `file-${id}` })
    recordFiles(world).push({ id: `photo-flow-${id}`, opid: `flow-${id}`, kind: 'gzpz', filepath })
  }
  store.missions.push({
    id: 'mission-1',
    towerId: 'l-qd-002',
    towerName: '220kV泉东线002号杆塔',
    taskFlag: '1',
    taskRemarks: '请联系户主，本周内完成修剪',
    userId: 'u-liwei',
    dispatchMissionIds: 'case-5,case-2',
    createDate: daysAgo(1),
  })
  return store
})

/** A hazard that the home or a tower shows becomes a case when somebody opens it as one. */
export function findCase(world: World, id: string) {
  const { cases } = caseStore(world)
  const known = cases.find(one => one.id === id)
  const hazard = known ? undefined : find(world, id)
  // Covers three outcomes: a case already stored is returned as it is, while an unknown id and a
  // hazard of another type both give undefined.
  if (hazard?.dangerRecordType !== '1') return known
  // A closed hazard stays closed; one at any other step starts over with the first review.
  const taskDefinitionKey = hazard.taskDefinitionKey === 'ybh' ? 'ybh' : 'aqyyjsh'
  // dangerSources is a default that the hazard may override, whereas the step comes last and
  // replaces the hazard's own.
  cases.unshift({ dangerSources: '2', ...hazard, taskDefinitionKey })
  return cases[0]
}

export const teamOf = (world: World, { recordTower }: StoredCase) => world.lineOf(recordTower)?.officeId
export const isOpen = (one: StoredCase) => one.taskDefinitionKey !== 'ybh'
/** The handling is for the line's own team, the confirmation for the reporter. */
export function caseWaitsFor(world: World, one: StoredCase, me: Person) {
  const step = one.taskDefinitionKey
  // This check and the next narrow the role check below and do not replace it: a reporter without
  // the handler's role cannot confirm either.
  if (step === 'yhqr' && one.recordUserId !== me.id) return false
  if (step === 'yhcl' && teamOf(world, one) !== me.office.id) return false
  return me.roles.some(({ enname }) => enname === caseSteps[step][1])
}

export function shownCase(world: World, one: StoredCase) {
  const [name, description] = caseSteps[one.taskDefinitionKey]
  const reporter = world.person(one.recordUserId)
  const filed = caseStore(world).files.filter(file => file.recordId === one.id)
  // Filters the document types and not the files, so two files of one type count once. Two types
  // of class 1 filed give "50".
  const done = dossierTypes(one.defectType).filter(type => filed.some(file => file.typeName === type.name))
  return {
    ...one,
    towerName: world.tower(one.recordTower)?.towerName,
    deptId: teamOf(world, one),
    empName: reporter?.empName,
    unitName: reporter?.office.name,
    onFinish: isOpen(one) ? '1' : '2',
    task: { name, description },
    guage: String(done.reduce((sum, type) => sum + type.graude, 0)),
  }
}

export function auditsOf(world: World, one: StoredCase) {
  const { audits } = caseStore(world)
  // Built once and then kept, since moveCase appends to this same array.
  if (!audits.has(one.id)) audits.set(one.id, earlierAudits(world, one))
  return audits.get(one.id)!
}
/** The report of a case, and the steps that have brought it to where it stands. */
function earlierAudits(world: World, one: StoredCase): Flow[] {
  const { taskDefinitionKey: step, recordStartTimeStr: endTime } = one
  // A case awaiting confirmation has been rejected, so its trail is shortened to the first review
  // leading there.
  const way = step === 'yhqr' ? ['aqyyjsh', step] : wayOf(one)
  const nameAt = (at: number) => caseSteps[way[at]][0]
  // The steps before the current one count as taken. A case of range "2" at "jldj" gets two,
  // "aqyyjsh" and "zrejsh", which makes three entries with the report.
  const reporter = world.person(one.recordUserId)?.empName
  // Tries a copy of the case at the earlier step and names the first person it would wait for; the
  // field is undefined if there is nobody.
  const taken = way.slice(0, way.indexOf(step)).map((key, at) => ({
    current: world.people.find(person => caseWaitsFor(world, { ...one, taskDefinitionKey: key }, person))?.empName,
    currentNode: nameAt(at),
    nextNode: nameAt(at + 1),
    remark: step === 'yhqr' ? '请核实距离后重新上报' : '同意',
    endTime,
  }))
  return [{ current: reporter, currentNode: '上报', nextNode: nameAt(0), remark: one.recordRemarks, endTime }, ...taken]
}

/** Where a decision leads: a rejected review back to the reporter, a rejected acceptance back to the handling. */
export function stepAfter(one: StoredCase, rejected: boolean) {
  const step = one.taskDefinitionKey
  if (step === 'yhqr') return 'ybh'
  // The review steps are recognised by their ending "sh". The acceptance "shys" merely starts with
  // it and so leads back to "yhcl".
  if (rejected) return step.endsWith('sh') ? 'yhqr' : 'yhcl'
  const way = wayOf(one)
  // From "zrejsh" a case of range "2" goes on to "jldj", one of range "3" to "ajksjsh". There is
  // nothing after "ybh", so a closed case gives undefined.
  return way[way.indexOf(step) + 1]
}
export function moveCase(world: World, one: StoredCase, me: Person, next: string, remark: string) {
  const [[currentNode], [nextNode]] = [caseSteps[one.taskDefinitionKey], caseSteps[next]]
  // Has to come before the step changes: on first use auditsOf derives the trail from the current
  // step, and would otherwise include the step that is being added here.
  auditsOf(world, one).push({ current: me.empName, currentNode, nextNode, remark, endTime: now() })
  one.taskDefinitionKey = next
  if (next !== 'ybh') return
  // what is closed is not shown near its tower any more
  openProblems(world).hazards = openProblems(world).hazards.filter(({ id }) => id !== one.id)
  // A case opened from a hazard is a copy, so the original has to be closed separately.
  for (const danger of dangers(world)) if (danger.id === one.id) danger.taskDefinitionKey = 'ybh'
}
