/*
 * Keeps push messages, notification preferences and video-call records in memory and answers the
 * requests that read or change them. Both filePush and sendPush put a message at the front of one
 * shared list, which the inbox handlers filter by receiver, status and module. sendPush also
 * queues it under the receiver's login name, where the long-polling GET /push picks it up. A video
 * call is stored as a record first and then announced by such a push, with the record's id as
 * objectId. Other features note progress in businessStates, so that a message about finished
 * business can be recognised.
 */
import { getNowFormatDate } from '../../src/core/dates'
import { type Answers, no, openRequests, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type Person, type World } from '../world'

addMenus('我的工作', 210, ['我的消息', 'messageInform'], ['视频聊天', 'videoChat'])

/** One push message to one receiver. */
interface Push {
  id: string
  contentId: string
  pushId: string
  modulesId: string
  title: string
  content: string
  createDate: string
  /** The business record, and its state when the message was sent. */
  objectId: string
  objectStatus: string
  receive: string
  receiveType: string
  receiveStatus: '0' | '1' | '2'
  sendType: string
  urlApp: string
}
/**
 * A push is counted under a module only if its modulesId equals one of these ids; the code below
 * files under 'm-sign' and 'm-notice'. A push with another id would still count in unreadCount but
 * appear under no module.
 */
const modules = [
  { id: 'm-sign', name: '签名与审批' },
  { id: 'm-danger', name: '隐患与缺陷' },
  { id: 'm-notice', name: '通知公告' },
]

/**
 * Gives each person 18 messages, 90 minutes apart and newest first, so at = 2 is three hours old.
 * at % 6 === 5 holds for 5, 11 and 17, which leaves 15 unread. The object ids sign-1 to sign-18
 * repeat for each person, so a state noted for one of them counts for all its receivers.
 */
const box = part(world => {
  const pushes: Push[] = []
  const now = Date.now()
  for (const { id: receive } of world.people) {
    for (let at = 0; at < 18; at++) {
      pushes.push({
        ...blank(world, receive),
        modulesId: 'm-sign',
        title: '待签名提醒',
        content: `台账变更申请${at + 1}等待您签名`,
        createDate: getNowFormatDate(new Date(now - at * 5_400_000)),
        objectId: `sign-${at + 1}`,
        receiveStatus: at % 6 === 5 ? '1' : '0',
      })
    }
  }
  return { pushes, waiting: new Map<string, () => void>(), undelivered: new Map<string, Push[]>() }
})
/**
 * Callers spread this first, so that their own fields win over these defaults. It is a const
 * declared below box, whose callback therefore must not run before the module has loaded.
 */
const blank = (world: World, receive: string): Push => ({
  id: world.newId(),
  contentId: world.newId(),
  pushId: world.newId(),
  modulesId: 'm-notice',
  title: '',
  content: '',
  createDate: getNowFormatDate(),
  objectId: '',
  objectStatus: '1',
  receive,
  receiveType: '1',
  receiveStatus: '0',
  sendType: '01',
  urlApp: 'signList',
})

/** Where business records stand by now, by their id; a feature notes here what it has moved on since a message went out. */
export const businessStates = part(() => new Map<string, string>())
export const unreadCount = (world: World, userId: string) =>
  box(world).pushes.filter(push => push.receive === userId && push.receiveStatus === '0').length

/** Puts a message among those that a person has; it went out before anybody listened. */
export function filePush(world: World, to: Person, message: Partial<Push>) {
  const push = { ...blank(world, to.id), ...message }
  // Adding at the front keeps the list newest first; the paged list slices it without sorting.
  box(world).pushes.unshift(push)
  return push
}
/** Sends a person a push message; a client that listens gets it at once. `urlApp` names the screen it opens. */
export function sendPush(world: World, to: Person, message: Partial<Push>) {
  // Both maps are keyed by login name, while the stored push carries the person's id. The queue
  // holds the same object as the box, so a status changed before delivery is delivered as changed.
  const { waiting, undelivered } = box(world)
  const push = filePush(world, to, message)
  undelivered.set(to.loginName, [...(undelivered.get(to.loginName) ?? []), push])
  // Wakes the request that registered last. If that one has been answered already, its resolve
  // does nothing and the message stays queued until the next GET /push, which then returns without
  // waiting.
  waiting.get(to.loginName)?.()
  return push
}

interface CallRecord {
  id: string
  formUser: string
  toUser: string
  status: string
}
const calls = part(() => new Map<string, CallRecord>())

const preferences = part(world => {
  const group = (id: string, ...items: [code: string, name: string][]) =>
    items.map(([code, name]) => ({ groupId: id, code, name, value: 1 }))
  // A function, because saving a setting changes its item in place: with one shared list, one
  // person's choice would become everybody's.
  const fresh = () => [
    group('1', ['ZDTX', '震动提醒'], ['YYTZTX', '语音播报']),
    group('2', ['SPXX', '审批消息'], ['YHXX', '隐患与缺陷消息'], ['GJXX', '监拍告警消息'], ['GGXX', '通知公告']),
  ]
  return new Map(world.people.map(({ id }) => [id, fresh()]))
})

