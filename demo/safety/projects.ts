/*
 * Keeps projects, the scenes where they are worked on and the daily reports of the scenes, and
 * answers the requests that page, show, save and delete them. A scene or report names its project
 * in dutyId, and a report names its scene in scanId. Saving a new project also creates its first
 * scene, which is deleted with it, while further scenes block the deletion. Saving changes the row
 * with the same id or puts a new one at the front.
 */
import type { DayReport } from '@/modules/safety/projects/dayReports'
import type { Project, Scene } from '@/modules/safety/projects/requests'
import { type Answers, no, page, yes } from '../answers'
import { daysAgo } from '../detection/store'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { pictureTypes } from '../session/uploads'
import { dict, extendWorld, part } from '../world'
import { lacks } from './checklists'

addMenus('作业安全', 1410, ['工程管理', 'olvuJobProjectList'])

extendWorld(({ dictionaries }) => {
  Object.assign(dictionaries, {
    RISK_LEVEL: dict('1:一级', '2:二级', '3:三级', '4:四级', '5:五级'),
    SE_WORK_TYPE: dict('3:停电检修', '4:带电作业', '5:基础施工'),
    WORK_PROCESS: dict('1:待开工', '2:已开工', '3:进行中', '4:已完工'),
  })
})

type Params = Record<string, string>
const photo = 'img/photo.jpg'
const people = {
  deptId: 'o-1',
  deptName: '输电运维一班',
  sceneUserId: 'u-wangfang',
  sceneUserName: '王芳',
  dayReportUserId: 'u-zhouqiang',
  dayReportUserName: '周强',
  companyId: 'c-jn',
}
/**
 * The scene's id follows from that of a sample project, pj-1 giving sc-1. Anything in own replaces
 * the defaults, which is how a newly saved project brings ids of its own.
 */
const project = (id: string, own: Partial<Project>) => ({
  id,
  sceneId: id.replace('pj', 'sc'),
  ...people,
  lineId: 'l-qd',
  lineName: '220kV泉东线',
  constructionUnit: '泉城送变电公司',
  constructionSupervisor: '郑涛',
  riskLevel: '3',
  jobType: '3',
  status: '3',
  percent: '40',
  startDate: daysAgo(6),
  endDate: daysAgo(-10),
  deviceId: 'dev-23-1',
  controlMeasures: '设专人监护，禁止在吊臂下停留',
  sceneAddress: '泉东线004号塔下',
  planSerialNumber: `JH-${id}`,
  ...own,
})
/**
 * The second project must name its scene, because pj-2 would otherwise lead to sc-2, which is a
 * further scene of pj-1.
 */
const projects = part(() => [
  project('pj-1', { projectName: '220kV泉东线绝缘子更换', content: '更换004至012号塔合成绝缘子' }),
  project('pj-2', {
    projectName: '110kV东山线基础加固',
    lineId: 'l-ds',
    lineName: '110kV东山线',
    jobType: '5',
    content: '加固010号塔基础',
    status: '2',
    percent: '10',
    deviceId: '',
    sceneId: 'sc-3',
  }),
])
const scene = (id: string, dutyId: string, own: Partial<Scene> = {}): Partial<Scene> => ({
  id,
  dutyId,
  deptId: 'o-4',
  userId: 'u-zhouqiang',
  companyId: 'c-jn',
  address: '历城区泉东线004号塔',
  lngGps: '117.062',
  latGps: '36.662',
  lngBaidu: '117.074',
  latBaidu: '36.668',
  jobType: '3',
  status: '3',
  jobRemarks: '更换合成绝缘子',
  percent: '40',
  startRemarks: '人员、工器具到位',
  startFiles: photo,
  endRemarks: '',
  endFiles: '',
  deviceId: 'dev-22-1',
  sceneDate: daysAgo(0),
  ...own,
})
/**
 * These samples show both outcomes of deleteProject: pj-1 is refused because of sc-2, while pj-2
 * has only its own scene sc-3 and goes together with it.
 */
const scenes = part(() => [
  scene('sc-1', 'pj-1'),
  scene('sc-2', 'pj-1', {
    deptId: 'o-1',
    userId: 'u-liwei',
    address: '历城区泉东线008号塔',
    status: '4',
    percent: '100',
    sceneDate: daysAgo(1),
    endRemarks: '现场已清理',
    endFiles: `${photo},${photo}?2`,
  }),
  scene('sc-3', 'pj-2', { address: '历城区东山线010号塔', jobType: '5', jobRemarks: '加固010号塔基础', percent: '10' }),
])
/**
 * The progress of the scene repeats that of the day, as it does when a report is saved.
 */
