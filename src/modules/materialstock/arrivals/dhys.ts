import { goto, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list/listTable'
import { listScreen } from '@/kit/list/listScreen'
import { type Arrival, arrivalPage, isMine, pending } from './requests'

const states: Record<string, RowLook | undefined> = {
  '01': { right: '待验收', tone: 'warn' },
  '02': { right: '待验收', tone: 'warn' },
  '11': { right: '已验收', tone: 'good' },
}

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
      if ('rows' in page) for (const row of page.rows) if (row.operater) row.wzzgFlag = isMine(row)
      return page
    },
    row: row => ({
      title: row.materialInfo?.materialName ?? row.mCode,
      ...states[row.pFlag ?? ''],
      lines: [
        row.gysName && `进货厂家：${row.gysName}`,
        `交货 ${row.rNum ?? row.rnum ?? '-'}　抽签 ${row.pNum ?? row.pnum ?? '-'}　合格 ${row.aNum ?? row.anum ?? '-'}`,
        [row.operater?.name, spokenTime(row.otime)].filter(Boolean).join('　'),
      ],
    }),
    open: row => gotoDetail('dhysInfo', row.id!),
    actions: (row, tab) => [
      tab === pending && row.wzzgFlag && { label: '编辑', run: () => gotoDetail('dhysAdd', { ...row, bjFlag: false }) },
    ],
    buttons: () => [{ label: '新增验收记录', look: 'main', icon: 'plus', run: () => goto('dhysAdd') }],
    renewsOnReturn: true,
  })
