/*
 * Requests are answered from state held per `World`: cases, their notes, documents, flow records
 * and tasks sit in `caseStore`, uploaded files in `recordFiles`. For most changes to a case,
 * `onCase` finds it and decodes the parameters, and the handler then checks them and alters the
 * stored objects. Lists are selected and filtered first, and `rows` then builds what is shown. A
 * plain document needs its uploads recorded beforehand, because `saveFiles` turns their ids into
 * paths, while the files of a flow record are looked up at each reading. Loading the module also
 * registers menus and picture types.
 */
import { type Answers, type Handler, no, replacing, yes } from '../answers'
import { roster } from '../maps/staff'
import { addMenus } from '../menus'
import { setHandled } from '../patrol/notes'
import { now } from '../patrol/patrol'
import { filesOf, recordFiles } from '../risk/dangers'
import { addDanger, answers as risk, plain } from '../risk/risk'
import { pictureTypes } from '../session/uploads'
import type { Person, World } from '../world'
import {
  auditsOf,
  caseSteps,
  caseStore,
  caseWaitsFor,
  dossierTypes,
  findCase,
  isOpen,
  moveCase,
  shownCase,
  stepAfter,
  type StoredCase,
  teamOf,
} from './caseStore'

addMenus(
  '运检业务',
  820,
  ['隐患上报', 'dangerRecordReport'],
  ['隐患处理', 'dangerDealList'],
  ['隐患任务', 'missionList'],
)
addMenus('运检审核', 820, ['隐患管理', 'dangerManage'], ['运检待办', 'recordDaiBanSJ'])

for (const kind of ['aqgzh', 'savePic']) {
  // An upload that names no `dangerId` is filed under its `opid`. The first character of the path
  // is dropped before it is stored, and the returned id is what `paths` later looks up.
  pictureTypes[kind] = (path, { opid, dangerId = opid }, world) => {
    const id = world.newId()
    recordFiles(world).push({ id, opid: dangerId, kind, filepath: path.slice(1) })
    return id
  }
}

const done = (t?: unknown) => yes(t, '1')
const refused = (flag: string) => no(flag, '0')
/** The texts that come encoded once more than the request's own. */
const encoded = new Set(
  `recordRemarks recordRemarks1 recordTowerSection simpleRemarks position graveRemarks distance temperature fxdept fxllr
  constructionUnit constructionUnitUser dateSilp dangerArea tree treeNum recordPosition province city district opconten
  opuserName empName describe towerName taskRemarks`.split(/\s+/),
)
/**
 * Run this once per request: `onCase` has already done it for its handlers. A name counts when it
 * is listed or ends in `Str`, so `describe` and `endDateStr` are decoded while `dangerRange` stays
 * as sent.
 */
const decoded = (params: StoredCase): StoredCase =>
  Object.fromEntries(
    Object.entries(params).map(([name, text]) => [
      name,
      encoded.has(name) || name.endsWith('Str') ? plain(text) : text,
    ]),
  )

const casesOf = (world: World) => caseStore(world).cases
/**
 * `nextId` follows the order of the list passed in, so filter before calling: for cases a and b, a
 * gets b's id and b, being last, gets 0.
 */
const rows = (world: World, found: StoredCase[]) =>
  found.map((one, at) => ({ ...shownCase(world, one), nextId: found[at + 1]?.id ?? 0 }))
const waitingFor = (world: World, me: Person) => casesOf(world).filter(one => caseWaitsFor(world, one, me))
const ownOpen = (world: World, user: string) => casesOf(world).filter(one => one.recordUserId === user && isOpen(one))
/**
 * An empty or missing condition lets every case through. Days are compared as text, both ends
 * included, which is right only for year-first, zero-padded dates. A start of "2024-05-03 08:00"
 * is cut to "2024-05-03" and passes an end of "2024-05-03". An empty end becomes "9", which sorts
 * after such a date; an empty text there would shut them all out.
 */
