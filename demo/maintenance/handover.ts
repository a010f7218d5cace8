/*
 * Answers the hand-over log requests from one list of logs kept per world, newest first. A log is
 * saved for a day, at most one log to a day, and with status '1' it waits for the other person on
 * duty. That person's signature closes it: from then on it can be neither changed nor taken back,
 * and it leaves the to-do list. One and the same test decides both who gets the to-do and whose
 * signature is accepted.
 */
import { daysFrom, formatDay, getNowDate, readDate } from '../../src/core/dates'
import type { Log } from '@/modules/maintenance/handover/requests'
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { toDos } from '../uavorders/toDos'
import { part, type Person, type World } from '../world'
import { keepSign } from './signatures'

/** The shift hand-over logs of the monitoring hall, where 孙浩 and 何静 relieve each other. */
addMenus('检修', 990, ['交接班日志', 'jjbPlanLogSearchList'])
addMenus('检修管理', 1030, ['交接班日志', 'jjbPlanLogSearchList'])
const onDuty = ['u-sunhao', 'u-hejing']

const routine = (workType: string) => [
  { workTime: '08:30', workContent: '查看在线监测告警', workType, status: '0', workCompletion: '1' },
  { workTime: '16:00', workContent: '汇总当日巡视情况', workType, status: '0', workCompletion: '1' },
]
/**
 * The draft of a new log, also the base of the seeded ones. `dutyDate` must be a date that
 * `readDate` can read, as the result is used unchecked. The next shift gets only the 08:30 task,
 * because `slice(0, 1)` drops the 16:00 one.
 */
const begun = (dutyDate: string): Log => ({
  dutyDate,
  nextDutyDateStr: formatDay(daysFrom(readDate(dutyDate)!, 1)),
  workInfo01List: routine('1-1'),
  nextWorkInfo01List: routine('2-1').slice(0, 1),
})
/**
 * Six logs, from yesterday back to six days ago; today has none, so `checkAdd` lets one be added.
 * The two people take turns by odd and even days, each signing the other's log. Only `log-1` has
 * no signature, so it alone starts as a to-do.
 */
export const logs = part(() =>
  [1, 2, 3, 4, 5, 6].map((ago): Log => ({
    ...begun(formatDay(daysFrom(new Date(), -ago))),
    id: `log-${ago}`,
    status: '1',
    createName: ago % 2 ? '孙浩' : '何静',
    keepElecList: [{ content: '市中心医院保电，泉东线加强监视' }],
    materialTripList: ago === 1 ? [{ lineId: 'l-ds', lineName: '110kV东山线', content: '雷击跳闸，重合成功' }] : [],
    signList: ago === 1 ? [] : [{ name: ago % 2 ? '何静' : '孙浩', filePath: '/img/photo.jpg' }],
  })),
)
const logOf = (world: World, id?: string) => logs(world).find(log => log.id === id)
/**
 * Sent, written by somebody else and not signed yet. An unsigned log never waits for its own
 * writer, as one person cannot both hand over and take over.
 */
const waitsFor = (log: Log, me: Person) =>
  onDuty.includes(me.id) && log.status === '1' && log.createName !== me.empName && !log.signList?.length
toDos.jjbPlanLogList = (world, me) =>
  logs(world)
    .filter(log => waitsFor(log, me))
    .map(({ id, dutyDate, createName }) => ({ id: id!, title: `${dutyDate} 交接班日志`, createName }))

const dutyTasks = ['跟踪泰泉I线021号塔吊车施工', '核对东山线故障测距', '配合通信光缆割接']
/**
 * Search text arrives URI-encoded. A missing text becomes '', which every name includes, so the
 * whole list is then found.
 */
const decoded = (text = '') => decodeURI(text)