const report = (id: string, days: number, own: Partial<DayReport>): Partial<DayReport> => ({
  id,
  scanId: 'sc-1',
  dutyId: 'pj-1',
  companyId: 'c-jn',
  scenePercent: own.dayPercent,
  startFiles: photo,
  endFiles: photo,
  startLngGps: '117.062',
  startLatGps: '36.662',
  endLngGps: '117.062',
  endLatGps: '36.662',
  startDTimeStr: `${daysAgo(days)} 08:10:00`,
  endDTimeStr: `${daysAgo(days)} 17:40:00`,
  ...own,
})
/**
 * Both samples lie on earlier days, so toDayReport finds nothing for today until a report is
 * saved.
 */
const reports = part(() => [
  report('dr-1', 1, {
    userId: 'u-zhouqiang',
    deptId: 'o-4',
    dayPercent: '40',
    remarks: '完成004至006号塔绝缘子更换',
    nextDayPlan: '更换007号塔',
    coordinateProblem: '008号塔青苗赔偿待协调',
  }),
  report('dr-2', 2, {
    userId: 'u-liwei',
    deptId: 'o-1',
    dayPercent: '20',
    remarks: '材料、工器具进场，验电挂接地线',
    nextDayPlan: '更换004至006号塔绝缘子',
  }),
])

/** Rows whose members are those of the request, as far as it names them. */
const matching = <R extends object>(rows: R[], params: Params, names: string) =>
  rows.filter(row => names.split(' ').every(name => !params[name] || Reflect.get(row, name) === params[name]))
/**
 * Each name gets a value, an empty text if the request has none. Saving over a known row therefore
 * empties the texts that were left out.
 */
const decoded = (params: Params, names: string) =>
  Object.fromEntries(names.split(' ').map(name => [name, decodeURI(params[name] ?? '')]))
/**
 * Deletes in place and tells whether there was such a row. Without the test of the index, splice
 * would take -1 as the last row.
 */
const removed = <R extends { id?: string }>(rows: R[], id: string) => {
  const at = rows.findIndex(row => row.id === id)
  if (at >= 0) rows.splice(at, 1)
  return at >= 0
}

// Only hands the path back; it gets into a scene or report when that is saved with it in
// startFiles or endFiles, where several paths are joined by commas.
pictureTypes.aqgkScene = path => path

/**
 * The members that arrive encoded. A new text of a project has to be named here, or it is stored
 * as it was sent.
 */
const projectTexts =
  'projectName constructionUnit constructionSupervisor content controlMeasures sceneAddress planSerialNumber'
const reportTexts = 'remarks nextDayPlan coordinateProblem'