function matches(world: World, one: StoredCase, asked: Partial<StoredCase>) {
  const is = (wanted: string | undefined, value: unknown) => !wanted || wanted === value
  const day = one.recordStartTimeStr.slice(0, 10)
  return (
    ['taskDefinitionKey', 'dangerRange', 'recordTower'].every(name => is(asked[name], one[name])) &&
    is(asked.recordUnitId, world.person(one.recordUserId)?.office.id) &&
    is(asked.recordLine, world.tower(one.recordTower)?.lineId) &&
    day >= (asked.firstDateStr ?? '') &&
    day <= (asked.endDateStr || '9')
  )
}
/** An answer about the case that the request names by `member`. */
const onCase =
  (member: string, answer: (one: StoredCase, params: StoredCase, world: World, me: Person) => unknown): Handler =>
  (params, world, { user }) => {
    // The id is read from the raw parameters, and an unknown one is refused before the handler
    // runs. Handlers can therefore rely on a stored case, and what they write to it stays.
    const one = findCase(world, params[member])
    return one ? answer(one, decoded(params), world, user!) : refused('操作失败，没有找到该隐患')
  }
function note(world: World, id: string, me: Person, remark: string) {
  const { doings } = caseStore(world)
  // A case without notes gets its first list here. New notes go at the end, so the history reads
  // oldest first.
  doings.set(id, [...(doings.get(id) ?? []), { current: me.empName, remark, endTime: now() }])
}

const workflow: Answers = {
  'GET /olvuHiddenDangerYJ/getDicts': ({ type }, world) => done(world.dictionaries[type]),
  'POST /olvuHiddenDangerYJ/insertDangerous': ({ ssjId, ...params }, world) => {
    const lacking = ['simpleRemarks', 'distance', 'dangerSources'].some(name => !params[name])
    // `addDanger` runs only when no required text is lacking, so a refused request stores nothing.
    if (lacking || !addDanger({ ...params, dangerScale: params.dangerRange }, world)) return refused('保存失败')
    // The case must exist by now, hence the order after `addDanger`. The decoded texts overwrite
    // what was stored, and `dangerRange` falls back to an empty text only when the request has
    // none.
    Object.assign(findCase(world, params.id)!, { dangerRange: '' }, decoded(params))
    // one that was made of a quick note settles it
    setHandled(world, ssjId)
    return done()
  },
  'GET /olvuHiddenDangerYJ/getDangerRecordList': ({ recordUserId }, world) =>
    done(rows(world, ownOpen(world, recordUserId))),
  'GET /olvuHiddenDangerYJ/getDangerCount': ({ recordUserId }, world) => done(ownOpen(world, recordUserId).length),
  'GET /olvuHiddenDangerYJ/findListForDeal': ({ current }, world) => {
    const inHand = casesOf(world).filter(one => ['jldj', 'yhcl'].includes(one.taskDefinitionKey))
    // The team is that of the person named by `current`, not of the user who is signed in.
    const ofTeam = inHand.filter(one => teamOf(world, one) === world.person(current)?.office.id)
    return done(rows(world, ofTeam))
  },
  'GET /olvuHiddenDangerYJ/findDangerStatue': () =>
    done(Object.entries(caseSteps).map(([value, [label]]) => ({ value, label }))),
  'GET /olvuHiddenDangerYJ/dangerTodoList': (asked, world, { user }) => {
    const all = casesOf(world)
    // The code picks one of three lists: 7 what waits for the user, 6 all, 4 the open ones.
    // Another code gives undefined and is refused, while a list with no matches is still a
    // successful, empty answer.
    const selected = { 7: waitingFor(world, user!), 6: all, 4: all.filter(isOpen) }[asked.typeOfSelect]
    const found = selected?.filter(one => matches(world, one, asked))
    return found ? done(rows(world, found)) : refused('查询失败')
  },
  'GET /defects/getListCount': ({ types }, world, { user }) => done({ [types]: `${waitingFor(world, user!).length}` }),
  'POST /backLog/getDaiBanShuLiang': replacing((_params, world, { user, om }, replaced) => {
    // The earlier answer is spread first so that its other counts survive beside `dangerNum`.
    const answer = replaced() as { t: object }
    return om ? done({ ...answer.t, dangerNum: waitingFor(world, user!).length }) : answer
  }),

  'GET /olvuHiddenDangerYJ/getDangerRecord': onCase('id', (one, _, world) => done(shownCase(world, one))),
  'GET /olvuHiddenDangerYJ/getDangerRecordFlowsSH': onCase('id', (one, _, world) => done(auditsOf(world, one))),
  'GET /olvuHiddenDangerYJ/getDangerRecordFlows': ({ dangerId }, world) =>
    done(caseStore(world).doings.get(dangerId) ?? []),
  'GET /olvuHiddenDangerYJ/getDangerRecordPics': ({ opid }, world) =>
    done(['fxsb', 'aqgzh', 'gzpz'].flatMap(kind => filesOf(world, opid, kind))),
  'GET /olvuHiddenDangerYJ/dangerAudit': onCase('id', (one, params, world, me) => {
    // The request carries the step its screen was showing. If the case has moved on since, the two
    // differ and a second decision on the same step is refused.
    if (params.taskDefinitionKey !== one.taskDefinitionKey) return refused('该隐患已被处理，请刷新列表')
    if (!caseWaitsFor(world, one, me)) return refused('该隐患不在您的待办中')
    // Only filled-in values replace the stored ones. They are written before `stepAfter` receives
    // the case, so the choice of the next step is made on the updated case.
    for (const name of ['majorType', 'defectType', 'dangerRange', 'report']) one[name] = params[name] || one[name]
    const rejected = params.through === '2' || params.agreeOrNot === '2'
    // `opinion` is not among the names that `decoded` treats, so it is decoded here.
    moveCase(world, one, me, stepAfter(one, rejected), plain(params.opinion))
    return done()
  }),
  'POST /olvuHiddenDangerYJ/secondReport': onCase('id', (one, params, world, me) => {
    // These two replies go through `yes` with the code "0", unlike the refusals elsewhere, so the
    // text arrives as the answer's content.
    if (one.taskDefinitionKey !== 'yhqr') return yes('该隐患已重新上报', '0')
    if (!params.recordRemarks || !params.simpleRemarks) return yes('请填写隐患简题和描述', '0')
    // The new texts go in before `moveCase`, so that a field sent with the form cannot overwrite
    // what the move sets.
    Object.assign(one, params)
    moveCase(world, one, me, 'aqyyjsh', '重新上报')
    return done('重新上报成功')
  }),
}

