/*
 * Guarding tasks for outside firms move through the steps of `steps`, and the answers read or
 * change one list of tasks. A task stores only its step; status, holder and possible ways out are
 * looked up from there, so they cannot disagree. The two task lists filter with `found`, and
 * `shown` turns a task into what goes out. Only `saveFlowAndActivity` moves a task on: it checks
 * the way and the holder, writes the history, changes the step and then tells the next holder.
 */
import { type Answers, no, page, yes } from '../answers'
import { fits } from '../ledger/crossings'
import { addMenus } from '../menus'
import { businessStates, filePush, sendPush } from '../messages/messages'
import { hoursAgo } from '../patrol/patrol'
import { within } from '../tasks/work'
import { dict, extendWorld, part, teams, type World } from '../world'
import { dayOf } from './store'

addMenus('蹲守看护', 1460, ['外委蹲守任务', 'yjDsTaskList'])
addMenus('蹲守管理', 1460, ['外委蹲守查询', 'yjDundianList'])
// The callback uses `tasks` and `steps`, constants declared further down, so it may run only after
// the module has loaded.
extendWorld(world => {
  // the section's engineer looks over the guarding of all stations
  world.person('u-sunhao')!.roles.push({ enname: 'yjdsshr', dataScope: '4' })
  // The first sample task stands at `sh`, the step that `u-sunhao` holds. Whoever reorders the
  // samples must keep a task at that step in front, or the message to him announces the wrong
  // work.
  const [waiting] = tasks(world)
  const about = { modulesId: 'm-sign', objectId: waiting.id, objectStatus: waiting.step }
  filePush(world, world.person('u-sunhao')!, {
    ...about,
    title: '蹲守任务待办理',
    content: `${waiting.name}的蹲守申请等待您审核`,
    urlApp: 'yjDsTaskDetail',
  })
  // The second message asks for a signature only. It leads to `saveSignaMes`, which notes who
  // signed and leaves the task at its step.
  filePush(world, world.person('u-wangfang')!, {
    ...about,
    title: '蹲守任务待签名',
    content: `请为${waiting.name}的蹲守安排签名确认`,
    urlApp: 'signaByMes',
  })
})

/** The way of a task: who holds each step, the ways out of it, and where they lead. */
const steps: Record<string, { name: string; holder?: string; status: string; ways: Record<string, string> }> = {
  sq: { name: '蹲守申请', holder: 'u-zhaolei', status: '0', ways: { 提交申请: 'sh' } },
  sh: { name: '专责审核', holder: 'u-sunhao', status: '0', ways: { 同意: 'dsz', 退回: 'sq' } },
  dsz: { name: '蹲守执行', holder: 'u-zhaolei', status: '2', ways: { 申请终结: 'zj' } },
  zj: { name: '终结审核', holder: 'u-wangfang', status: '2', ways: { 同意终结: 'end', 继续蹲守: 'dsz' } },
  end: { name: '已终结', status: '3', ways: {} },
}
/**
 * The values are those of `status` in `steps`; `shown` looks up the label by them.
 */
const statuses = dict('0:申请中', '1:未开始', '2:蹲守中', '3:已终结')
const firms = dict('f-1:泉城电力安装公司', 'f-2:岱东送变电公司')

interface Passed {
  activityName: string
  assigneeName: string
  endTime: string
  comment: string
}
/**
 * `step` is a key of `steps` and must stay one, since the lookups by it are not checked.
 */
interface Task {
  id: string
  name: string
  towerId: string
  stationId: string
  subcontract: string
  step: string
  dundianTime: string
  dundianEndTime: string
  signDistance: string
  /** The signature and the opinion of the current step. */
  image?: string
  remark?: string
  history: Passed[]
  /**
   * Ids of the people who signed from a message, apart from the signatures that move the task.
   */
  messageSignatures: string[]
}
/** The day so many days from now; a task begins and ends within one year. */
function thisYear(days: number) {
  const year = dayOf().slice(0, 4)
  // Sorting the three dates and taking the middle one keeps the day inside the year. On
  // 2026-01-03, five days back is 2025-12-29, which sorts first, so the result is 2026-01-01.
  return [`${year}-01-01`, dayOf(days), `${year}-12-31`].sort()[1]
}
const tasks = part(world => {
  // `from` and `to` are days from today, and the application in the history dates from the day
  // before `from`. An odd `at` gives the second firm, an even one the first.
  const task = (at: number, towerId: string, step: string, stationId: string, from: number, to: number): Task => ({
    id: `yjds-${at}`,
    name: `${world.tower(towerId)!.towerName}蹲守点`,
    towerId,
    stationId,
    step,
    subcontract: firms[at % 2].value,
    dundianTime: `${thisYear(from)} 08:00:00`,
    dundianEndTime: `${thisYear(to)} 18:00:00`,
    signDistance: '200',
    history: [
      {
        activityName: steps.sq.name,
        assigneeName: '赵磊',
        endTime: `${dayOf(from - 1)} 16:20:00`,
        comment: '提交申请',
      },
    ],
    messageSignatures: [],
  })
  return [
    task(1, 'l-qd-002', 'sh', 'o-1', -1, 10),
    task(2, 'l-qd-003', 'dsz', 'o-1', -5, 5),
    task(3, 'l-tq-150', 'zj', 'o-1', -8, 1),
    task(4, 'l-ds-010', 'dsz', 'o-2', -4, 6),
    task(5, 'l-ds-020', 'end', 'o-2', -20, -10),
  ]
})
const named = (items: { value: string; label: string }[], value: string) =>
  items.find(item => item.value === value)?.label
