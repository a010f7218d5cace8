import { tellNothing } from '@/core/http'
import { reactive } from 'vue'
import { context } from '@/core/context'
import { dayOrToday } from '@/core/dates'
import { once, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { back } from '@/core/screens'
import { judgeSave, materialLoad } from '@/domain/material/answers'
import { booking } from '@/kit/draft/booking'
import { lookup } from '@/domain/material/labels'
import { lineChecks, type MaterialLine, materialLines } from '@/domain/material/lines'
import { findMaterialByType } from '@/domain/material/tree'
import { passes } from '@/kit/form/checks'
import { type Field, gaps } from '@/kit/form/fields'
import { guardUnsaved } from '@/kit/form/unsaved'
import { loadOnce } from '@/kit/load/loadOnce'
import type { Receipt, ReceiptLine } from './requests'

interface Stored {
  materialRkRequisition?: { mCode?: string; applicant?: { name?: string } }
  materialRkRequisitionInfoList?: ReceiptLine[]
}
const lineOf = ({ mId, materialName = '', specification, materialDw, materialInfo, rNum }: ReceiptLine) => ({
  mId,
  infoName: materialName,
  specification,
  materialDw: materialDw || materialInfo?.materialDw || materialInfo?.brand,
  rNum,
})

/** Writes a purchase receipt, or changes one of which nothing has been reviewed. */
export function rkSqCtrl(item?: Receipt) {
  const form = reactive({
    materialCode: '',
    applicantName: '',
    applyTime: dayOrToday(item?.applyTime),
    remark: item?.remark ?? '',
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
  const state = loadOnce(async () => {
    const stored = await materialLoad<Stored>(lookup('/Material/getRkSqInfo', { applicantId, id }))
    // without its number and its lines, a save would wipe the receipt
    if (!stored) return false
    form.materialCode = stored.materialRkRequisition?.mCode ?? ''
    form.applicantName = stored.materialRkRequisition?.applicant?.name ?? ''
    form.materialLists = asList(stored.materialRkRequisitionInfoList).map(lineOf)
  })
  guardUnsaved(() => form, state)
  const book = booking()

  return {
    state,
    form,
    fields,
    lines: materialLines({ lines: () => form.materialLists, tree: findMaterialByType }),
    save: once(async () => {
      if (!state.ready || !passes([...lineChecks(form.materialLists), ...gaps(fields, form)], 'alert')) return
      const { materialCode: mCode, applyTime, remark, materialLists } = form
      const json = {
        materialRkRequisitionInfoList: materialLists.map(line => ({ ...line, rNum: Number(line.rNum) })),
        materialRkRequisition: { id, applicantId, cgLeaderId: applicantId, applyTime, mCode, remark },
      }
      const answer = await book({ method: 'post', url: '/Material/saveRkSq', json, quiet: true }).catch(failure => {
        tellNothing(failure)
        throw failure
      })
      const outcome = judgeSave(answer, { refusals: { 2: { text: '保存失败，该申请单已审核！', leave: true } } })
      if (outcome === 'saved') toast('保存成功！', 'middle')
      if (outcome !== 'stay') back()
    }),
  }
}
