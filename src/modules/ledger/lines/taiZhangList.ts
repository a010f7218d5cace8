import { goto } from '@/core/screens'
import type { LineRef } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { teamItems } from '@/domain/pick/staff'
import { listScreen } from '@/kit/list'
import { type Mode, mode } from '../applications/changes'
import { menuData } from '../equipment/menuData'
import { ledgerPage } from '../ledgerPage'
import { getSbMenu } from '@/domain/menus/lineLedgers'

export interface LineRow extends LineRef {
  voltageGradeStr?: string
  status?: string
  whTeamName?: string
  runDate?: string
}

/** The lines the user may see; each leads to its towers and equipment. */
export function taiZhangListCtrl() {
  const menu = menuData('/taiZhang/loadMenu')
  const open = (show: Mode, id = '') => goto('taiZhangForm', { item_detail: { id, show } })
  return listScreen<LineRow>({
    title: '线路台账',
    filter: listFilter(
      [
        { key: 'lineName', label: '线路名称', encode: 'uri' },
        menu.offered({ key: 'voltageGrade', label: '电压等级', from: 'voltageGrades' }),
        { key: 'whTeam', label: '维护班组', offers: teamItems },
        { key: 'beginRunDate', label: '投运日期起', date: {}, sticky: true },
        { key: 'endRunDate', label: '投运日期止', date: {}, sticky: true },
      ],
      { kept: 'taiZhangSearchData' },
    ),
    pages: asked => ledgerPage('/taiZhang/listForTaiZhang', asked),
    row: row => ({
      title: row.lineName,
      right: row.voltageGradeStr,
      lines: [row.whTeamName && `维护班组：${row.whTeamName}`, row.runDate && `投运日期：${row.runDate}`],
    }),
    open: row => getSbMenu(row),
    actions: row => [
      { label: '杆塔与设备', look: 'main', run: () => getSbMenu(row) },
      { label: '详情', run: () => open(mode.view, row.lineId) },
      { label: '修改', run: () => open(mode.modify, row.lineId) },
    ],
    buttons: () => [{ label: '新增线路', look: 'main', run: () => open(mode.add) }],
  })
}
