/*
 * Carries leave applications from a blank form to a decision. Opening a form creates an
 * application in `opened`, and the first save or upload moves it into `leaves`. Each submission or
 * decision sets the state, adds a step to `history`, names who is next in `userIds` and changes
 * `taskId`. The state and `userIds` together determine who may act.
 */
import { getNowFormatDate } from '../../src/core/dates'
import { type Answers, no, page, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { dict, part, type Person, type World } from '../world'

addMenus('员工服务', 1680, ['请假申请', 'rsApplyList'])
addMenus('员工管理', 1680, ['请假审批', 'rsApplyList'])

const applyTypeList = dict('1:年休假', '2:事假', '3:病假', '4:婚假')
const applyStateList = dict('01:审批中', '02:已通过', '04:已撤回', '05:已驳回')

interface Leave {
  id: string
  userId: string
  applyType: string
  applyStart: string
  applyEnd: string
  applyDays: string
  applyReason: string
  /**
   * Missing until the application is first submitted; `withApplicant` treats that like a withdrawn
   * or rejected one.
   */
  applyState?: string
  /** Who can decide now, and on which task. */
  userIds: string[]
  /**
   * Replaced at each submission, decision and withdrawal, so a form loaded before that is refused
   * when saved.
   */
  taskId: string
  /**
   * Steps from old to new. `isInTab` finds past decisions by `activityName`, so its wording must
   * match what `rsApplySave` writes.
   */
  history: { activityName: string; assigneeId: string; assigneeName: string; endTime: string; comment: string }[]
  fileList: string[]
}
const blank = (id: string, userId: string): Leave => ({
  id,
  userId,
  applyType: '',
  applyStart: '',
  applyEnd: '',
  applyDays: '',
  applyReason: '',
  userIds: [],
  taskId: `task-${id}`,
  history: [],
  fileList: [],
})
/**
 * `more` is spread last so that it can replace the defaults, as the rejected `leave-2` does with
 * its state '05'.
 */
const filed = (id: string, userId: string, name: string, more: Partial<Leave>): Leave => ({
  ...blank(id, userId),
  applyState: '01',
  history: [
    { activityName: '提交申请', assigneeId: userId, assigneeName: name, endTime: '2026-12-24 08:30', comment: '' },
  ],
  ...more,
})
export const leaves = part((): Leave[] => [
  filed('leave-1', 'u-liwei', '李伟', {
    applyType: '1',
    applyStart: '2027-01-04',
    applyEnd: '2027-01-08',
    applyDays: '5',
    applyReason: '回家探亲',
    userIds: ['u-wangfang'],
  }),
  filed('leave-3', 'u-liwei', '李伟', {
    applyType: '3',
    applyStart: '2026-12-29',
    applyEnd: '2026-12-30',
    applyDays: '2',
    applyReason: '复查膝盖',
    userIds: ['u-wangfang'],
  }),
  filed('leave-2', 'u-wangfang', '王芳', {
    applyType: '2',
    applyStart: '2026-12-28',
    applyEnd: '2026-12-28',
    applyDays: '1',
    applyReason: '办理证件',
    applyState: '05',
  }),
])

/** New applications that were opened and never saved: no list shows them. */
const opened = new WeakMap<World, Leave[]>()
/**
 * After `keep` the same object lies in both places, so it doesn't matter which one finds it. An
 * application that was only opened is found through `opened` alone.
 */
function found(world: World, id: string) {
  const fresh = opened.get(world)?.find(one => one.id === id)
  return leaves(world).find(leave => leave.id === id) ?? fresh
}
/**
 * Compares by identity, so a second call for the same application changes nothing.
 */
function keep(world: World, leave: Leave) {
  if (!leaves(world).includes(leave)) leaves(world).unshift(leave)
}

const people = (world: World, fits: (one: Person) => boolean) =>
  world.people.filter(fits).map(({ id, empName }) => ({ id, name: empName }))
const has = (one: Person, ...roles: string[]) => one.roles.some(({ enname }) => roles.includes(enname))
/** An applicant turns to his team's leader; long leave, and that of a leader, is the section's to decide. */
function candidates(world: World, leave: Leave, user: Person) {
  const section = people(world, one => has(one, 'yjzjsy', 'yjzmanager'))
  // For somebody else's leave, a 'yjzzr' gets the section when it lasts more than three days: 5
  // days give the section's people, 3 days an empty list. With nobody next, an approval is final.
  if (user.id !== leave.userId) return has(user, 'yjzzr') && Number(leave.applyDays) > 3 ? section : []
  // The applicant is left out of his own choice, so the only leader of a team gets the section
  // instead.
  const leaders = people(world, one => has(one, 'yjzzr') && one.deptId === user.deptId && one.id !== user.id)
  return leaders.length ? leaders : section
}
const waitsFor = (leave: Leave, userId: string) => leave.applyState === '01' && leave.userIds.includes(userId)
const withApplicant = ({ applyState }: Leave) => !applyState || applyState === '04' || applyState === '05'
const labelIn = (items: typeof applyTypeList, value?: string) => items.find(item => item.value === value)?.label

/**
 * History, deciders and files are kept out of list rows; the form sends history and files beside
 * the record. The names added here are also what the list filters search.
 */
function shown(world: World, { history: _, userIds: __, fileList: ___, ...leave }: Leave) {
  const person = world.person(leave.userId)!
  return {
    ...leave,
    applyTypeStr: labelIn(applyTypeList, leave.applyType),
    applyPersonName: person.empName,
    depName: person.deptName,
    taskDefKeyBackFlag: leave.applyState === '01' ? 'apply' : '',
  }
}
const now = () => getNowFormatDate().slice(0, 16)
/** "2" what the user has to decide, "3" what he has decided, else his own leave. */
function isInTab(leave: Leave, tab: string, userId: string) {
  if (tab === '2') return waitsFor(leave, userId)
  if (tab === '3') return leave.history.some(step => step.activityName === '审批' && step.assigneeId === userId)
  return leave.userId === userId
}

export const answers: Answers = {
  'POST /olvuApplyApp/loadMenu': () => yes({ applyStateList, applyTypeList }),
  'POST /olvuApplyApp/rsApplyList': (asked, world, { user }) => {
    const { listType, applyType, applyState, applyPersonName = '', depName = '' } = asked
    // The tab is applied to the stored leave, which still has its history and deciders, and the
    // other filters to the shown row, which has the names. Paging comes last so that it covers
    // only matching rows.
    const rows = leaves(world)
      .filter(leave => isInTab(leave, listType, user!.id))
      .map(leave => shown(world, leave))
      .filter(
        one =>
          (!applyType || one.applyType === applyType) &&
          (!applyState || one.applyState === applyState) &&
          one.applyPersonName.includes(applyPersonName) &&
          one.depName.includes(depName),
      )
    return page(rows, asked.pageNo, asked.pageSize)
  },
  'POST /olvuApplyApp/rsApplyForm': ({ id }, world, { user }) => {
    const known = found(world, id)
    // An id that finds nothing is an error, while a request without one begins a new application.
    if (id && !known) return no('该申请已删除')
    const leave = known ?? blank(world.newId(), user!.id)
    // a new one gets its id at once, so that files can be added to it
    if (!known) opened.set(world, [...(opened.get(world) ?? []), leave])
    const own = leave.userId === user!.id
    const olvuApply = {
      ...shown(world, leave),
      isShowApplyPeraion: own,
      ...(own && withApplicant(leave) && { whetherModifiedForm: true }),
      ...(waitsFor(leave, user!.id) && { needSigna: 'need' }),
      receiveStatus: (own && withApplicant(leave)) || waitsFor(leave, user!.id) ? '1' : '2',
    }
    const { history: histoicFlowList, fileList } = leave
    return yes({ olvuApply, histoicFlowList, applyTypeList, userList: candidates(world, leave, user!), fileList })
  },
  'POST /olvuApplyApp/rsApplySave': (asked, world, { user }) => {
    const { id, userIds, comment, infoFlowImagePath, infoFlowRemark, taskId } = asked
    const leave = found(world, id)
    // With one application open in two windows, the first save changes `taskId` and the second is
    // turned away here.
    if (!leave || leave.taskId !== taskId) return no('该申请已处理')
    const step = { assigneeId: user!.id, assigneeName: user!.empName, endTime: now() }
    const next = userIds ? userIds.split(',') : []
    // The applicant submits or resubmits as long as the leave is with him; in all other cases the
    // request is a decision, which needs `waitsFor`.
    if (leave.userId === user!.id && withApplicant(leave)) {
      const { applyType, applyStart, applyEnd, applyDays, applyReason = '' } = asked
      if (!applyType || !applyStart || !applyEnd || !Number(applyDays) || !next.length) return no('申请内容不完整')
      Object.assign(leave, { applyType, applyStart, applyEnd, applyDays, applyReason, applyState: '01' })
      leave.history.push({ activityName: '提交申请', ...step, comment: '' })
      keep(world, leave)
    } else {
      if (!waitsFor(leave, user!.id)) return no('该申请已处理')
      if (!comment || !infoFlowImagePath) return no('缺少审批意见或签名')
      const passed = next.length ? '01' : '02'
      // A rejection gives '05' even if further people were named. Otherwise the leave stays at
      // '01' while somebody is next and becomes '02' when nobody is.
      leave.applyState = comment === '驳回' ? '05' : passed
      const words = [comment, infoFlowRemark].filter(Boolean).join('：')
      leave.history.push({ activityName: '审批', ...step, comment: words })
    }
    // Runs for both branches: the people named take over, and the new task id makes the form just
    // used stale.
    Object.assign(leave, { userIds: next, taskId: world.newId() })
    return yes()
  },
  'POST /olvuApplyApp/backTask': ({ id, taskDefKeyBackFlag }, world, { user }) => {
    const leave = leaves(world).find(one => one.id === id && one.userId === user!.id)
    if (leave?.applyState !== '01' || !taskDefKeyBackFlag) return no('该申请已审批，不能撤回')
    // `userIds` can stay as it is, since `waitsFor` also demands state '01'.
    Object.assign(leave, { applyState: '04', taskId: world.newId() })
    return yes()
  },
  'POST /olvuApplyApp/deleteApply': ({ id }, world, { user }) => {
    // Ownership and state are part of the search, so a foreign, unknown or pending application
    // gives -1.
    const at = leaves(world).findIndex(leave => leave.id === id && leave.userId === user!.id && withApplicant(leave))
    if (at < 0) return no('审批中的申请不能删除')
    leaves(world).splice(at, 1)
    return yes()
  },
  'POST /Image/upload': replacing(({ type, id }, world, call, replaced) => {
    if (type !== 'olvuApply') return replaced()
    const leave = found(world, id)
    if (leave?.userId !== call.user!.id) return no('上传失败，申请不存在')
    // A file makes a new application permanent: it appears in the applicant's list even before it
    // is submitted.
    keep(world, leave)
    const path = keepUpload(world, call, type)
    leave.fileList.push(path)
    return path
  }),
}