const stationName = (id: string) => Object.values(teams).find(team => team.id === id)?.name

/**
 * Takes the history, the signatures and the current opinion out of the row; the detail answer adds
 * what it needs of them itself. The step also goes out as `taskDefKey`, with its name as
 * `actName`.
 */
function shown(world: World, { history: _, messageSignatures: __, image: ___, remark: ____, ...task }: Task) {
  const tower = world.tower(task.towerId)!
  return {
    ...task,
    latitudeBd: tower.latitudeBaidu,
    longitudeBd: tower.longitudeBaidu,
    statusStr: named(statuses, steps[task.step].status),
    stationName: stationName(task.stationId),
    subcontractName: named(firms, task.subcontract),
    actName: steps[task.step].name,
    taskDefKey: task.step,
  }
}
/** Both lists are searched alike. */
function found(world: World, asked: Record<string, string>) {
  // Distance counts only when the flag is "2" and a latitude was sent; then the tower must be less
  // than 5000 metres away. Otherwise each task passes.
  const near = (task: Task) =>
    asked.dundianFlag !== '2' ||
    !asked.latitudeForUser ||
    world.metresTo(task.towerId, asked.latitudeForUser, asked.longitudeForUser) < 5000
  return tasks(world).filter(
    task =>
      near(task) &&
      fits(task, asked, 'id', 'stationId', 'subcontract') &&
      (!asked.status || steps[task.step].status === asked.status) &&
      within(task.dundianTime, asked.startDateStr, asked.endDateStr),
  )
}
const taskOf = (world: World, id: string) => tasks(world).find(task => task.id === id)

/**
 * Nothing is reported before the approval, so `sq` and `sh` give an empty list. Afterwards the
 * entries go back a day at a time, newest first: 1.5 hours ago, then 25.5, then 49.5.
 */
const patrols = (task: Task) =>
  task.step === 'sh' || task.step === 'sq'
    ? []
    : Array.from({ length: task.id === 'yjds-2' ? 14 : 3 }, (_, at) => ({
        id: `${task.id}-op-${at + 1}`,
        createDate: hoursAgo(24 * at + 1.5),
        userName: at % 2 ? '刘强' : '张军',
        position: `${task.name}附近`,
        remarks: at % 3 ? '现场正常' : '有吊车作业，已告知安全距离',
      }))

