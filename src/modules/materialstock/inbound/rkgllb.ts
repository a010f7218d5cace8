import { dayText } from '@/core/dates'
import { goto, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list'
import { type Receipt, receiptPage, waiting } from './requests'

/** The purchase receipts, before and after their materials are in store. */
export function rkgllbCtrl() {
  // the request names the conditions, also empty ones, only after a search
  let searched = false
  const filter = listFilter(
    [
      { key: 'cgLeaderName', label: '采购负责人' },
      { key: 'rootName', label: '当前状态' },
      { key: 'startDate', label: '开始日期', date: {} },
      { key: 'endDate', label: '结束日期', date: {} },
    ],
    { search: () => (searched = true) },
  )
  return listScreen<Receipt>({
    title: '入库管理',
    tabs: {
      items: [
        { code: waiting, label: '待入库' },
        { code: "'03'", label: '已入库' },
      ],
    },
    filter,
    pages: ({ pageNo, tab, conditions }) => receiptPage(pageNo, tab, searched ? conditions : undefined),
    row({ mCode, rootName, cgLeaderName, applyTime, remark }) {
      return {
        title: remark || mCode,
        right: rootName,
        lines: [
          cgLeaderName && `采购负责人：${cgLeaderName}`,
          !!applyTime && `申请日期：${spokenTime(dayText(applyTime))}`,
          remark && mCode && `单号：${mCode}`,
        ],
      }
    },
    open: row => gotoDetail('rksqdmx', row),
    actions: (row, tab) =>
      tab === waiting
        ? [
            { label: '编辑', run: () => gotoDetail('rkSq', { ...row, ckFlag: 1 }) },
            { label: '入库', look: 'main', run: () => gotoDetail('rksqdmx', row) },
          ]
        : [],
    buttons: () => [{ label: '新建采购收料单', look: 'main', icon: 'plus', run: () => goto('rkSq') }],
  })
}
