/*
 * Passes chat messages between people over a WebSocket, and answers the requests around them:
 * contacts, history, friendships, groups and the address book. Both sides share the state in
 * `chat(world)`. A message that arrives on a socket is added to `sent`, goes to the open sockets
 * of its addressees, and waits in `missed` for those who have none. The client fetches what waits
 * with one request and strikes it off with another. Friendships and group memberships begin as
 * entries in `requests`, and take effect when the addressee agrees.
 */
import type { Server } from 'node:http'
import { type WebSocket, WebSocketServer } from 'ws'
import { getNowFormatDate } from '../../src/core/dates'
import { cmd, decodeBody, decodeModel, encodeBody, encodeModel, type Model } from '../../src/modules/chat/frames'
import { partsOf } from '../../src/modules/chat/markup'
import { type Answers, type Handler, yes } from '../answers'
import { addMenus } from '../menus'
import { record } from '../session/session'
import { keepUpload } from '../session/uploads'
import { part, type Person, type World } from '../world'

addMenus('我的工作', 230, ['即时通讯', 'newJstx'], ['通讯录', 'addressBook'])

interface Sent {
  from: string
  type: 'friend' | 'group'
  /** A person or a group. */
  to: string
  content: string
  timestamp: string
}
interface Group {
  id: string
  groupname: string
  /**
   * Grows when somebody accepts an invitation; `passOn` reads it anew for each message.
   */
  members: string[]
}
/** A request for friendship (1), or an invitation into a group (2); status "1" agreed, "2" refused. */
interface Request {
  id: string
  type: '1' | '2'
  from: string
  to: string
  /**
   * The very object that stands in `groups`, not a copy: whoever is added to its members here is a
   * member there.
   */
  group?: Group
  remark: string
  applyTime: string
  /**
   * "0" is still waiting for an answer.
   */
  status: '0' | '1' | '2'
}

/** Who is whose friend, the groups, and what has been written. */
const chat = part(() => {
  const content = '明早七点班组门口集合，记得带望远镜'
  const first: Sent = { from: 'u-wangfang', type: 'friend', to: 'u-liwei', content, timestamp: getNowFormatDate() }
  return {
    friends: [
      ['u-liwei', 'u-wangfang'],
      ['u-liwei', 'u-sunhao'],
      ['u-wangfang', 'u-zhaolei'],
      ['u-wangfang', 'u-sunhao'],
      ['u-sunhao', 'u-liuyang'],
      ['u-liuyang', 'u-gaolin'],
    ],
    groups: [
      { id: 'g-tq', groupname: '泰泉线特巡群', members: ['u-liwei', 'u-wangfang', 'u-zhaolei', 'u-sunhao'] },
    ] as Group[],
    requests: [
      request('a-1', 'u-chenfei', 'u-liwei', '无人机班陈飞，配合泰泉线精细化巡视'),
      request('a-2', 'u-zhouqiang', 'u-wangfang', ''),
    ],
    sent: [first],
    /** What people have not seen yet, by their ids. */
    missed: new Map([['u-liwei', [first]]]),
    /** Sound files by the names of their voice messages. */
    voices: new Map<string, string>(),
    open: new Map<WebSocket, string>(),
  }
})
/**
 * The type follows from the group: with one it is an invitation, without one a request for
 * friendship.
 */
function request(id: string, from: string, to: string, remark: string, group?: Group): Request {
  return { id, type: group ? '2' : '1', from, to, remark, group, applyTime: getNowFormatDate(), status: '0' }
}

/**
 * A pair has no direction: the person may stand first or second in it, and the other one is the
 * friend.
 */
const friendsOf = (world: World, id: string) =>
  chat(world).friends.flatMap(pair => (pair.includes(id) ? world.person(pair.find(one => one !== id)!)! : []))
const named = ({ id, empName: name }: Pick<Person, 'id' | 'empName'>) => ({ id, name })
const contact = ({ id, empName: username, photo }: Person, origin: string) => ({
  id,
  username,
  avatar: photo && `${origin}/static${photo}`,
})

// ---- the connection --------------------------------------------------------------------------------------------

