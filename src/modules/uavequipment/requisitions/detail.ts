import { reactive, ref } from 'vue'
import { confirm, once, toast } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import { hasDraft, keepEntered } from '@/kit/saving'
import { isSafeToDelete, showsTheSame } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { isWithApplicant, submitting } from '../common/applying'
import type { Kind } from '../common/assumed'
import { groupByType, type TypeGroup } from '../common/groups'
import { latestOf } from '../common/service'
import { signAndSave } from '../common/signing'
import { cancel, draftName, kinds, ownRequisitions, type Requisition, requisitionOf, submission } from './requests'

export interface DetailParams {
  kind: Kind
  applyId?: string
  /** The id, from openers that have no `applyId`. */
  item?: string
}

/** A requisition as the service holds it; while its applicant has it, he can submit it from here. */
export function applyDetailCtrl({ kind, applyId, item }: DetailParams) {
  const record = ref<Requisition>({})
  const groups = reactive<TypeGroup[]>([])
  const state = loadOnce(async () => {
    const requisition = await requisitionOf(kind, applyId || item || '')
    if (!requisition) return false
    record.value = requisition
    groups.splice(0, Infinity, ...groupByType(requisition.modelList ?? []))
  })
  const id = () => record.value.id ?? applyId ?? item
  /** Without the models: the applicant may have changed their numbers. */
  const readAgain = async () => (record.value = (await latestOf(kinds[kind].detail, { id: id() })) ?? record.value)
  /** An earlier try may have arrived without its answer, and been returned: the user reads what its approver has written. */
  const hasReadRemarks = () =>
    showsTheSame(() => ({ remarks: record.value.remarks }), readAgain, [{ key: 'remarks', label: '审批备注' }])
  const submit = submitting(
    {
      operation: kinds[kind].save,
      applications: ownRequisitions,
      prepare: hasReadRemarks,
      settled() {
        toast('保存成功！', 'middle')
        returnTo('reqApply')
      },
    },
    keepEntered({ groups }, { state }),
  )
  const status = () => String(record.value.status)
  return {
    title: `${kind === 'device' ? '领用' : '耗材'}申请详情`,
    state,
    record,
    groups,
    maySubmit: () => isWithApplicant(record.value),
    // kept for later, submitted, or returned
    mayCancel: () => ['0', '1', '3'].includes(status()),
    commitApply: once(async () => {
      const applyId = id()!
      if (hasDraft(draftName(kind, applyId))) {
        const goesOn = await confirm('提示', '该申请有修改还没有提交，请在修改页核对后提交。', { ok: '去修改页' })
        if (goesOn) goto(kind === 'device' ? 'applyAgain' : 'hcApplyAgain', { applyId })
        return
      }
      await signAndSave('uavMaterialSign', signUrl => submit(submission(applyId, groups, signUrl)))
    }),
    cancleApply: once(async () => {
      if (!(await confirm('请确认', '是否确定消单'))) return
      if (!(await isSafeToDelete(() => record.value.status, readAgain))) return
      if (await cancel(kind, id()!)) returnTo('reqApply')
    }),
  }
}
