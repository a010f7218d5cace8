import { http, ok, tellFailed } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { reactive } from 'vue'
import { context } from '@/core/context'
import { dayOrToday } from '@/core/dates'
import { alert } from '@/core/feedback'
import { asList } from '@/core/locals'
import { closeSaved, materialLoad, materialSave, systemError } from '@/domain/material/answers'
import { payloadOf, storeQuery } from '@/domain/material/labels'
import { lineChecks, type MaterialLine, materialLines } from '@/domain/material/lines'
import { findMaterialByType } from '@/domain/material/tree'
import { alike, keepEntered, repeatable } from '@/kit/saving'
import { allPages, rowsWith } from '@/kit/list'
import { type Field, gaps, nameRow, passes, renew } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { type Receipt, type ReceiptLine, receiptPage, waiting } from './requests'

/** A receipt as the server sends it for its form. A new one has its number already. */
interface Stored {
  materialRkRequisition?: { mCode?: string; applicant?: { name?: string } }
  materialRkRequisitionInfoList?: ReceiptLine[]
}
function lineOf({ mId, materialName, specification, materialInfo, rNum, ...line }: ReceiptLine): MaterialLine {
  // this server gives the unit of a stored line as the `brand` of its material
  const materialDw = line.materialDw || materialInfo?.materialDw || materialInfo?.brand
  return nameRow({ mId, infoName: materialName ?? '', specification, materialDw, rNum }, mId)
}

const contentOf = ({ materialRkRequisition: head, materialRkRequisitionInfoList: lines }: Stored) => ({
  materialCode: head?.mCode ?? '',
  applicantName: head?.applicant?.name ?? '',
  materialLists: asList(lines).map(lineOf),
})
const headOf = (receipt?: Receipt) => ({
  applyTime: dayOrToday(receipt?.applyTime),
  remark: receipt?.remark ?? '',
})

/** The form of a new purchase receipt, or of a stored one that nobody has reviewed yet. */
export function rkSqCtrl(item?: Receipt) {
  const form = reactive({
    materialCode: '',
    applicantName: '',
    ...headOf(item),
    materialLists: [] as MaterialLine[],
  })
  const fields: Field<typeof form>[] = [
    { key: 'materialCode', label: '申请单号', readonly: true },
    { key: 'applicantName', label: '申请人', readonly: true },
    { key: 'applyTime', label: '申请日期', date: {}, required: true, missing: '请选择领用时间！' },
    { key: 'remark', label: '申请备注', type: 'area', required: true, missing: '请填写申请备注！' },
  ]
  const applicantId = context.user.id
  const id = item?.id
  const query = storeQuery('/Material/getRkSqInfo', { applicantId, id })
  const state = loadOnce(async () => {
    const stored = await materialLoad<Stored>(query)
    // the form stays closed: saved without its number and lines, the receipt would be wiped
    if (!stored) return false
    Object.assign(form, contentOf(stored))
  })
  const kept = keepEntered({ form }, { state, isNew: !id })

  const receipts = () =>
    allPages(
      pageNo => receiptPage(pageNo, waiting),
      receipt => receipt.id === id,
    )
  /** Loads the receipt again, right before a save. Nothing when the server refuses, which the user has been told. */
  async function loadAgain() {
    const answer = await http<Stored | undefined>(query)
    const stored = payloadOf(answer)
    if (stored) return contentOf(stored)
    void alert('提示', ok(answer, '-1') ? systemError : refusalText(answer) || '保存失败！')
  }
  /** For `renew`: the receipt as colleagues have left it. Its date and remark only stand in the list. */
  async function loadStored() {
    const stored = await loadAgain()
    if (!stored) return undefined
    const receipt = (await receipts()).rows?.find(row => row.id === id)
    return { ...stored, ...(receipt && headOf(receipt)) }
  }
  const isValid = () => passes([...lineChecks(form.materialLists), ...gaps(fields, form)], 'alert')
  const send = kept.saving({
    async prepare() {
      if (id) return renew(form, { load: loadStored, fields: () => fields, isValid })
      // colleagues who have opened the form since have been given the same number
      const next = await loadAgain()
      if (next) form.materialCode = next.materialCode
      return !!next
    },
    async send() {
      const { materialCode: mCode, applyTime, remark, materialLists } = form
      const json = {
        materialRkRequisitionInfoList: materialLists.map(line => ({ ...line, rNum: Number(line.rNum) })),
        materialRkRequisition: { id, applicantId, cgLeaderId: applicantId, applyTime, mCode, remark },
      }
      return materialSave(
        { method: 'post', url: '/Material/saveRkSq', json, quiet: true },
        { success: '0', refusals: { 2: { text: '保存失败，该申请单已审核！', leave: true } } },
      )
    },
    lookUp: id
      ? repeatable
      : alike({
          sent: () => ({ mCode: form.materialCode, remark: form.remark }),
          // two users who have begun in the same moment get the same number: the remark tells their receipts apart
          list: async ({ mCode, remark }) => rowsWith(await receipts(), { mCode, remark }),
          // one that never arrived has left its number to the next: if that has the same remark, the user is asked
          isOwn: () => true,
          shows: ({ mCode, remark }) => `${mCode} ${remark}`,
        }),
    settled: closeSaved,
  })

  return {
    state,
    form,
    fields,
    lines: materialLines(() => form, 'materialLists', { tree: findMaterialByType }),
    save: send.by(async () => {
      if (state.ready && isValid()) await send().catch(failure => tellFailed(failure))
    }),
  }
}
