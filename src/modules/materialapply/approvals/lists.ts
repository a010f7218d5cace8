import { alert } from '@/core/feedback'
import { goHome, goto } from '@/core/screens'
import { markMessage } from '@/domain/material/answers'
import { commaList } from '@/domain/material/labels'
import { listScreen, type ListTable } from '@/kit/list'
import { bySender } from '../applications/indexes'
import { approvalFlag, isStorekeeper, type Paper, paperLook } from '../applications/papers'
import { searchIn } from '../applications/searches'
import { toDecide } from './requests'

/** A push message may open the list. */
interface Pushed {
  messageId?: string
}
function approvals({ messageId }: Pushed, table: ListTable<Paper>) {
  markMessage(messageId)
  return listScreen<Paper>({ key: paper => String(paper.id).trim(), ...table })
}

/** All decisions from one list share `signed`, and so one signature; those on an inspection are signed one by one. */
const openSigned = (state: 'wxsh' | 'bfsh') => {
  const signed = {}
  return (item: Paper) => goto(state, { item, signed })
}

export const wxshlbCtrl = (params: Pushed) =>
  approvals(params, {
    title: '维修审核列表',
    row: paperLook('维修申请'),
    pages: ({ pageNo }) => toDecide.repairs(pageNo),
    search: bySender,
    open: openSigned('wxsh'),
    buttons: () => [isStorekeeper() && { label: '维修入库', run: () => goto('wxrk') }],
    back: goHome,
  })

export const jcshlbCtrl = (params: Pushed) =>
  approvals(params, {
    title: '检测审核列表',
    row: paperLook('检测申请'),
    pages: ({ pageNo }) => toDecide.inspections(pageNo),
    search: bySender,
    open: item => goto('jcsh', { item }),
    ticks: isStorekeeper()
      ? {
          key: paper => paper.id,
          actions(chosen) {
            const sqdId = commaList(chosen.map(paper => paper.id))
            return [
              { label: '检测入库', look: 'main', run: () => goto('wuziruku', { sqdId, sqdType: '03', rkType: '04' }) },
            ]
          },
          none: () => alert('提示', '请先选择要入库的申请单!'),
        }
      : undefined,
  })

export const bfshlbCtrl = (params: Pushed) =>
  approvals(params, {
    title: '报废审核列表',
    row: paperLook('报废申请'),
    pages: ({ pageNo }) => toDecide.scraps(pageNo),
    search: searchIn<Paper>({
      asTyped: ['rootName', 'applicantName', 'remark'],
      anyCase: ['mCode', 'sResult'],
      also: (paper, text) => paper.sFlag !== approvalFlag.ended && '审核中'.includes(text),
    }),
    open: openSigned('bfsh'),
    buttons: () => [
      isStorekeeper() && { label: '报废入库', run: () => goto('bfrk') },
      { label: '报废申请', look: 'main', run: () => goto('bfsq') },
    ],
    back: goHome,
  })
