import { ref } from 'vue'
import { context } from '@/core/context'
import { once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import type { LineRef, Tower } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { teamItems } from '@/domain/pick/staff'
import { type Mode, mode } from '../applications/changes'
import { isBeingChanged } from '../applications/flow'
import { stopping } from '../equipment/stop'
import { keptOnLine } from '../lines/lineLedgers'
import type { TowerRecord } from './towerTaiZhangForm'

declare module '@/core/context' {
  interface Context {
    towerSearchData?: Record<string, string>
  }
}
export type TowerRow = Tower & Partial<TowerRecord>

/** The towers of a line's ledger. */
export function towerTaiZhangListCtrl({ lineId, lineName = '' }: LineRef) {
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
    { search: () => list.refresh(), kept: keptOnLine('towerSearchData', lineId) },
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
    const item_detail = { id, show, lineId, lineName: line.value, ...(show === mode.replace && { beforeId: id }) }
    goto('towerTaiZhangForm', { item_detail })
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
