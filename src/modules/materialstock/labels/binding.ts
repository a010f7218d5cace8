import { reactive } from 'vue'
import { alert, loading } from '@/core/feedback'
import {
  checkQrCode,
  getMaterialInfo,
  isCount,
  type Label,
  type MaterialRecord,
  pDateA,
  refuseLabel,
} from '@/domain/material/labels'
import { scanCycle } from '@/domain/material/scanCycle'
import { loadOnce } from '@/kit/load'
import { bindingForm, refuseCount, remember } from './bindingForm'

const refuseDate = () => void alert('请填写生产日期', '生产日期不能为空')

export interface Scanned {
  qrCode: string
  qrCodeName: string
  /** The material that the label is bound to; null for a free one. */
  materialId: string | null
}

/** Tells the user that the label is already bound, and shows to what. */
function boundLabel({ qrCode, qrCodeName }: Scanned, id: string) {
  const shown = reactive<{ Onedata?: MaterialRecord }>({})
  refuseLabel('当前二维码已绑定')
  const state = loadOnce(async () => {
    shown.Onedata = await getMaterialInfo({ id, mdId: qrCode })
    if (!shown.Onedata) return false
    remember(shown.Onedata, pDateA(shown.Onedata), qrCodeName)
  })
  return { state, shown }
}
/** Binds a free label to a material. */
function freeLabel({ qrCode, qrCodeName }: Scanned) {
  const form = bindingForm()
  const { pageData } = form
  /** Whether the button 保存 is disabled. The chosen material's record may still be missing: `bind` asks for it again. */
  const saveCheck = () => !pageData.materialId
  const save = form.by(async () => {
    if (saveCheck()) return
    if (!pageData.pDate) return refuseDate()
    await form.bind({ [qrCode]: qrCodeName })
  })
  return { form, saveCheck, save }
}
export const scanBindCtrl = (label: Scanned) =>
  label.materialId ? { bound: boundLabel(label, label.materialId) } : { free: freeLabel(label) }

interface Entry {
  qrCode: string
  mdName: string
  remark: string
  /** Ticked: only these labels are bound. */
  state: boolean
}

/** Binds many free labels to items of one material. */
export function scanBatchCtrl() {
  const list = reactive({ data: [] as Entry[] })
  const form = bindingForm(list)
  const { pageData } = form
  const selected = () => list.data.filter(entry => entry.state)
  const selectAll = () => list.data.every(entry => entry.state)
  /** Whether the button 保存 is disabled. Here the record must be there: it says whether each item has sub-materials. */
  const saveCheck = () => !form.state.Onedata || !list.data.length

  async function add({ id: qrCode, number: mdName, remark }: Label) {
    if (!(await checkQrCode(qrCode))) return refuseLabel('您扫描的二维码无法使用')
    if (list.data.some(entry => entry.qrCode === qrCode)) return refuseLabel('该二维码已扫描')
    list.data.push({ qrCode, mdName, remark, state: true })
    return true
  }
  const scan = scanCycle(label => loading(() => add(label)))
  function all() {
    const state = !selectAll()
    for (const entry of list.data) entry.state = state
  }
  const save = form.by(async () => {
    if (saveCheck()) return
    const entries = selected()
    if (!isCount(pageData.num)) return refuseCount()
    if (!pageData.pDate) return refuseDate()
    if (entries.length !== Number(pageData.num)) return void alert('请确认物资数量', '物资数量应与二维码数量相同')
    await form.bind(Object.fromEntries(entries.map(({ qrCode, mdName }) => [qrCode, mdName])))
  })

  return { form, list, selected, selectAll, saveCheck, scan, all, save }
}
