import { reactive, toRef } from 'vue'
import { alert } from '@/core/feedback'
import { asList } from '@/core/locals'
import { handSignature, storedSignature } from '@/domain/approvals/signatures'
import type { StoredLine } from '@/domain/material/requisitions'
import { keepEntered } from '@/kit/saving'
import { changeUnasked, type Check, type Field, textOf } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { flowDecision, type Progress } from '../workflow/decision'
import { formTwoApp, type TwoForm } from './assumed'
import { requisitionFacts } from './requests'

const grantChecks = ({ pNum, rNum }: StoredLine): Check[] => [
  [Number(pNum) > Number(rNum), '拟发放数量不可大于申请数量！'],
  [!/^\d*$/.test(textOf(pNum)), '拟发放数量须为不小于0的整数！'],
]

const progressOf = ({ materialLyRequisition: requisition, histoicFlowList }: TwoForm): Progress => ({
  steps: asList(histoicFlowList),
  waitsAt: requisition?.currentStatusStr,
  applicant: requisition?.applicantName,
})

/**
 * The details of a requisition in the workflow. With `decides` they are open before its approver, who enters how much
 * is issued, and passes or returns it.
 */
export function twoReviewCtrl(id: string, decides: boolean) {
  const shown = reactive<Required<TwoForm>>({
    materialLyRequisition: {},
    infoList: [],
    histoicFlowList: [],
    guessFlag: '',
  })
  const state = loadOnce(async () => {
    const stored = await formTwoApp(id)
    if (!stored?.materialLyRequisition) return false
    Object.assign(shown, stored, { infoList: stored.infoList ?? [] })
  })
  const record = () => shown.materialLyRequisition
  /** Shows the requisition as it is now, with what the approver has entered over it. */
  function show({ materialLyRequisition, infoList, histoicFlowList }: TwoForm) {
    const { infoFlowImagePath, infoFlowRemark } = record()
    const before = shown.infoList
    // when its applicant saves it again, a line may get another id, or the id of one that he has removed: its material
    // tells which one it was. Several lines may name the same material
    function formerOf({ id, mId }: StoredLine) {
      const same = before.filter(line => line.mId === mId)
      return same.find(line => line.id === id) ?? (mId ? same[0] : undefined)
    }
    shown.materialLyRequisition = { ...materialLyRequisition, infoFlowImagePath, infoFlowRemark }
    shown.histoicFlowList = asList(histoicFlowList)
    shown.infoList = asList(infoList).map(line => ({ ...line, pNum: formerOf(line)?.pNum ?? line.pNum }))
  }
  const form = keepEntered(
    { lines: toRef(shown, 'infoList'), requisition: toRef(shown, 'materialLyRequisition') },
    {
      state,
      // with other materials by now, a quantity would come back in the line of another one
      step: () => [record().currentStatusStr, ...shown.infoList.map(({ mId }) => mId).sort()].join(' '),
      turn: () => asList(shown.histoicFlowList).length,
    },
  )

  /** Sees to the signature that the step needs. False when there is none, which the user has been told. */
  async function signed() {
    const requisition = record()
    if (requisition.needSigna !== 'need' || requisition.infoFlowImagePath) return true
    const stored = await storedSignature()
    changeUnasked(() => (requisition.infoFlowImagePath = stored))
    if (stored) return true
    void alert('签名不能为空！', '')
    return false
  }
  function params() {
    const { applicantSignName, applicantSignPath, infoFlowImagePath = '', infoFlowRemark = '' } = record()
    const granted = shown.infoList.map(({ id, pNum }) => ({ id, pNum: textOf(pNum) ? pNum : undefined }))
    const materialRequisitionInfoListStr = JSON.stringify(granted)
    return {
      id,
      applicantSignName,
      applicantSignPath,
      infoFlowImagePath,
      infoFlowRemark,
      guessFlag: shown.guessFlag,
      materialRequisitionInfoListStr,
    }
  }

  return {
    state,
    shown,
    lineFields: ({ materialDw: unit }: StoredLine): Field<StoredLine>[] => [
      { key: 'rNum', label: '申请数量', unit, readonly: true },
      {
        key: 'pNum',
        label: '拟发放数量',
        type: 'digit',
        unit,
        readonly: !decides,
        when: line => decides || !!textOf(line.pNum),
      },
    ],
    async signPost() {
      const path = await handSignature('申请领用签名', 'user')
      if (path) record().infoFlowImagePath = path
    },
    applySave: flowDecision({
      url: '/MaterialTwo/saveTwoApp',
      form,
      signed,
      checks: () => shown.infoList.flatMap(grantChecks),
      params,
      shown: () => progressOf(shown),
      async now() {
        const latest = await formTwoApp(id)
        if (!latest?.materialLyRequisition) return undefined
        return { ...progressOf(latest), show: () => show(latest) }
      },
      seen: () => [requisitionFacts(record()), shown.infoList.map(({ mId, rNum }) => [mId, rNum])],
      refusesInWords: true,
    }),
  }
}
