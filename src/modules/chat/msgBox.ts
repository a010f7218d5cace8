import { ref } from 'vue'
import { openPopup } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import { agree, type RequestType } from './friends'

interface FriendRequest {
  id: string
  /** Nobody, where the account has been deleted. */
  fromUser?: { id: string; name: string } | null
  remark?: string
  applyTime?: string | number
}
interface Invitation extends FriendRequest {
  groupId: string
  groupName?: string
}
interface Decision {
  toUser?: { name: string } | null
  groupName?: string
  status: string | number
}
interface Box {
  applyList?: FriendRequest[]
  groupApplyList?: Invitation[]
  applyList1?: Decision[]
  groupApplyList1?: Decision[]
}
export interface Entry {
  text: string
  time?: string | number
  /** A request that waits for the user's decision. */
  request?: { type: RequestType; id: string; fromId: string }
}

const groupOf = ({ groupName }: Partial<Invitation>) => (groupName ? `【${groupName}】` : '')
const remarkOf = ({ remark }: FriendRequest) => (remark ? `,附言:${remark}` : '')
const nameOf = (user: Decision['toUser']) => user?.name ?? '已注销的用户'
const decided = ({ toUser, status }: Decision) => nameOf(toUser) + (String(status) === '1' ? '同意' : '拒绝')

/** What the box holds, in its order: requests, invitations, and the answers to the user's own. */
export const entriesOf = (box: Box): Entry[] => [
  ...asList(box.applyList).map(request => ({
    text: `${nameOf(request.fromUser)}申请添加你为好友${remarkOf(request)}`,
    time: request.applyTime ?? '',
    request: { type: 1 as const, id: request.id, fromId: request.fromUser?.id ?? '' },
  })),
  ...asList(box.groupApplyList).map(invitation => ({
    text: `${nameOf(invitation.fromUser)}邀请你加入群组${groupOf(invitation)}${remarkOf(invitation)}`,
    time: invitation.applyTime ?? '',
    request: { type: 2 as const, id: invitation.id, fromId: invitation.groupId },
  })),
  ...asList(box.applyList1).map(answer => ({ text: `${decided(answer)}了你的好友申请` })),
  ...asList(box.groupApplyList1).map(answer => ({ text: `${decided(answer)}了你的入群${groupOf(answer)}邀请` })),
]

export const loadBox = async () => entriesOf(await httpBare<Box>({ method: 'get', url: '/im/msgbox' }))

export function msgBoxCtrl() {
  const entries = ref<Entry[]>([])
  const state = loadOnce(async () => {
    entries.value = await loadBox()
  })

  /** The names that the user has given to contacts, by their requests: a decision without an answer is made again. */
  const names = new Map<string, string>()
  /** Asks for the user's decision on a request, and sends it. */
  async function shenqingchuli(entry: Entry) {
    if (!entry.request) return
    const { type, id, fromId } = entry.request
    const title = type === 1 ? '好友申请' : '群组申请'
    const props = { title, text: entry.text, name: names.get(id) }
    const decision = await openPopup<{ status: 1 | 2; remark: string }>(() => import('./RequestSheet.vue'), props)
    if (!decision) return
    names.set(id, decision.remark)
    // the box then shows whether the request still waits
    if (!(await agree(decision.status, type, id, decision.remark, fromId))) return void state.again()
    entries.value = entries.value.filter(other => other !== entry)
  }
  return { state, entries, shenqingchuli }
}
