import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { pagedList, type PagedListOf } from '@/kit/list/pagedList'
import { isUnread, type SysPushSendRef } from './push'

const pageNum = 15

/** The user's messages: the unread ones, or all of one module. */
export function messageList(which: { receiveStatus: '0' } | { modulesId: string }, options = {}) {
  const list: PagedListOf<SysPushSendRef> = pagedList<SysPushSendRef>(
    async pageNo => {
      // messages read in the meantime are gone from the server's unread ones: the next page begins that much earlier
      const begun = 'modulesId' in which ? Infinity : Math.floor(list.rows.filter(isUnread).length / pageNum) + 1
      const currentPage = Math.min(pageNo, begun)
      const params = { receive: context.user.id, ...which, currentPage, pageNum }
      const answer = await http<SysPushSendRef[]>({ method: 'post', url: '/findSysPushSendRefList', params })
      const rows = (ok(answer, '1') && answer.t) || []
      return { rows, more: rows.length >= pageNum }
    },
    { key: row => row.id, ...options },
  )
  return list
}
