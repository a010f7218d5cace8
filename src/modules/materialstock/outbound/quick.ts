import { context } from '@/core/context'
import { alert, confirm, loading } from '@/core/feedback'
import { gotoDetail, returnTo } from '@/core/screens'
import { http, ok } from '@/core/http'
import { hasStored, refusedInWords, withReason } from '@/core/refusals'
import { materialRows } from '@/domain/material/answers'
import { getMaterialInfo } from '@/domain/material/labels'
import { byId, saving } from '@/kit/saving'
import { changeRows, listScreen, type ListScreen, serverPage } from '@/kit/list'
import { listedHoldings, mine } from '../holdings/requests'
import { materialOf, outboundScreen, outboundState, refuseCount, showScanned } from './outbound'
import { ckRecord, ckTypes, type QuickRecord } from './requests'

/** "绝缘子 : 5", a line for each material. */
function totalsOf(rows: QuickRecord[]) {
  const totals = new Map<string | undefined, { name?: string; total: number }>()
  for (const { bMaterialInfo: material, sMNum } of rows) {
    const { name = material?.materialName, total = 0 } = totals.get(material?.id) ?? {}
    totals.set(material?.id, { name, total: total + (Number(sMNum) || 0) })
  }
  return [...totals.values()].map(({ name = '', total }) => `\t${name}\t:\t${total}`).join('\n')
}

/** What the user has taken out, and not applied for yet. */
const listRequest = () => ckRecord('getQuickCkList', { current: context.user.id, quickCkFlag: 1 })

/** The "green channel" for urgent cases: items are issued first, and afterwards one application is made for them. */
export function quickCkListCtrl() {
  const apply = saving({
    async send() {
      const answer = await http(ckRecord('saveQuickApply', { applicant: context.user.id }, 'get'))
      if (hasStored(answer, '0') && answer.t) return true
      void alert('操作失败', withReason('请联系管理员', answer)).then(() => loading(screen.list.refresh))
    },
    // an item leaves the list once there is an application for it
    lookUp: byId(async () => {
      return changeRows(await materialRows<QuickRecord>(listRequest()), rows => (rows.length ? [] : [true]))
    }),
    async settled() {
      await alert('操作成功', '申请单已生成')
      await loading(screen.list.refresh)
    },
  })
  async function newApplyList() {
    // the application will be for all that the server lists now
    await loading(screen.list.refresh)
    const { rows, failed } = screen.list
    if (failed) return
    if (!rows.length) return void confirm('无对应物资', '请先扫码出库')
    if (await confirm(' 申请单确认', totalsOf(rows))) await apply()
  }

  const screen: ListScreen<QuickRecord> = listScreen({
    title: '绿色通道',
    empty: '先点快速出库，再生成申请单',
    // this store says "1" for an empty list, as for a refusal, which must not look like one
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        ...listRequest(),
        success: answer => ok(answer, '0') || (ok(answer, '1') && !refusedInWords(answer)),
      }),
    row: ({ bMaterialInfo: material, sMNum }) => ({
      title: material?.materialName,
      right: sMNum ? `数量 ${sMNum}` : '',
      lines: [material?.specification],
    }),
    buttons: () => [
      { label: '快速出库', look: screen.rows.length ? 'minor' : 'main', run: () => gotoDetail('quickCk', { type: 0 }) },
      { label: '子物资出库', look: 'minor', run: () => gotoDetail('quickCk', { type: 1 }) },
      { label: '生成申请单', look: screen.rows.length ? 'main' : undefined, run: newApplyList },
    ],
  })
  return screen
}

/** Issues an item at once: with `type` 0 as a whole, with 1 its sub-materials. */
export function quickCkCtrl({ item: { type } }: { item: { type: number } }) {
  const bySubs = type === 1
  const state = outboundState({ rkNum: '' })

  return outboundScreen(state, {
    title: type === 0 ? '快速出库' : '快速出库(子物资)',
    scans: '扫描物资',
    fields: bySubs ? [{ key: 'rkNum', label: '出库数量', type: 'number', placeholder: '不填则全部出库' }] : [],
    // the list names only materials: another item of this one may have been taken before
    async tookIt({ id, mcrId }) {
      const held = await listedHoldings(mine())
      if (held.rows?.some(({ materialInfo }) => materialInfo?.mcrId === mcrId)) return true
      const taken = await materialRows<QuickRecord>(listRequest())
      const isMissing = taken.rows?.every(row => row.bMaterialInfo?.id !== id)
      return isMissing ? false : undefined
    },
    refusal: '请联系管理员',
    leavesRefused: true,
    leave: () => returnTo('quickCkList'),
    async take(label) {
      const id = await materialOf(label)
      const item = id && (await getMaterialInfo({ id, mdId: label.id, 'updateBy.id': context.user.id }))
      if (item) return showScanned(state, item, label, bySubs ? 'split' : 'any')
    },
    async confirmed() {
      const { mcrId: mCId, materialName, qrCodeName, sdNo, materialNum, subKcNum } = state.record!
      // a box from which some were issued holds fewer than `materialNum`
      const all = Number(subKcNum ?? materialNum)
      if (bySubs && all === 0) return void alert('提示', '库存为0！')
      const entered = state.entries.rkNum!.trim()
      if (!/^\d*$/.test(entered)) return refuseCount()
      // an empty or zero quantity takes all, and is shown as 0
      const takesAll = bySubs && !Number(entered)
      if (takesAll) state.entries.rkNum = '0'
      const lines = [
        `当前物资为：${materialName ?? '未知'}`,
        `二维码编号：${qrCodeName}`,
        sdNo && `设备编号:${sdNo}`,
        bySubs && `子物资出库数量:${takesAll ? 0 : entered}`,
      ]
      const emphasis = takesAll ? `子物资数量:${all}\n当前子物资将全部出库！` : undefined
      if (!(await confirm('出库确认', lines.filter(Boolean).join('\n'), { emphasis }))) return
      state.saveCheck = true
      const issued = bySubs
        ? { ckType: ckTypes.subMaterials, ckNum: takesAll ? all : entered }
        : { ckType: ckTypes.items, ckNum: 1 }
      return ckRecord('saveQuickCkRecord', { mCId, current: context.user.id, ...issued })
    },
  })
}
