import { computed } from 'vue'
import { context } from '@/core/context'
import { pagedList, type PagedListOf, serverPage, whileFull } from '@/kit/list'
import { isUnread, type SysPushSendRef } from './push'

const pageNum = 15

/** The user's messages: the unread ones, or all of one module. */
export function messageList(which: { receiveStatus: '0' } | { modulesId: string }, options = {}) {
  const list: PagedListOf<SysPushSendRef> = pagedList<SysPushSendRef>(
    async pageNo => {
      let askedPage = pageNo
      const listsUnread = 'receiveStatus' in which
      if (pageNo > 1 && listsUnread) {
        // the server no longer lists what was read meanwhile: with 5 of 30 read, the 31st message is on page 2, not 3
        const firstWithNew = Math.floor(list.rows.filter(isUnread).length / pageNum) + 1
        askedPage = Math.min(pageNo, firstWithNew)
      }
      const page = await serverPage<SysPushSendRef>(askedPage, {
        method: 'post',
        url: '/findSysPushSendRefList',
        params: { receive: context.user.id, ...which },
        success: '1',
        paging: whileFull(pageNum, { names: ['currentPage', 'pageNum'] }),
      })
      // if there are no messages, this server answers with another status than success
      return 'refused' in page ? [] : page
    },
    { key: row => row.id, ...options },
  )
  return list
}

/** Whether other messages of a list have the same title: "待签名提醒" says nothing where each row begins with it. */
export function repeatedTitles(list: PagedListOf<SysPushSendRef>) {
  const titles = computed(() => list.rows.map(message => message.title))
  return ({ title }: SysPushSendRef) => titles.value.indexOf(title) !== titles.value.lastIndexOf(title)
}
