import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { gotoDetail } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'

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

const pageSize = 5

export function signListCtrl() {
  const list = pagedList<SignRow>(async pageNo => {
    const params = { pageNo, pageSize, userId: context.user.id }
    const answer = await http<{ list: SignRow[]; count: number }>({ method: 'post', url: '/flowSign/signList', params })
    if (ok(answer, '0')) return { rows: answer.t.list, more: pageNo * pageSize < answer.t.count }
  })
  const expectChange = renewOnReturn(list)
  function open(row: SignRow) {
    expectChange()
    gotoDetail('sign', row)
  }
  return { list, open }
}