const flowsOn = (world: World, id: string) => caseStore(world).flows.filter(flow => flow.recordId === id)
/**
 * Turns comma-separated file ids into comma-separated paths, in the same order. Unknown ids drop
 * out: "a,x,b" without a file x gives the paths of a and b.
 */
const paths = (world: World, ids = '') =>
  ids
    .split(',')
    .flatMap(id => recordFiles(world).find(file => file.id === id)?.filepath ?? [])
    .join(',')
function addFile(world: World, me: Person, file: StoredCase) {
  // The fixed members come after the spread on purpose: `saveFiles` passes parameters whose `id`
  // is the case's, and the document needs one of its own.
  caseStore(world).files.push({ ...file, id: world.newId(), createDate: now(), needReupload: '0' })
  note(world, file.recordId, me, `上传档案：${file.typeName}`)
}

/** A document with its files. What goes up for a flow record after it belongs to its documents too. */
function withFiles(world: World, file: StoredCase) {
  // `String` joins the array with commas, the same form that `paths` stores for documents without
  // a flow record.
  const pathsOf = (kind: string) => String(filesOf(world, file.flowId, kind).map(({ filepath }) => filepath))
  return file.flowId ? { ...file, filePath: pathsOf('gzpz'), voicePath: pathsOf('voice2') } : file
}

