import { context } from '@/core/context'
import { gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { counted, listScreen, serverPage } from '@/kit/list'

/** A workflow item that waits for the user's signature. */
interface SignRow {
  title: string
  createDate: string
  message: string
  /** The record to be signed, its state and the signature's task: the signature screen saves with these three. */
  objId: string
  status: string
  taskId: string
}

export const signListCtrl = () =>
  listScreen<SignRow>({
    title: '待签名列表',
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/flowSign/signList',
        params: { userId: context.user.id },
        success: '0',
        paging: counted(5),
      }),
    row: row => ({
      title: row.title,
      right: spokenTime(row.createDate),
      lines: [`信息：${(row.message ?? '').slice(0, 12)}`],
    }),
    open: row => gotoDetail('sign', row),
  })
