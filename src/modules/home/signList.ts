import { context } from '@/core/context'
import { gotoDetail } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { counted, serverPage } from '@/kit/list/serverPage'

/** A workflow item that waits for the user's signature. */
export interface SignRow {
  title: string
  createDate: string
  message: string
  /** The business record, its workflow state and the task of the signature: the signature screen saves with them. */
  objId: string
  status: string
  taskId: string
}

export function signListCtrl() {
  const params = { userId: context.user.id }
  const list = pagedList(pageNo =>
    serverPage<SignRow>(pageNo, {
      method: 'post',
      url: '/flowSign/signList',
      params,
      success: '0',
      paging: counted(5),
    }),
  )
  const expectChange = renewOnReturn(list)
  function open(row: SignRow) {
    expectChange()
    gotoDetail('sign', row)
  }
  return { list, open }
}
