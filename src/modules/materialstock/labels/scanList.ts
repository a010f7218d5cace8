import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import { back, goto } from '@/core/screens'
import {
  checkQrCode,
  getMaterialId,
  type Label,
  type MaterialRecord,
  refuseLabel,
  scanLabel,
} from '@/domain/material/labels'
import { listScreen } from '@/kit/list'

declare module '@/core/context' {
  interface Context {
    /**
     * The items whose labels were bound or looked at since `scanList` opened, the latest first. `pDate` is a text here.
     */
    scanHistory?: MaterialRecord[]
  }
}

/** Opens the form for a free label; for a bound one, the item that bears it. */
async function open({ id: qrCode, number: qrCodeName }: Label) {
  const materialId = (await checkQrCode(qrCode)) ? null : await getMaterialId(qrCode)
  if (materialId === '') refuseLabel('您扫描的二维码无法使用')
  else goto('scanBind', { qrCode, qrCodeName, materialId })
}
async function scan() {
  const label = await scanLabel()
  if (label) await loading(() => open(label))
}

export function scanListCtrl() {
  context.scanHistory ??= []
  return listScreen<MaterialRecord>({
    title: '编码绑定',
    pages: async () => context.scanHistory,
    empty: '扫描空白标签，把它绑定到物资',
    row: row => ({
      title: row.materialName,
      lines: [row.specification, `二维码编号：${row.qrCodeName}`, `生产日期：${row.pDate}`],
    }),
    buttons: () => [
      { label: '批量绑定', look: 'minor', run: () => goto('scanBatch') },
      { label: '扫码绑定', look: 'main', icon: 'scan', run: scan },
    ],
    back() {
      delete context.scanHistory
      back()
    },
  })
}
