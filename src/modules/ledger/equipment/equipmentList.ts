import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, busy, confirm, once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import type { LineRef, With } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { mode, type Mode } from '../applications/changes'
import { isBeingChanged } from '../applications/flow'
import { keptOnLine } from '../lines/lineLedgers'
import type { Equipment, Kind } from './kinds'
import { menuData } from './menuData'
import { stopping } from './stop'

type EquipmentRow = With<Equipment, 'id'>

/** The equipment of one kind on one line. */
export function equipmentListCtrl(kind: Kind, { lineId, lineName = '' }: LineRef) {
  const title = ref(`${lineName}${kind.label}`)
  /** The user is the equipment owner of the line, and may change at once what others apply for. */
  const isSbzr = ref(false)
  const url = (name: string) => `/${kind.entity}/${name}`
  const entity = kind.entity[0].toUpperCase() + kind.entity.slice(1)

  const menu = menuData(url('loadMenu'), lineId)
  const filter = listFilter(kind.filter.map(menu.offered), {
    search: () => list.refresh(),
    kept: keptOnLine(kind.kept, lineId),
  })
  const params = () => ({ userId: context.user.id, lineId, ...filter.params() })
  const took = ({ flag }: { flag?: unknown }) => {
    if (kind.applications && String(flag) === '1') isSbzr.value = true
  }
  const list = pagedList(countedPages<EquipmentRow>(url(`listFor${entity}`), params, { took }))
  const mayChange = renewOnReturn(list)

  void menu.load().then(data => {
    if (data?.basCLine) title.value = data.basCLine.lineName + kind.label
    const sbState = data?.[kind.entity]?.sbState
    if (sbState && !filter.form.sbState) filter.form.sbState = sbState
  })

  function open(show: Mode, ids: { id?: string; beforeId?: string }) {
    if (show !== mode.view) mayChange()
    goto(kind.form, { item_detail: { ...ids, show, lineId, isSbzr: isSbzr.value } })
  }
  const { label, code = '', applications } = kind
  const stop = stopping({ label, code, checkUpdate: applications ? url('checkUpdate') : undefined })

  return {
    list,
    filter,
    title,
    isSbzr,
    gotoDetail: (show: Mode, id?: string) => open(show, { id }),
    gengHuan: once(async (beforeId: string) => {
      if (!kind.applications || !(await isBeingChanged(beforeId))) open(mode.replace, { beforeId })
    }),
    stop: async (row: EquipmentRow) => (await stop(row, isSbzr.value)) && list.refresh(),
    deleteApply: once(async ({ id, name }: Equipment) => {
      if (!(await confirm('删除', `确定删除${name || `该${kind.label}`}吗？`))) return
      const what = { method: 'post', url: url('deleteApply'), params: { id, userId: context.user.id } } as const
      const answer = await busy('删除中...', 15_000, () => http({ ...what, timeout: 15000 }))
      const gone = ok(answer, '0')
      void alert('提示', gone ? '删除成功' : (answer.flag ?? ''))
      if (gone) await list.refresh()
    }),
  }
}
