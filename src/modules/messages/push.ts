import { context, onLogout } from '@/core/context'
import { deploymentReady } from '@/core/deployments'
import { confirm, feedback, loading, showToastTop, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto, gotoNamed, leave, type OpenScreen, stack } from '@/core/screens'
import { hasState } from '@/core/screenTable'
import { onSession } from '@/core/start'
import { isRecord } from '@/kit/form/compare'
import { push } from '@/plugins/push'
import { phone } from '@/plugins/phone'
import { callState, openVideoIM } from './videoCall'

/** One push message to this user, about one business record. */
export interface SysPushSendRef {
  id: string
  contentId: string
  pushId: string
  /** The business record, and its workflow state when the message was sent. */
  objectId: string
  objectStatus: string
  receive: string
  receiveType: string
  /** "0" unread, "1" read, "2" the business has been dealt with. */
  receiveStatus: string | number
  /** "02" is a notice to a group, which nobody has to act on. */
  sendType: string
  /** The screen that handles the message. */
  urlApp: string
  title?: string
  content?: string
  createDate?: string
  /** A picture on the static file server. */
  filepath?: string
}

/**
 * The push channel hands the record over as it is or as JSON text. The business goes by its id alone: a screen would take a
 * whole record for a row of its list, and the user would sign or decide what the sender has written there.
 */
function readRecord(data: unknown): SysPushSendRef | undefined {
  try {
    const record = typeof data === 'string' ? JSON.parse(data) : data
    return record?.id && record.urlApp && !isRecord(record.objectId) ? record : undefined
  } catch {
    return
  }
}
export const isUnread = ({ receiveStatus }: SysPushSendRef) => !['1', '2'].includes(String(receiveStatus))

/** Tells the server that an unread message has been read ("1"), or that its business has been dealt with ("2"). */
export async function marked(record: SysPushSendRef, receiveStatus: '1' | '2') {
  if (!isUnread(record)) return
  const { id, contentId, pushId, objectId, receive, receiveType } = record
  const params = { id, contentId, pushId, objectId, receive, receiveType, receiveStatus }
  const answer = await http({ method: 'post', url: '/updateSysPushSendRefStatus', params })
  // in the lists both are shown as read
  if (ok(answer, '1')) record.receiveStatus = '1'
}

/** A save under way leaves its form at the end: a message opened before that would be closed in place of the form. */
async function nothingUnderWay() {
  while (isUnderWay()) await pause(100)
}
const isUnderWay = () => feedback.overlays.length > 0 || feedback.questions.length > 0
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Leaves the record's form where it is open, with the pickers and pads that lie over it: a second form of the same record
 * has the same place on the phone, and closing one would delete what stands in the other. False when the user wants to
 * stay.
 */
async function leavesForm({ urlApp, objectId }: SysPushSendRef) {
  const isForm = ({ name, params }: OpenScreen) =>
    name === urlApp && Object.values(params).some((of: any) => (of?.id ?? of) === objectId)
  while (stack.slice(1).some(isForm)) {
    const top = stack.at(-1)
    await leave()
    if (stack.at(-1) === top) return false
  }
  return true
}
/** Opens the screen a message names, unless its business has been dealt with elsewhere in the meantime. */
async function openBusiness(record: SysPushSendRef) {
  await nothingUnderWay()
  const { id, objectId, objectStatus, sendType, urlApp } = record
  const params = { objectId, objectStatus, messageId: id }
  // `loading` covers the screen: without it a second tap would open the record twice
  const answer = await loading(() => http({ method: 'post', url: '/fenraDundian/statusContrast', params }))
  if (!ok(answer, '1')) {
    const isDealtWith = ok(answer, '0')
    toast(answer.flag || (isDealtWith ? '该业务已处理' : '操作未完成，请重试!'), 'middle')
    if (isDealtWith) await marked(record, '2')
    return
  }
  // the guarding screens take their task under a name of its own
  const item_yjDsTaskDetail = { id: objectId, messageId: id, sendType }
  const opened = { item: objectId, objectStatus, messageFlag: '1', messageId: id, item_yjDsTaskDetail }
  if (!(await leavesForm(record))) return
  gotoNamed(urlApp, opened)
  // this version may not have the screen: then the message is still to be read
  if (hasState(urlApp)) await marked(record, '1')
}

