import { context } from '@/core/context'
import { goto, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list/listTable'
import { listScreen } from '@/kit/list/listScreen'
import { counted, serverPage } from '@/kit/list/serverPage'
import { type Arrival, isDepartmentHead, isMine, post } from './requests'

/** The server wants these two states in quotes. */
const pending = "'01','02'"
const states: Record<string, RowLook | undefined> = {
  '01': { right: '待验收', tone: 'warn' },
  '02': { right: '待验收', tone: 'warn' },
  '11': { right: '已验收', tone: 'good' },
}

/** The deliveries that the user has inspected; the department head sees everybody's. */
export function dhysCtrl() {
  const operaterId = isDepartmentHead() ? undefined : context.user.id
  return listScreen<Arrival>({
    title: '到货验收列表',
    tabs: {
      items: [
        { code: pending, label: '待验收' },
        { code: '11', label: '已验收' },
      ],
    },
    pages: ({ pageNo, tab }) =>
      serverPage<Arrival>(pageNo, {
        ...post('/Material/getDhysList', { operaterId, pFlag: tab }, pageNo === 1 ? 5000 : 15_000),
        success: '0',
        none: '1',
        paging: counted(5),
        took: (_, rows) => rows.forEach(row => row.operater && (row.wzzgFlag = isMine(row))),
      }),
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
}