const dossier: Answers = {
  'POST /user/audioRecorderUpload1': (params, world, call) =>
    yes((risk['POST /user/audioRecorderUpload'](params, world, call) as { t: { id: string } }).t.id),
  'GET /olvuHiddenDangerYJ/getDangerFileTypes': ({ typeId }) => done(dossierTypes(typeId)),
  'POST /olvuHiddenDangerYJ/saveYHXQ': onCase('id', (one, params, world, me) => {
    // The comparison has to come before the assignment below, after which nothing would differ.
    const isChanged = Object.entries(params).some(([name, text]) => one[name] !== text)
    // the same sent again adds nothing to the history
    if (isChanged) note(world, one.id, me, '填写隐患详情')
    Object.assign(one, params)
    return done()
  }),
  'GET /olvuHiddenDangerYJ/getDangerRecordFiles': ({ dangerId }, world) =>
    done(caseStore(world).files.flatMap(file => (file.recordId === dangerId ? [withFiles(world, file)] : []))),
  'GET /olvuHiddenDangerYJ/getDangerRecordFile': ({ id }, world) => {
    const file = caseStore(world).files.find(one => one.id === id)
    return done(file && withFiles(world, file))
  },
  'POST /olvuHiddenDangerYJ/saveFiles': onCase('id', (one, params, world, me) => {
    const [filePath, voicePath] = [paths(world, params.filePath), paths(world, params.voicePath)]
    // The resolved paths are tested, not the ids sent, so a request whose file ids are all unknown
    // is refused. A voice recording is optional.
    if (!filePath || !params.typeName) return refused('保存失败')
    addFile(world, me, { ...params, recordId: one.id, filePath, voicePath })
    return done()
  }),

  'GET /olvuHiddenDangerYJ/getDangerFlows': ({ recordId }, world) => done(flowsOn(world, recordId)),
  'GET /olvuHiddenDangerYJ/getAllFlowPics': ({ opid }, world) =>
    done(flowsOn(world, opid).flatMap(({ id }) => filesOf(world, id, 'gzpz'))),
  'GET /olvuHiddenDangerYJ/getDangerFlow': ({ id }, world) => {
    const item = caseStore(world).flows.find(flow => flow.id === id)
    return done(item && { item, pics: filesOf(world, id, 'gzpz') })
  },
  // each of a flow record's types counts as a document of the dossier
  'POST /olvuHiddenDangerYJ/saveFlow': onCase('recordId', (one, params, world, me) => {
    // The names come in the order of `dossierTypes`, whatever order the request has.
    const names = dossierTypes(one.defectType).flatMap(({ id, name }) => (params.flowIds?.includes(id) ? name : []))
    if (!params.id || !params.opconten || !names.length) return refused('保存失败')
    // The record keeps the id sent by the client, because its pictures are found under that id.
    // Two chosen types make one flow record with both names joined, but two documents and two
    // notes. These documents store no paths; `withFiles` finds them through `flowId`.
    caseStore(world).flows.push({ ...params, typeName: names.join(','), optime: now() })
    const { id: flowId, opconten: describe, opuserName: empName, companyName } = params
    for (const typeName of names)
      addFile(world, me, { describe, empName, companyName, flowId, recordId: one.id, typeName })
    return done()
  }),
}

const tasksOf = (world: World, { userId, taskFlag }: StoredCase) =>
  caseStore(world).missions.filter(mission => mission.userId === userId && mission.taskFlag === taskFlag)
function shownTask(world: World, id: string) {
  // An unknown task ends the whole chain as undefined, and so does the result. Case ids that no
  // longer lead to a case are left out, and a task with none left is still shown.
  const task = caseStore(world).missions.find(mission => mission.id === id)
  const named = task?.dispatchMissionIds
    .split(',')
    .map(one => findCase(world, one))
    .filter(one => !!one)
  return named && { ...task, dangers: rows(world, named) }
}
const missions: Answers = {
  'GET /olvuHiddenDangerYJ/getDangerNumsByTowerId': ({ recordTower }, world) => {
    const open = casesOf(world).filter(one => one.recordTower === recordTower && isOpen(one))
    return done({ dangerNum: open.length, dangers: rows(world, open) })
  },
  'POST /olvuHiddenDangerYJ/saveTask': (params, world) => {
    const { userId, towerId, taskRemarks, dispatchMissionIds } = params
    if (!roster(world).some(one => one.id === userId) || !world.tower(towerId) || !taskRemarks || !dispatchMissionIds)
      return refused('派遣失败')
    // New tasks go to the front, so lists show the latest first. The id and the date follow the
    // spread and override any that were sent.
    caseStore(world).missions.unshift({ ...decoded(params), id: world.newId(), createDate: now() })
    return done()
  },
  'GET /olvuHiddenDangerYJ/getTasks': (asked, world) => done(tasksOf(world, asked)),
  'GET /olvuHiddenDangerYJ/getTask': ({ id }, world) => done(shownTask(world, id)),
  'POST /olvuHiddenDangerYJ/updateTask': ({ id }, world) => {
    const task = caseStore(world).missions.find(mission => mission.id === id)
    if (!task) return refused('操作失败，没有找到该任务')
    // The flag is changed on the stored task, so `getTasks` finds it under "2" from now on and the
    // answer below already shows it.
    task.taskFlag = '2'
    return done(shownTask(world, id))
  },
}

/** Hidden-danger cases: their workflow, their dossiers, and the tasks that people are sent on. */
export const answers: Answers = { ...workflow, ...dossier, ...missions }