/** Guarding by outside firms, which goes through a workflow. */
export const answers: Answers = {
  'GET /fenraDundian/dundianList'(asked, world) {
    // List type "1" narrows the result to tasks whose present step the asking person holds.
    const rows = found(world, asked).filter(
      task => asked.dundianListType !== '1' || steps[task.step].holder === asked.current,
    )
    return page(
      rows.map(task => shown(world, task)),
      asked.pageNo,
      asked.pageSize,
      '1',
    )
  },
  'POST /fenraDundian/yjDundianList'(asked, world) {
    if (asked.doListType !== '7' || !asked.current) return no('没有查询权限')
    return page(
      found(world, asked).map(task => shown(world, task)),
      asked.pageNo,
      asked.pageSize,
    )
  },
  'GET /fenraDundian/loadMenu2'({ statuss = '0,1,2,3', stationId }, world) {
    // `statuss` is a list in one string, searched as text. That works while each status is a
    // single digit; a "12" would also match "1".
    const covered = tasks(world).filter(
      task => statuss.includes(steps[task.step].status) && (!stationId || task.stationId === stationId),
    )
    const stations = [...new Set(covered.map(task => task.stationId))]
    return yes(
      {
        stationList: stations.map(id => ({ id, name: stationName(id) })),
        subcontractList: firms.map(({ value: id, label: name }) => ({ id, name })),
        nameList: covered.map(({ id, name }) => ({ id, name })),
        empIdList: [],
        statusList: statuses.filter(statuse => statuss.includes(statuse.value)),
      },
      '1',
    )
  },
  'GET /fenraDundian/yjDsTaskDetail'({ id, current }, world) {
    const task = taskOf(world, id)
    if (!task || !world.person(current)) return no('没有该任务')
    const { towerNo, lineName } = world.tower(task.towerId)!
    const list = patrols(task)
    // `linelist` offers the ways out of the step to its holder and is empty for others. These
    // names come back as `comment` in `saveFlowAndActivity`, so they must stay the keys of `ways`.
    // The page holds three reports at most, while `count` gives the full number, 14 for `yjds-2`.
    return yes(
      {
        dundian: {
          ...shown(world, task),
          qavDundianFlowImagePath: task.image,
          qavDundianFlowRemark: task.remark,
        },
        dundianLineConfigList: [{ lineName, towerNos: towerNo }],
        histoicFlowList: task.history,
        nowNode: { activityName: steps[task.step].name },
        filePathList: ['img/photo.jpg'],
        linelist: steps[task.step].holder === current ? Object.keys(steps[task.step].ways).map(name => ({ name })) : [],
        opPage: { list: list.slice(0, 3), count: list.length },
      },
      '1',
    )
  },
  'POST /fenraDundian/updateDundian'({ id, dundianEndTimeStr, signDistance }, world) {
    const task = taskOf(world, id)
    if (!task || !dundianEndTimeStr) return no('参数不完整')
    Object.assign(task, { dundianEndTime: `${dundianEndTimeStr} 18:00:00`, signDistance })
    return { status: '1' }
  },
  'POST /fenraDundian/saveFlowAndActivity'(asked, world) {
    const task = taskOf(world, asked.id)
    const step = task && steps[task.step]
    // The comment is the name of the way taken: `同意` at `sh` leads to `dsz`, `退回` back to `sq`. A
    // name the step does not have gives undefined and is refused below.
    const next = step?.ways[asked.comment]
    if (!task || !next || step.holder !== asked.current) return no('当前环节不能提交')
    if (!asked.qavDundianFlowImagePath || !asked.dundianEndTimeStr) return no('缺少签名或终结时间')
    const me = world.person(asked.current)!
    const comment = [asked.comment, asked.qavDundianFlowRemark].filter(Boolean).join('：')
    const endTime = new Date().toLocaleString('sv')
    // Must name the step being left, which is why `step` was read before the task changes.
    task.history.push({ activityName: step.name, assigneeName: me.empName, endTime, comment })
    // The signature and opinion belong to the step just finished, so the next holder starts
    // without them.
    Object.assign(task, {
      step: next,
      dundianEndTime: `${asked.dundianEndTimeStr} 18:00:00`,
      signDistance: asked.signDistance,
      image: undefined,
      remark: undefined,
    })
    businessStates(world).set(task.id, next)
    // `end` has no holder; a message goes out only if a person is found.
    const holder = world.person(steps[next].holder ?? '')
    if (holder) {
      sendPush(world, holder, {
        modulesId: 'm-sign',
        title: '蹲守任务待办理',
        content: `${task.name}：${steps[next].name}`,
        objectId: task.id,
        objectStatus: next,
        urlApp: 'yjDsTaskDetail',
      })
    }
    return yes()
  },
  'POST /fenraDundian/getDundianById'({ id }, world) {
    const task = taskOf(world, id)
    return task ? yes(shown(world, task)) : no('没有该任务')
  },
  'POST /fenraDundian/saveSignaMes'(_, world, { json }) {
    const task = taskOf(world, json?.id)
    // The picture must be a PNG data URL with something after the comma. If `json` is missing,
    // this test fails first, so `json.userid` is not reached.
    if (!/^data:image\/png;base64,./.test(json?.base64Str ?? '') || !json.userid || !json.messageId || !task)
      return no('签名保存失败，请重新签名')
    task.messageSignatures.push(json.userid)
    return yes()
  },
  'POST /fenraDundian/yjDundianOpList'({ dundianId, pageNo, pageSize }, world) {
    const task = taskOf(world, dundianId)
    return task ? page(patrols(task), pageNo, pageSize, '1') : no('')
  },
  'POST /fenraDundian/yjDundianOpImg'({ opId, pageNo, pageSize }) {
    if (!opId) return no('')
    // The ids come from `opId` and the index, so they stay the same from one page request to the
    // next.
    const photos = Array.from({ length: 14 }, (_, at) => ({ id: `${opId}-${at}`, filepath: 'img/photo.jpg' }))
    return page(photos, pageNo, pageSize, '1')
  },
}
