import { ref } from 'vue'
import { context } from '@/core/context'
import type { Answer } from '@/core/http'
import { goto } from '@/core/screens'
import type { LineRef, With } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { type Actions, listScreen, sendAndTell } from '@/kit/list'
import { mode, type Mode } from '../applications/changes'
import { isBeingChanged } from '../applications/flow'
import { ledgerPage } from '../ledgerPage'
import { keptOnLine } from '@/domain/menus/lineLedgers'
import { type Equipment, type Kind, type KindName, kinds, towersOf } from './kinds'
import { menuData } from './menuData'
import { stopping } from './stop'

type EquipmentRow = With<Equipment, 'id'>

const lines = (row: Equipment) =>
  [
    ['杆塔', towersOf(row)],
    ['设备编码', row.sbCode],
    ['装置类型', row.deviceTypeStr],
    ['监测平台', row.platformStr],
    ['投运日期', row.tyDate],
    ['安装日期', row.installTime],
  ].map(([label, text]) => text && `${label}：${text}`)

/** The equipment of one kind on one line. */
export function equipmentListCtrl(params: { kind: KindName; sbItem: LineRef }) {
  const kind: Kind = kinds[params.kind]
  const { lineId, lineName = '' } = params.sbItem
  const title = ref(`${lineName}${kind.label}`)
  /** The user is the equipment owner of the line, and may change at once what others apply for. */
  const isSbzr = ref(false)
  const url = (name: string) => `/dsj${params.kind}/${name}`

  const menu = menuData(url('loadMenu'), lineId)
  const filter = listFilter(kind.filter.map(menu.offered), { kept: keptOnLine(kinds[params.kind].kept, lineId) })
  void menu.load().then(data => {
    if (data?.basCLine?.lineName) title.value = data.basCLine.lineName + kind.label
    const sbState = data?.[`dsj${params.kind}`]?.sbState
    if (sbState && !filter.form.sbState) filter.form.sbState = sbState
  })

  /** Runs with the answer of each page. */
  function took({ flag }: Answer) {
    if (kind.applications && String(flag) === '1') isSbzr.value = true
  }
  const open = (show: Mode, ids: { id?: string; beforeId?: string } = {}) =>
    goto(`${params.kind}Form`, { item_detail: { ...ids, show, lineId, isSbzr: isSbzr.value } })
  async function gengHuan(row: EquipmentRow) {
    if (!applications || !(await isBeingChanged(row.id))) open(mode.replace, { beforeId: row.id })
  }
  const { label, code = '', applications } = kind
  const stop = stopping({
    label,
    code,
    checkUpdate: applications ? url('checkUpdate') : undefined,
    stopped: filter.load,
  })
  const deleteApply = (id: string) =>
    sendAndTell({
      method: 'post',
      url: url('deleteApply'),
      params: { id, userId: context.user.id },
      timeout: 15_000,
      wait: '删除中...',
      success: '0',
      done: '删除成功',
    })

  function actions(row: EquipmentRow): Actions {
    const { id, name } = row
    const running = row.sbState !== '停运'
    return [
      { label: '修改', look: 'minor', run: () => open(mode.modify, { id }) },
      running && { label: '更换', run: () => gengHuan(row) },
      running && { label: '停运', run: () => stop(row, isSbzr.value), after: 'reload' },
      (!applications || isSbzr.value) && {
        label: '删除',
        look: 'danger',
        confirm: ['删除', `确定删除${name || `该${label}`}吗？`],
        run: () => deleteApply(id),
        after: 'reload',
      },
    ]
  }
  return listScreen<EquipmentRow>({
    title: () => title.value,
    filter,
    pages: asked => ledgerPage(url(`listForDsj${params.kind}`), asked, { lineId }, { took }),
    row: row => ({
      title: row.name || label,
      right: row.sbState,
      tone: row.sbState === '停运' ? undefined : 'good',
      lines: lines(row),
    }),
    open: ({ id }) => open(mode.view, { id }),
    // a kind without a code is only looked at
    actions: code ? actions : undefined,
    buttons: () => [!!code && { label: `新增${label}`, look: 'main', run: () => open(mode.add) }],
  })
}