/** The instant-messaging server: it passes messages on, keeps them for those who are away, and says who is there. */
export function serveChat(server: Server, world: World) {
  const { open, groups, missed, sent, voices } = chat(world)
  // Somebody with several connections gets the frame on each of them. Ids without a connection are
  // passed over silently.
  const tell = (to: string[], frame: Partial<Model>) => {
    for (const [socket, id] of open) if (to.includes(id)) socket.send(encodeModel(frame))
  }
  // Lists connections rather than people, so an id occurs twice if that person is connected twice.
  const othersOnline = (id: string) => [...open.values()].filter(one => one !== id)

  function passOn({ sender, receiver, groupid, content }: Model) {
    const body = decodeBody(content)
    const timestamp = getNowFormatDate()
    const type = groupid ? 'group' : 'friend'
    // Only `content` is kept and passed on. For a group, `to` is the group's id, by which the
    // history finds the message.
    const message: Sent = { from: sender, type, to: groupid || receiver, content: body.content, timestamp }
    sent.push(message)
    // The sound file of a voice message comes in `pcContent`, which the addressees don't get. They
    // ask for it by the name in the markup, through `playAmr`.
    for (const one of partsOf(body.content)) if (one.kind === 'voice') voices.set(one.name, body.pcContent)
    // An unknown group has no members: the message is kept in `sent`, but reaches nobody.
    const members = groupid ? (groups.find(group => group.id === groupid)?.members ?? []) : [receiver]
    const addressees = members.filter(id => id !== sender)
    tell(addressees, { cmd: cmd.message, sender, groupid, timestamp, content: encodeBody({ content: body.content }) })
    const online = othersOnline(sender)
    // A new array takes the place of the old one, with the message at its end; `readUp` counts
    // from the front and relies on this order.
    for (const id of addressees) if (!online.includes(id)) missed.set(id, [...(missed.get(id) ?? []), message])
  }

  new WebSocketServer({ server, path: '/im' }).on('connection', socket => {
    let alive = true
    // A connection has one interval to show a sign of life. If it stays silent from the start, the
    // heartbeat goes out after 20 seconds and the connection is ended after 40. That leads to
    // `close`, which stops the timer.
    const heartbeat = setInterval(() => {
      if (!alive) return socket.terminate()
      alive = false
      socket.send(encodeModel({ cmd: cmd.heartbeat }))
    }, 20_000)
    socket.on('message', (data: Buffer) => {
      const frame = decodeModel(data)
      // Any frame is a sign of life, not only the answer to a heartbeat.
      alive = true
      if (frame.cmd === cmd.login) {
        open.set(socket, frame.sender)
        // Presence goes both ways: the others learn of the newcomer, and the newcomer gets one
        // frame for each connection of the others.
        const online = othersOnline(frame.sender)
        tell(online, { cmd: cmd.online, sender: frame.sender })
        for (const sender of online) socket.send(encodeModel({ cmd: cmd.online, sender }))
      }
      if (frame.cmd === cmd.message) passOn(frame)
    })
    socket.on('close', () => {
      clearInterval(heartbeat)
      // The id has to be read before the entry is deleted, and the deletion has to come before the
      // check below, which would otherwise find this very connection. The others hear "offline"
      // only when the person's last connection is gone; a socket without a login tells nobody.
      const id = open.get(socket)
      open.delete(socket)
      if (id && ![...open.values()].includes(id)) tell(othersOnline(id), { cmd: cmd.offline, sender: id })
    })
  })
}

// ---- the requests ----------------------------------------------------------------------------------------------

const missedOf =
  (type: Sent['type']): Handler =>
  ({ userId }, world, { origin }) =>
    (chat(world).missed.get(userId) ?? [])
      .filter(message => message.type === type)
      .map(({ from, to, content, timestamp: sendTime }) => {
        const { username, avatar } = contact(world.person(from)!, origin)
        // Messages of a group are sorted by the group, those of friends by their sender, so the
        // two kinds carry different keys.
        const whose = type === 'group' ? { fromUserName: username, groupId: to } : { username, fromUserId: from }
        return { ...whose, avatar, content, sendTime }
      })
const readUp =
  (type: Sent['type']): Handler =>
  ({ userId, count }, world) => {
    const { missed } = chat(world)
    const all = missed.get(userId) ?? []
    // Strikes off the oldest `count` messages of this type, so that what came in after the client
    // fetched its list stays. With friend, group, friend waiting, a count of 1 for friends leaves
    // the last two. Without a usable number nothing is struck off.
    const read = all.filter(message => message.type === type).slice(0, Number(count))
    missed.set(
      userId,
      all.filter(message => !read.includes(message)),
    )
    return 'ok'
  }
const staff = (world: World, deptId?: string) => world.people.filter(person => person.office.id === deptId).map(record)
/**
 * Offices are known only through their people. The map keeps one entry per id, in the order of
 * first appearance.
 */
const officesOf = (world: World) => [...new Map(world.people.map(person => [person.office.id, person.office])).values()]