export const answers: Answers = {
  'GET /jjbPlanLog/findJjbPlanLogList'({ workContents = '', currentPage, pageNum }, world, { user }) {
    const works = (log: Log) => [...(log.workInfo01List ?? []), ...(log.workInfo02List ?? [])]
    const rows = logs(world)
      .filter(log => works(log).some(work => work.workContent?.includes(workContents)))
      .map(({ id, status, dutyDate, createName }) => {
        return { id, status, dutyDate, createName, editFlag: createName === user?.empName ? '1' : '0' }
      })
    // `page` puts its result under `t`; this request wants the count beside the list, so the two
    // are taken apart.
    const { list, count } = page(rows, currentPage, pageNum).t
    return { t: list, count }
  },
  'GET /jjbPlanLog/checkAdd'(_asked, world, { user }) {
    if (!onDuty.includes(user!.id)) return no('您不是值班人员，不能添加交接班日志', '0')
    if (logs(world).some(log => log.dutyDate === getNowDate())) return no('今日的交接班日志已存在', '1')
    return { status: '1', flag: null, params: getNowDate() }
  },
  'GET /jjbPlanLog/jjbAppForm': ({ id, dutyDateStr }, world) => yes(id ? logOf(world, id) : begun(dutyDateStr), '1'),
  'GET /jjbPlanLog/findPlanLogDetail': ({ id }, world) => yes(logOf(world, id), '1'),
  'POST /jjbPlanLog/saveJjbPlanLog'(_asked, world, { json, user }) {
    if (!json.dutyDate || !['0', '1'].includes(json.status)) return no('保存失败，信息不完整')
    // The day is the key here, not the id: saving again for the same day changes the stored log
    // instead of adding a second.
    const earlier = logs(world).find(log => log.dutyDate === json.dutyDate)
    if (!earlier) logs(world).unshift({ ...json, id: world.newId(), createName: user!.empName })
    else if (earlier.createName === user!.empName && !earlier.signList?.length) Object.assign(earlier, json)
    else return no('保存失败，该日的日志不能修改')
    return yes(undefined, '1')
  },
  'POST /jjbPlanLog/jjbPlanLogReback'({ id, status }, world, { user }) {
    const log = logOf(world, id)
    // Only the writer takes a log back, and only while it is sent and unsigned. A missing log
    // fails the first test.
    if (log?.status !== '1' || log.createName !== user!.empName || log.signList?.length) return no('不能撤回', '1')
    log.status = status
    return yes()
  },
  'POST /jjbPlanLog/chooseLSWork'({ dutyDateStr, workContent: search }) {
    const tasks = dutyTasks.map((workContent, at) => ({
      id: `${dutyDateStr}-${at}`,
      taskTime: `1${at}:00`,
      workContent,
    }))
    return { status: '1', workDutyList: tasks.filter(task => task.workContent.includes(decoded(search))) }
  },
  'POST /jjbPlanLog/changeLineByDyAndCpm'({ lineName, pageNo, pageSize }, world) {
    const lines = world.lines.filter(line => line.name.includes(decoded(lineName)))
    return page(
      lines.map(line => ({ lineId: line.id, lineName: line.name })),
      pageNo,
      pageSize,
      '1',
    )
  },
  'POST /jjbPlanLog/changeTowerByLine'({ lineId, towerNo, pageNo, pageSize }, world) {
    const towers = world.towers.filter(tower => tower.lineId === lineId && tower.towerNo.includes(decoded(towerNo)))
    return page(
      towers.map(tower => ({ towerId: tower.id, towerNo: tower.towerNo })),
      pageNo,
      pageSize,
      '1',
    )
  },
  'POST /jjbPlanLog/signSave'(_asked, world, { json }) {
    const path = json.loginName && keepSign(world, json.base64Str)
    return path ? yes(path) : no('签名为空')
  },
  'GET /jjbPlanLog/savePlanLogSig'({ planLogId, userId, filePath }, world) {
    const log = logOf(world, planLogId)
    const me = world.person(userId)
    // The to-do may be out of date when the signature comes, so the rule is tested again; a second
    // signature is refused because `signList` is filled by then.
    if (!log || !me || !filePath || !waitsFor(log, me)) return no('该日志不需要您签名', '0')
    log.signList = [{ name: me.empName, filePath }]
    return yes('交接班已完成', '1')
  },
}
