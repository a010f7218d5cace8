import { ref } from 'vue'
import { openPopup } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load/loadOnce'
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
  groupName: string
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

const remarkOf = ({ remark }: FriendRequest) => (remark ? `,附言:${remark}` : '')
const nameOf = (user: Decision['toUser']) => user?.name ?? '已注销的用户'
const decided = ({ toUser, status }: Decision) => nameOf(toUser) + (String(status) === '1' ? '同意' : '拒绝')

/** What the box holds, in its order: requests, invitations, and what others have said to the user's own. */
export const entriesOf = (box: Box): Entry[] => [
  ...asList(box.applyList).map(one => ({
    text: `${nameOf(one.fromUser)}申请添加你为好友${remarkOf(one)}`,
    time: one.applyTime ?? '',
    request: { type: 1 as const, id: one.id, fromId: one.fromUser?.id ?? '' },
  })),
  ...asList(box.groupApplyList).map(one => ({
    text: `${nameOf(one.fromUser)}邀请你加入群组【${one.groupName}】${remarkOf(one)}`,
    time: one.applyTime ?? '',
    request: { type: 2 as const, id: one.id, fromId: one.groupId },
  })),
  ...asList(box.applyList1).map(one => ({ text: `${decided(one)}了你的好友申请` })),
  ...asList(box.groupApplyList1).map(one => ({ text: `${decided(one)}了你的入群【${one.groupName}】邀请` })),
]

export const loadBox = async () => entriesOf(await httpBare<Box>({ method: 'get', url: '/im/msgbox' }))

export function msgBoxCtrl() {
  const entries = ref<Entry[]>([])
  const state = loadOnce(async () => {
    entries.value = await loadBox()
  })

  /** Asks for the decision; one dialog sends one. A dialog that is closed decides nothing. */
  async function shenqingchuli(entry: Entry) {
    if (!entry.request) return
    const { type, id, fromId } = entry.request
    const title = type === 1 ? '好友申请' : '群组申请'
    const said = await openPopup<{ status: 1 | 2; remark: string }>(() => import('./RequestSheet.vue'), {
      title,
      text: entry.text,
    })
    if (!said) return
    if (!(await agree(said.status, type, id, said.remark, fromId))) return
    entries.value = entries.value.filter(one => one !== entry)
  }
  return { state, entries, shenqingchuli }
}