openRequests('GET /push', 'GET /push/send')
/** Push messages, notification preferences and video calls. */
export const answers: Answers = {
  'POST /fenraDundian/statusContrast': ({ objectId, objectStatus }, world) =>
    (businessStates(world).get(objectId) ?? objectStatus) === objectStatus
      ? { status: '1' }
      : no('该业务已处理，无需再次办理', '0'),
  'POST /updateSysPushSendRefStatus': ({ id, receiveStatus }, world) => {
    const push = box(world).pushes.find(one => one.id === id)
    if (!push) return no('没有这条消息')
    push.receiveStatus = receiveStatus as Push['receiveStatus']
    return { status: '1' }
  },
  'POST /findSysPushSendRefList': ({ receive, receiveStatus, modulesId, currentPage, pageNum }, world) => {
    const rows = box(world).pushes.filter(
      push =>
        push.receive === receive &&
        (!receiveStatus || push.receiveStatus === receiveStatus) &&
        (!modulesId || push.modulesId === modulesId),
    )
    // Pages count from 1: page 2 with a size of 10 takes rows 10 to 19.
    const size = Number(pageNum)
    return yes(rows.slice((Number(currentPage) - 1) * size, Number(currentPage) * size), '1')
  },
  'POST /findSysPushMoudlesList': ({ receive }, world) =>
    yes(
      modules.map(module => {
        const all = box(world).pushes.filter(push => push.receive === receive && push.modulesId === module.id)
        return { ...module, count: all.filter(push => push.receiveStatus === '0').length }
      }),
      '1',
    ),
  'POST /bas/readAllAction': (_params, world, { user }) => {
    for (const push of box(world).pushes) {
      if (push.receive === user!.id && push.receiveStatus === '0') push.receiveStatus = '1'
    }
    return 'ok'
  },
  'POST /sys/findSysUserSettingList': ({ userId }, world) => yes(preferences(world).get(userId), '1'),
  'POST /sys/saveSysUserSetting': ({ userId, groupId, code, value }, world) => {
    const groups = preferences(world).get(userId) ?? []
    // flat() makes a new array but keeps the item objects, so the assignment below reaches the
    // stored preference. An unknown user or code changes nothing and still gets status '1'.
    const item = groups.flat().find(one => one.groupId === groupId && one.code === code)
    if (item) item.value = Number(value)
    return { status: '1' }
  },

  'POST /im/findOffice': ({ companyId }, world) => {
    const people = world.people.filter(person => person.companyId === companyId)
    // The map keeps one office per id, however many of its people were found.
    return yes([...new Map(people.map(({ office }) => [office.id, office])).values()], '1')
  },
  'POST /im/findEmpByOffice': ({ officeId, userId }, world) =>
    yes(
      world.people
        .filter(person => person.office.id === officeId && person.id !== userId)
        .map(({ id, empName, positionName }) => ({ id, empName, positionName })),
      '1',
    ),
  'GET /im/saveIMRecord': ({ formUser, toUser }, world) => {
    const call: CallRecord = { id: world.newId(), formUser, toUser, status: '1' }
    calls(world).set(call.id, call)
    // Both ids must belong to people of this world. The push carries the call's id as objectId,
    // with which the callee can fetch and update the same record.
    const [from, to] = [world.person(formUser)!, world.person(toUser)!]
    sendPush(world, to, {
      title: '视频通话',
      content: `${from.empName}邀请您视频通话`,
      objectId: call.id,
      urlApp: 'videoChat',
    })
    return yes(call, '1')
  },
  'POST /im/getSysImRecord': ({ id }, world) => yes(calls(world).get(id), '1'),
  'POST /im/updateIMRecord': ({ id, status }, world) => {
    const call = calls(world).get(id)
    if (call) call.status = status
    return { status: '1' }
  },
}
export const otherAnswers: Answers = {
  /** The push server: holds the request until there is a message for that name, or for a while. */
  'GET /push': async ({ name }, world) => {
    const { waiting, undelivered } = box(world)
    if (!undelivered.has(name)) {
      const isLatest = await new Promise<boolean>(resolve => {
        // A request counts as the latest if no newer one for the same name has replaced its wake
        // by the time it is woken. A replaced request is no longer reached by sendPush, so its own
        // timer ends it after 25 seconds with an empty list. unref keeps that timer from holding
        // the Node process open.
        const wake = () => resolve(waiting.get(name) === wake)
        waiting.set(name, wake)
        setTimeout(wake, 25_000).unref()
      })
      // the page was loaded anew, or his other phone listens. Woken at once, two phones would take turns without end
      if (!isLatest) return []
    }
    // The latest request gets here on its timeout too, with nothing queued, and answers an empty
    // list. Reading and deleting happen without an await between them, so no push can slip in and
    // be lost.
    const got = undelivered.get(name) ?? []
    undelivered.delete(name)
    return got
  },
  /** To try it by hand: /push/send?to=liwei */
  'GET /push/send': ({ to, ...message }, world) => {
    const person = world.people.find(one => one.loginName === to)
    if (!person) return no('没有这个人')
    return yes(sendPush(world, person, { title: '待签名提醒', content: '台账变更申请等待您签名', ...message }).id)
  },
}