/** Aborted at the logout: closes the question whether to take a video call. */
let session = new AbortController()
/** Closes the questions whether to open a message that has arrived: nothing opens while one stands. */
let arrivals = new AbortController()
function closeArrivals() {
  arrivals.abort()
  arrivals = new AbortController()
}
onLogout(() => {
  session.abort()
  session = new AbortController()
  closeArrivals()
})
/** After a logout the phone still receives the former user's messages, and has his notifications in its tray. */
const isMine = ({ receive }: SysPushSendRef) =>
  !!context.user.id && String(receive ?? context.user.id) === String(context.user.id)

/** A colleague's invitation to a video call names the call's record and the screen it was started from. */
const isInvitation = ({ urlApp }: SysPushSendRef) => urlApp === 'videoChat'
/** The calls that the user is being asked about. */
const ringing = new Set<string>()
async function answerCall(message: SysPushSendRef) {
  const { objectId, content } = message
  // he has tapped the notification of a call that the client asks about already
  if (ringing.has(objectId)) return
  ringing.add(objectId)
  const buttons = { ok: '接听', cancel: '拒绝' }
  const accepts = await confirm('视频通话', content || '同事邀请您视频通话', { ...buttons, signal: session.signal })
  ringing.delete(objectId)
  if (!accepts) return
  type Call = { id: string; status: string | number; formUser: string }
  const request = { method: 'post', url: '/im/getSysImRecord', params: { id: objectId } } as const
  const { t: call } = await loading(() => http<Call>(request))
  // answered or lapsed, the invitation has done its work
  void marked(message, '1')
  const status = String(call?.status)
  if (status === callState.answered) return showToastTop('聊天进行中')
  if (status !== callState.waiting) return showToastTop('对方已关闭')
  void openVideoIM(context.user.id, call.formUser, objectId)
  await http({ method: 'post', url: '/im/updateIMRecord', params: { id: call.id, status: callState.answered } })
}

/** Opens a message, from a notification as from a list. */
export const openMessage = (record: SysPushSendRef) =>
  isInvitation(record) ? answerCall(record) : openBusiness(record)

/** The user has tapped a notification. */
export async function openNotification(data: unknown) {
  const record = readRecord(data)
  if (record && !isMine(record)) return showToastTop('请先登录接收该消息的账号')
  // closes the question that the client asked when the message arrived: nothing opens while it stands, and a yes would
  // open the message twice. The questions about other messages close too, and those messages stay unread
  closeArrivals()
  if (record) return openMessage(record)
  await nothingUnderWay()
  return goto('messageInform')
}
/** A message has arrived while the client is in use. */
export async function receiveNotification(data: unknown) {
  const record = readRecord(data)
  if (!record || !isMine(record)) return
  if (isInvitation(record)) return answerCall(record)
  const text = [record.title, record.content].filter(Boolean).join('\n')
  const { signal } = arrivals
  // it would cover another question, with its buttons in the same place. Of several that wait, the first one asks, and
  // the others look again
  while (isUnderWay()) {
    await nothingUnderWay()
    // a second tap on the question before it would answer this one unread
    await pause(600)
  }
  if (signal.aborted || !(await confirm('新消息', text, { ok: '查看', cancel: '稍后', signal }))) return
  closeArrivals()
  await openBusiness(record)
}
Object.assign(context, { openNotification, receiveNotification })

// on an Android phone `core/session.ts` binds the push channel; a browser on a desk gets its messages by this
onSession(async () => {
  await deploymentReady()
  if (phone.inShell() || phone.isAndroid() || !context.noticeServerUrl) return
  await push.bind(context.user.loginName, context.noticeServerUrl)
})