/** Chat, its contacts, and the address book. */
export const answers: Answers = {
  'POST /user/getInitList': ({ id }, world, { origin }) => {
    const friends = friendsOf(world, id)
    return {
      t: {
        mine: contact(world.person(id)!, origin),
        friend: officesOf(world)
          .map(({ id: at, name }) => ({
            groupname: name,
            list: friends.filter(friend => friend.office.id === at).map(friend => contact(friend, origin)),
          }))
          .filter(group => group.list.length),
        group: chat(world)
          .groups.filter(group => group.members.includes(id))
          .map(group => ({ id: group.id, groupname: group.groupname, avatar: '' })),
      },
    }
  },
  'POST /user/getOffLineMsg': missedOf('friend'),
  'POST /user/readOffLineMsg': readUp('friend'),
  'POST /user/getGroupOffLineMsg': missedOf('group'),
  'POST /user/readGroupOffLineMsg': readUp('group'),
  'GET /im/getHistoryMessage': ({ type, id }, world, { user }) =>
    chat(world)
      .sent.filter(one => one.type === type && (type === 'group' ? one.to === id : between(one, id, user!.id)))
      .map(({ from, content, timestamp }) => {
        const { empName: username, photo: avatar } = world.person(from)!
        return { id: from, username, avatar, timestamp, content }
      }),

  'GET /im/getAllOffice': ({ companyId }, world, { user }) =>
    yes(
      officesOf(world).map(({ id, name }) => ({
        name,
        userList: staff(world, id)
          .filter(person => person.companyId === companyId && person.id !== user!.id)
          .map(named),
      })),
      '1',
    ),
  'GET /im/msgbox': (_params, world, { user }) => {
    const all = chat(world).requests.map(one => ({
      ...one,
      fromUser: named(world.person(one.from)!),
      toUser: named(world.person(one.to)!),
      groupId: one.group?.id,
      groupName: one.group?.groupname,
    }))
    // Whoever is asked sees what is still open; whoever asked sees what has been decided. The
    // lists ending in 1 hold the latter.
    const waiting = all.filter(one => one.to === user!.id && one.status === '0')
    const decided = all.filter(one => one.from === user!.id && one.status !== '0')
    return {
      applyList: waiting.filter(one => one.type === '1'),
      groupApplyList: waiting.filter(one => one.type === '2'),
      applyList1: decided.filter(one => one.type === '1'),
      groupApplyList1: decided.filter(one => one.type === '2'),
    }
  },
  'POST /im/apply': ({ fromUserId, toUserId, remarks }, world) => {
    const { requests } = chat(world)
    const waits = (from: string, to: string) =>
      requests.some(one => one.type === '1' && one.from === from && one.to === to && one.status === '0')
    // The answers are codes: "0" already friends, "1" asked before and still waiting, "2" the
    // other one has asked already, "3" the request is made. A refused request no longer waits, so
    // it can be made again.
    if (friendsOf(world, fromUserId).some(one => one.id === toUserId)) return '0'
    if (waits(fromUserId, toUserId)) return '1'
    if (waits(toUserId, fromUserId)) return '2'
    requests.push(request(world.newId(), fromUserId, toUserId, remarks))
    return '3'
  },
  'GET /im/agree': ({ id, status }, world, { user, origin }) => {
    const { requests, friends } = chat(world)
    // Only the addressee can answer, and only once: after that the status is no longer "0" and
    // nothing is found.
    const asked = requests.find(one => one.id === id && one.to === user!.id && one.status === '0')
    if (!asked) return null
    // Whatever is not "1" counts as a refusal.
    asked.status = status === '1' ? '1' : '2'
    if (status !== '1') return null
    if (asked.group) {
      asked.group.members.push(asked.to)
      return { id: asked.group.id, groupname: asked.group.groupname, avatar: '' }
    }
    friends.push([asked.from, asked.to])
    return contact(world.person(asked.from)!, origin)
  },
  /** The friends of whoever makes a group are invited into it. */
  'POST /im/snsGroupSave': ({ userId, groupname }, world) => {
    // Starts with its founder alone. The same object goes into the invitations, so agreeing to one
    // adds the member to this group.
    const group = { id: world.newId(), groupname, members: [userId] }
    chat(world).groups.push(group)
    for (const { id } of friendsOf(world, userId))
      chat(world).requests.push(request(world.newId(), userId, id, '', group))
    return 'ok'
  },

  'POST /user/audioRecorderUploadIM': (_params, world, call) => yes({ voiceSrc: keepUpload(world, call, 'voice') }),
  'POST /user/playAmr': ({ messageName }, world, { origin }) => ({
    t: { baseStr: `${origin}/static${chat(world).voices.get(messageName)}` },
  }),

  'GET /user/getAddressBookByCompanyId': (_params, world, { user }) => {
    const officeList = officesOf(world)
    // Tells the client which office to show first; only its staff come along, those of another are
    // asked for by `refreshUserByDeptId`.
    const index = officeList.findIndex(one => one.id === user!.office.id)
    return { officeList, index, sysEmpList: staff(world, user!.office.id) }
  },
  'GET /user/refreshUserByDeptId': ({ deptId }, world) => ({ sysEmpList: staff(world, deptId) }),
}
/**
 * Either direction counts, so both people see the same history.
 */
const between = ({ from, to }: Sent, one: string, other: string) =>
  (from === one && to === other) || (from === other && to === one)
export const otherAnswers: Answers = {
  // the real server's answer has this backslash, too
  'POST /QAV/upload/uploadFile': (_params, world, call) =>
    `{"code":0,"msg":"","data":{"src":"\\${call.origin}/static${keepUpload(world, call, 'chat')}"}}`,
}
