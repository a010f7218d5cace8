import { ref } from 'vue'
import { context } from '@/core/context'
import { once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { teamItems } from '@/kit/pick/staff'
import { type Mode, mode } from '../applications/changes'
import { isBeingChanged } from '../applications/flow'
import { stopping } from '../equipment/stop'
import type { LineRef } from '../lines/lineLedgers'

declare module '@/core/context' {
  interface Context {
    towerSearchData?: Record<string, string>
  }
}
export interface TowerRow {
  id: string
  towerName: string
  towerNo: string
  /** "1" in service. */
  status?: string
  deptName?: string
  dsjTower?: { sbState?: string; tyTime?: string }
  [field: string]: any
}

/** The towers of a line's ledger. */
export function towerTaiZhangListCtrl(item?: LineRef) {
  const { lineId, lineName = '' } = item ?? context.sbItem ?? { lineId: '' }
  const line = ref(lineName)
  const isSbzr = ref(false)

  const filter = listFilter(
    [
      { key: 'deptId', label: '班组', labelKey: 'deptName', offers: teamItems },
      { key: 'startDate', param: 'startDateStr', label: '投运日期起', date: {}, sticky: true },
      { key: 'endDate', param: 'endDateStr', label: '投运日期止', date: {}, sticky: true },
      { key: 'towerNo', label: '杆塔编号', sticky: true },
      {
        key: 'status',
        label: '运行状态',
        sticky: true,
        cleared: '1',
        items: [
          { value: '1', label: '在运' },
          { value: '0', label: '停运' },
        ],
      },
    ],
    { search: () => list.refresh(), kept: 'towerSearchData' },
  )
  const list = pagedList(
    countedPages<TowerRow>(
      '/towerTaiZhang/towerListForTaiZhang',
      () => ({ userId: context.user.id, lineId, ...filter.params() }),
      // the owner of the line's equipment may do more; one page that says so is enough
      { took: answer => (isSbzr.value ||= String(answer.flag) === '1') },
    ),
    { key: row => row.id },
  )
  const mayChange = renewOnReturn(list)
  const stop = stopping({ label: '杆塔', code: '08', checkUpdate: '/towerTaiZhang/checkUpdate' })

  async function loadMenu() {
    const params = { userId: context.user.id, xlid: lineId }
    const what = { method: 'post', url: '/towerTaiZhang/loadMenu', params, timeout: 15000 } as const
    const answer = await http<{ basCLine?: { lineName?: string } }>(what)
    if (ok(answer, '0') && answer.t?.basCLine?.lineName) line.value = answer.t.basCLine.lineName
  }
  void loadMenu()

  function open(show: Mode, id = '') {
    if (show !== mode.view) mayChange()
    const record = { id, show, lineId, lineName: line.value, ...(show === mode.replace && { beforeId: id }) }
    context.item_detail = record
    goto('towerTaiZhangForm', { item: record, type: 'tower' })
  }
  return {
    line,
    list,
    filter,
    isSbzr,
    open,
    gengHuan: once(async (id: string) => {
      if (!(await isBeingChanged(id))) open(mode.replace, id)
    }),
    async stop(row: TowerRow) {
      const way = await stop(row, isSbzr.value)
      if (way === 'atOnce') filter.reset()
      if (way) await list.refresh()
    },
  }
}
