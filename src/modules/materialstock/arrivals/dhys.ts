import { goto, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { type Arrival, arrivalPage, countsOf, isMine, pending, stateOf } from './requests'

export const dhysCtrl = () =>
  listScreen<Arrival>({
    title: '到货验收列表',
    tabs: {
      items: [
        { code: pending, label: '待验收' },
        { code: '11', label: '已验收' },
      ],
    },
    async pages({ pageNo, tab }) {
      const page = await arrivalPage(pageNo, tab)
      if ('refused' in page) return page
      for (const row of page.rows.filter(({ operater }) => operater)) row.wzzgFlag = isMine(row)
      return page
    },
    row: row => ({
      title: row.materialInfo?.materialName ?? row.mCode,
      right: stateOf(row).text,
      tone: stateOf(row).tone,
      lines: [
        row.gysName && `进货厂家：${row.gysName}`,
        countsOf(row),
        [row.operater?.name, spokenTime(row.otime)].filter(Boolean).join('　'),
      ],
    }),
    open: row => gotoDetail('dhysInfo', row.id!),
    actions: (row, tab) => [
      tab === pending &&
        row.wzzgFlag && {
          label: '编辑',
          look: 'aside',
          run: () => gotoDetail('dhysAdd', { ...row, bjFlag: false }),
        },
    ],
    buttons: () => [{ label: '新增验收记录', look: 'main', icon: 'plus', run: () => goto('dhysAdd') }],
  })