export const answers: Answers = {
  'POST /olvuJobRec/findProjectsPage'(params, world) {
    const name = decodeURI(params.projectName ?? '')
    const all = matching(projects(world), params, 'companyId deptId dayReportUserId sceneUserId')
    const rows = all.filter(one => one.projectName!.includes(name))
    // Without a pageSize up to 1000 projects come on one page. Only t is taken from the page, so
    // no status goes out with it.
    return { t: page(rows, params.pageNo, params.pageSize ?? 1000).t }
  },
  'POST /olvuJobRec/getProjectDetails': ({ id }, world) => ({ t: projects(world).find(one => one.id === id) }),
  'POST /olvuJobRec/saveJobProject'(params, world) {
    const needed =
      'projectName lineId deptId sceneUserId dayReportUserId constructionUnit riskLevel content jobType status'
    // A percent of 0 passes, since the members are texts and only an empty one counts as lacking.
    if (lacks(params, `${needed} percent companyId`)) return no('保存失败', '0')
    // The two names from the request are not stored; the name of the team is looked up by its id
    // below.
    const { userName: _, deptName: _deptName, ...given } = { ...params, ...decoded(params, projectTexts) } as Params
    // Found through any person of that team, so a team without people gives undefined.
    const team = world.people.find(person => person.deptId === params.deptId)?.deptName
    const known = projects(world).find(one => one.id === params.id)
    if (known) Object.assign(known, given, { deptName: team })
    else {
      // Both ids are made beforehand because the two rows point at each other: the project holds
      // the sceneId, and the scene holds the project's id as its dutyId.
      const [id, sceneId] = [world.newId(), world.newId()]
      projects(world).unshift(project(id, { ...given, id, sceneId, deptName: team }))
      const { deptId, sceneUserId: userId, sceneAddress, companyId, jobType, content, status, percent } = given
      // Clears what scene would otherwise fill in from its sample, as nothing has been started on
      // a new project.
      const begun = { startRemarks: '', startFiles: '', deviceId: '' }
      // An address that was not sent is an empty text after decoding, hence the test for empty and
      // not just for undefined.
      const at = { address: sceneAddress || '工程现场', jobRemarks: content, ...begun }
      scenes(world).unshift(scene(sceneId, id, { deptId, userId, companyId, jobType, status, percent, ...at }))
    }
    return { status: '1' }
  },
  'POST /olvuJobRec/deleteProject'({ id }, world) {
    // The scene that was created with the project does not count against deleting it.
    const own = projects(world).find(one => one.id === id)?.sceneId
    // Comes before any removal, so a refused project keeps all its scenes. For an unknown id it
    // normally finds nothing, and the last step then answers with status 3.
    if (scenes(world).some(one => one.dutyId === id && one.id !== own))
      return { status: '2', t: '工程下已有现场，不能删除' }
    removed(scenes(world), own ?? '')
    return removed(projects(world), id) ? { status: '1' } : { status: '3', t: '工程不存在' }
  },

  'POST /olvuJobRec/findScenePage'(params, world) {
    const rows = matching(scenes(world), params, 'dutyId companyId deptId userId')
    return { t: page(rows, params.pageNo, params.pageSize).t }
  },
  'GET /olvuJobRec/getSceneDetails': ({ id }, world) => ({ t: scenes(world).find(one => one.id === id) }),
  'POST /olvuJobRec/saveScene'(params, world) {
    const needed = 'deptId userId address jobRemarks jobType status startRemarks startFiles dutyId companyId'
    if (lacks(params, needed)) return { status: '0', t: '' }
    // The day arrives as sceneDateStr but is stored as sceneDate; without it the scene gets today,
    // the first ten characters of the present time.
    const { sceneDateStr: sceneDate = now().slice(0, 10), ...given } = params
    const all = { ...given, ...decoded(params, 'address jobRemarks startRemarks endRemarks'), sceneDate }
    // An id that matches no scene leads to a new one, and there the new id is set last so that it
    // replaces the one sent.
    const known = scenes(world).find(one => one.id === params.id)
    if (known) Object.assign(known, all)
    else scenes(world).unshift({ ...all, id: world.newId() })
    return yes('保存成功', '1')
  },
  'POST /olvuJobRec/deleteSceneById': ({ id }, world) =>
    removed(scenes(world), id) ? { status: '1' } : { status: '3', t: '现场不存在' },

  'POST /olvuJobRec/findDayReportPage'(params, world) {
    const rows = matching(reports(world), params, 'scanId deptId userId')
    return { t: page(rows, params.pageNo, params.pageSize).t }
  },
  'GET /olvuJobRec/toDayReport'({ dutyId, scanId }, world) {
    // A report belongs to the day on which its work started. An empty dutyId or scanId would not
    // narrow the search, as matching passes over empty conditions.
    const today = matching(reports(world), { dutyId, scanId }, 'dutyId scanId').find(one =>
      one.startDTimeStr?.startsWith(now().slice(0, 10)),
    )
    // The status tells the cases apart: 0 comes with the report that today already has, 1 with an
    // empty object when there is none yet.
    return today ? yes(today, '0') : yes({}, '1')
  },
  'GET /olvuJobRec/getdayReportDetails': ({ id }, world) => ({ t: reports(world).find(one => one.id === id) }),
  'POST /olvuJobRec/saveDayReport'(params, world) {
    if (lacks(params, 'dutyId scanId userId deptId companyId startDTimeStr startFiles dayPercent'))
      return { status: '0', t: '' }
    // The order of the spreads matters: the decoded texts replace the encoded ones, and
    // scenePercent follows dayPercent whatever the request says.
    const given = { ...params, ...decoded(params, reportTexts), scenePercent: params.dayPercent }
    const known = reports(world).find(one => one.id === params.id)
    if (known) Object.assign(known, given)
    else reports(world).unshift({ ...given, id: world.newId() })
    return yes('保存成功', '1')
  },
  'POST /olvuJobRec/deletedayReportById': ({ id }, world) =>
    removed(reports(world), id) ? { status: '1' } : { status: '0' },
}
