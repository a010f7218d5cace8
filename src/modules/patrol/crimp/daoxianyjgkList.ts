import { gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { periodFilter } from '@/kit/filter/periodFilter'
import { listScreen, serverPage } from '@/kit/list'
import { crimpList, type CrimpRecord } from './requests'

/** The crimp records of a period. */
export const daoxianyjgkListCtrl = () =>
  listScreen<CrimpRecord>({
    title: '压接管控记录',
    filter: periodFilter([
      { key: 'userName', label: '人员姓名', optional: true },
      { key: 'lineName', label: '线路名称', optional: true },
    ]),
    pages: ({ conditions: { firstDateStr, ...others } }) =>
      serverPage(1, { ...crimpList({ beginDateStr: firstDateStr, ...others }), success: null }),
    empty: '这段时间没有压接管控记录',
    row: row => ({
      title: row.name,
      lines: [[row.userName, spokenTime(row.createDate)].filter(Boolean).join('　'), row.xxdz, row.remarks],
    }),
    open: record => gotoDetail('daoxianyjgkDetail', record),
  })
