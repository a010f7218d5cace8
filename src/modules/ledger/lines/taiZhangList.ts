import { context } from '@/core/context'
import { pick } from '@/core/feedback'
import type { DictItem } from '@/core/helpers'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { pickTeam } from '@/kit/pick/staff'
import { getSbMenu, type LineRef } from './lineLedgers'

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
  let grades: DictItem[] = []
  async function loadMenu() {
    const params = { userId: context.user.id }
    const answer = await http<{ voltageGrades?: DictItem[] }>({
      method: 'post',
      url: '/taiZhang/loadMenu',
      params,
      timeout: 15000,
    })
    if (ok(answer, '0')) grades = answer.t.voltageGrades ?? []
  }
  const filter = listFilter(
    [
      { key: 'lineName', label: '线路名称', encode: 'uri' },
      {
        key: 'voltageGrade',
        label: '电压等级',
        labelKey: 'voltageGradeStr',
        async choose() {
          if (!grades.length) await loadMenu()
          const grade = await pick('电压等级', [{ label: '全部', value: '' }, ...grades], item => item.label)
          return grade && { voltageGrade: grade.value, voltageGradeStr: grade.label }
        },
      },
      {
        key: 'whTeam',
        label: '维护班组',
        labelKey: 'whTeamName',
        async choose() {
          const team = await pickTeam()
          return team && { whTeam: team.id, whTeamName: team.name }
        },
      },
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
      context.item_detail = { id: row?.lineId ?? '', show }
      goto('taiZhangForm')
    },
  }
}
