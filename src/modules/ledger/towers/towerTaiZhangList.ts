import { ref } from 'vue'
import { context } from '@/core/context'
import { type Answer, http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import type { LineRef, Tower } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { teamItems } from '@/domain/pick/staff'
import { listScreen } from '@/kit/list'
import { type Mode, mode } from '../applications/changes'
import { isBeingChanged } from '../applications/flow'
import { stopping } from '../equipment/stop'
import { ledgerPage } from '../ledgerPage'
import { keptOnLine } from '@/domain/menus/lineLedgers'
import { isStopped } from './towerFields'
import type { TowerRecord } from './towerTaiZhangForm'

declare module '@/core/context' {
  interface Context {
    towerSearchData?: Record<string, string>
  }
}
export type TowerRow = Tower & Partial<TowerRecord>

/** The towers of a line's ledger. */
export function towerTaiZhangListCtrl({ sbItem: { lineId, lineName = '' } }: { sbItem: LineRef }) {
  const line = ref(lineName)
  /** The owner of the line's equipment may do more; one page that says so is enough. */
  let isSbzr = false
  /** Runs with the answer of each page. */
  function took({ flag }: Answer) {
    if (String(flag) === '1') isSbzr = true
  }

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
    { kept: keptOnLine('towerSearchData', lineId) },
  )
  const stop = stopping({
    label: '杆塔',
    code: '08',
    checkUpdate: '/towerTaiZhang/checkUpdate',
    // the list then begins again with the towers in service, without the one that was stopped
    stopped() {
      filter.reset()
      return filter.load()
    },
  })

  async function loadMenu() {
    const params = { userId: context.user.id, xlid: lineId }
    const what = { method: 'post', url: '/towerTaiZhang/loadMenu', params, timeout: 15000 } as const
    const answer = await http<{ basCLine?: { lineName?: string } }>(what)
    if (ok(answer, '0') && answer.t?.basCLine?.lineName) line.value = answer.t.basCLine.lineName
  }
  void loadMenu()

  function open(show: Mode, id = '') {
    const item_detail = { id, show, lineId, lineName: line.value, ...(show === mode.replace && { beforeId: id }) }
    goto('towerTaiZhangForm', { item_detail })
  }
  async function gengHuan(id: string) {
    if (!(await isBeingChanged(id))) open(mode.replace, id)
  }

  return listScreen<TowerRow>({
    title: () => (line.value ? `${line.value}杆塔` : '杆塔台账'),
    filter,
    pages: asked => ledgerPage('/towerTaiZhang/towerListForTaiZhang', asked, { lineId }, { took }),
    key: row => row.id,
    row: row => ({
      title: row.towerName,
      right: row.dsjTower?.sbState,
      tone: isStopped(row) ? undefined : 'good',
      lines: [row.dsjTower?.tyTime && `投运日期：${row.dsjTower.tyTime}`],
    }),
    open: row => open(mode.view, row.id),
    actions: row => [
      { label: '修改', look: 'minor', run: () => open(mode.modify, row.id) },
      !isStopped(row) && { label: '更换', run: () => gengHuan(row.id) },
      !isStopped(row) && { label: '停运', run: () => stop(row, isSbzr), after: 'reload' },
    ],
    buttons: () => [{ label: '新增杆塔', look: 'main', run: () => open(mode.add) }],
  })
}
