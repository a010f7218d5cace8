import { shallowRef } from 'vue'
import { confirm, once, toast } from '@/core/feedback'
import { type Answer, ok, tellFailed } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { back, goto, returnTo } from '@/core/screens'
import { isSafeToDelete } from '@/kit/form/seenFirst'
import { loadOnce } from '@/kit/load/loadOnce'
import { submitting } from '../common/applying'
import { attachmentBase } from '../common/attachments'
import { hardFaults, waitBriefly } from '../common/choices'
import type { RepairApplication } from '../common/papers'
import { act, latestOf, recordOf, sendRecord, waiting } from '../common/service'
import { keepSignData } from '../common/signData'
import { signAndSave } from '../common/signing'
import { cancleApply, deleteApply, mayOf, ownRepairs, questions, submission } from './lists'

export interface RepairDetailParams {
  repairId?: string
  /** The id, from openers that have no `repairId`. */
  item?: string
  repairType?: string
}

/** An application for repair or maintenance, for its applicant: he submits it, and receives the devices back. */
export function repairDetailCtrl({ repairId, item, repairType }: RepairDetailParams) {
  const id = repairId || item
  const record = shallowRef<RepairApplication>({})
  const base = attachmentBase()
  const state = loadOnce(async () => {
    const [loaded] = await Promise.all([
      recordOf<RepairApplication>('getRepairDetail', { id }),
      // the page shows all faults: late ones would push the rest down
      waitBriefly(hardFaults),
    ])
    if (loaded) record.value = loaded
    return !!loaded
  })
  const readAgain = async () => (record.value = (await latestOf('getRepairDetail', { id })) ?? record.value)
  /** Returns the function that asks the question, takes the step, and then leads to the list. */
  const ending = (question: readonly [string, string], step: (id?: string) => Promise<boolean>) =>
    once(async () => {
      // an approver may have passed it since: its devices are on their way to the workshop
      if (!(await confirm(...question)) || !(await isSafeToDelete(() => record.value.status, readAgain))) return
      await step(id)
      returnTo('repairApply')
    })
  const submit = submitting('saveRepair', ownRepairs)
  return {
    title: `${String(repairType) === '1' ? '维修' : '保养'}申请详情`,
    state,
    record,
    base,
    may: () => mayOf(record.value),
    steps: () => goto('wbApprovalRecord', { relaId: record.value.id ?? id! }),
    commitApply: once(async () => {
      const sent = { ...submission(id), modelList: record.value.modelList }
      const isSaved = await signAndSave('uavMaterialSign', drawing => submit(sent, drawing))
      // the submission may have arrived all the same: the record is read again, and with it what can still be done
      if (!isSaved) return state.again()
      toast('保存成功！', 'middle')
      returnTo('repairApply')
    }),
    /**
     * Receives one device. A refusal is told. The record is read again, also after a lost answer: the device may have been
     * received, and could else be taken once more from whoever has it by then.
     */
    djs: once(async (materialId: string) => {
      try {
        if (await act('jsMaterial', { params: { id, materialId } }, { success: '0' })) toast('保存成功!', 'bottom')
      } finally {
        await state.again()
      }
    }),
    /**
     * Receives all devices. A refusal leads back to the list, which is then renewed; `djs` stays here, as other devices
     * can still be received.
     */
    qbjs: once(async () => {
      const json = { id, modelList: record.value.modelList }
      try {
        const answer = await waiting(() => sendRecord('qbjsMaterial', { json }))
        if (!ok(answer, '0')) {
          toast(refusalText(answer) || '接收失败！', 'bottom')
          return back()
        }
        // nobody has signed, but the answer is kept like that to a signature
        keepSignData((answer as Answer).t)
        toast('保存成功!', 'bottom')
        returnTo('repairApply')
      } catch (failure) {
        tellFailed(failure, () => toast('失败', 'bottom'))
        await state.again()
      }
    }),
    deleteApply: ending(questions.delete, deleteApply),
    cancleApply: ending(questions.cancel, cancleApply),
  }
}
