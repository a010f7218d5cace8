import { context } from '@/core/context'
import { goto } from '@/core/screens'
import type { LineRef } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { teamItems } from '@/domain/pick/staff'
import { menuData } from '../equipment/menuData'
import { getSbMenu } from './lineLedgers'

declare module '@/core/context' {
  interface Context {
    taiZhangSearchData?: Record<string, string>
  }
}
export interface LineRow extends LineRef {
  voltageGradeStr?: string
  status?: string
  whTeamName?: string
  runDate?: string
}

/** The lines the user may see; each leads to its towers and equipment. */
export function taiZhangListCtrl() {
  const menu = menuData('/taiZhang/loadMenu')
  const filter = listFilter(
    [
      { key: 'lineName', label: '线路名称', encode: 'uri' },
      menu.offered({ key: 'voltageGrade', label: '电压等级', from: 'voltageGrades' }),
      { key: 'whTeam', label: '维护班组', offers: teamItems },
      { key: 'beginRunDate', label: '投运日期起', date: {}, sticky: true },
      { key: 'endRunDate', label: '投运日期止', date: {}, sticky: true },
    ],
    { search: () => list.refresh(), kept: 'taiZhangSearchData' },
  )
  const list = pagedList(
    countedPages<LineRow>('/taiZhang/listForTaiZhang', () => ({ userId: context.user.id, ...filter.params() })),
  )
  const mayChange = renewOnReturn(list)

  return {
    list,
    filter,
    getSbMenu,
    /** Opens the ledger of a line: "0" a new one, "1" to look at, "2" to change. */
    open(show: '0' | '1' | '2', row?: LineRow) {
      if (show !== '1') mayChange()
      goto('taiZhangForm', { item_detail: { id: row?.lineId ?? '', show } })
    },
  }
}
