import { computed, reactive, shallowRef, toRaw } from 'vue'
import { context } from '@/core/context'
import { once, toast } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import { keepEntered, stepTaken, tookNext } from '@/kit/saving'
import { rowsWith } from '@/kit/list'
import { type Field, gaps, passes, showsTheSame, textOf } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { isWithApplicant } from '../common/applying'
import { decisions } from '../common/assumed'
import { attachmentBase, equipmentDocuments, documentsOf } from '../common/attachments'
import { costSources, hardFaults, waitBriefly } from '../common/choices'
import { groupByType, type ModelRecord, type TypeGroup } from '../common/groups'
import type { RepairApplication, ScrapApplication } from '../common/papers'
import { recordOf, rowsOf, tellingFailure } from '../common/service'
import { closePad, signAndSave, signingWait, storeSigned } from '../common/signing'
import { type Requisition, requisitionOf } from '../requisitions/requests'
import type { StepRow } from './assumed'
import { type ApprovalType, kinds, types } from './kinds'

export interface ApprovalParams {
  approvalType?: ApprovalType
  /** The application's id, by the name that its kind gives it. */
  applyId?: string
  repairId?: string
  scrapId?: string
  item?: string
  /** "1" repair, "2" maintenance. */
  repairType?: string
  /** "1" scrap, "2" loss. */
  scrapType?: string
}
const titleOf = (type: ApprovalType, repairType?: string) =>
  type === types.repair ? ({ 1: '维修审批', 2: '保养审批' }[String(repairType)] ?? '') : kinds[type].title
const lost = '2'
const wishOf = ({ reason, applyType, overDate, modelList }: Requisition) =>
  JSON.stringify([reason, applyType, overDate, modelList?.map(({ id, materialNum }) => [id, materialNum])])

/** An application as its approver sees it: what it says, what he adds to it, and his decision, which he signs. */
export function approvalCtrl(params: ApprovalParams) {
  const type = params.approvalType ?? types.scrap
  const id = params.applyId || params.repairId || params.scrapId || params.item || ''
  /** The application asks for devices or consumables. All others are cases: a repair, a scrapping, a loss. */
  const isRequisition = type === types.device || type === types.consumable

  const requisition = shallowRef<Requisition>()
  const repair = shallowRef<RepairApplication>()
  const scrap = shallowRef<ScrapApplication>()
  const application = () => requisition.value ?? repair.value ?? scrap.value
  /** A loss shares the screen and the requests of a scrapping: only its title and its `approvalType` differ. */
  function decidedAs() {
    const isLoss = type === types.scrap && String(params.scrapType ?? scrap.value?.scrapType) === lost
    return isLoss ? types.loss : type
  }
  const repairType = computed(() => params.repairType ?? repair.value?.repairType)
  /** The models of a requisition, with the numbers that are granted. */
  const groups = reactive<TypeGroup[]>([])
  const form = reactive({ caseNo: '', analysisCost: '', sourceCost: '', saveType: '', remarks: '' })
  const documents = equipmentDocuments()
  const base = attachmentBase()

  /**
   * The steps that had been taken when the application was opened. The next one is this approver's, or a colleague's.
   */
  let taken: StepRow[] | undefined
  async function stepsTaken() {
    return (await rowsOf<StepRow>(kinds[type].history, { id })).rows
  }
  async function noteSteps() {
    taken = await stepsTaken()
  }
  const me = context.user.empName
  /**
   * The steps without those of the applicant: he may have withdrawn his requisition and submitted it again, and it still
   * waits for this approver. What he has changed is found by `showsTheSame`.
   */
  function decisionsIn(steps?: StepRow[]) {
    const applicant = requisition.value?.applicant
    const isOwn = applicant === me
    return steps?.filter(({ approverName }) => !applicant || isOwn || approverName !== applicant)
  }
  /** How many of each model the applicant has asked for: in `groups` the approver may have changed the number. */
  let asked = new Map<ModelRecord, ModelRecord['materialNum']>()
  /** The applicant's own entries as they were last loaded: they show whether he has changed his requisition since. */
  let wish = ''
  /** Says what was asked for beside a number that the approver has changed, perhaps by a wrong tap. */
  function otherThanAsked(model: ModelRecord) {
    const number = textOf(asked.get(toRaw(model)))
    return number && number !== textOf(model.materialNum) ? `申请数量为${number}` : undefined
  }
  const storedRequisition = () => requisitionOf(type === types.device ? 'device' : 'consumable', id)
  const storedRepair = () => recordOf<RepairApplication>('getRepairDetail', { id }, '0')
  const storedScrap = () => recordOf<ScrapApplication>('getScrapDetail', { scrapId: id }, '0')
  /** The numbers that the approver has entered stay, unless the applicant asks for something else by now. */
  async function loadRequisition() {
    const stored = await storedRequisition()
    if (!stored) return false
    if (wishOf(stored) === wish) return true
    wish = wishOf(stored)
    requisition.value = stored
    asked = new Map(stored.modelList?.map(model => [model, model.materialNum]))
    groups.splice(0, Infinity, ...groupByType(stored.modelList ?? []))
    return true
  }
  /**
   * Whether the application no longer waits for this approver, though nobody has decided since he opened it: its applicant
   * has withdrawn it, or the list that it was opened from was older than the last decision.
   */
  async function isOffList() {
    const waiting = await rowsOf<{ id: string }>('getApprovalOrders', {
      operatorId: context.user.id,
      approvalType: '1',
    })
    return rowsWith(waiting, { id }).rows?.length === 0
  }
  /** Whether the applicant has his application back. */
  async function isBack() {
    const stored = await (isRequisition ? storedRequisition : type === types.repair ? storedRepair : storedScrap)()
    return !!stored && isWithApplicant(stored)
  }
  async function loadApplication() {
    if (isRequisition) {
      await loadRequisition()
    } else if (type === types.repair) {
      const [record] = await Promise.all([
        storedRepair(),
        // the page lists all faults: coming late, they would push down what the user is about to tap
        waitBriefly(hardFaults),
      ])
      repair.value = record
    } else {
      scrap.value = await storedScrap()
    }
  }
  const state = loadOnce(async () => {
    const history = noteSteps().catch(() => {})
    await loadApplication()
    // only `turn` needs it: the page opens without it too
    await waitBriefly(() => history)
    const { caseNo = '', analysisCost = '', sourceCost = '' } = earlier.value ?? {}
    Object.assign(form, { caseNo, analysisCost, sourceCost })
    return !!application()
  })
  /**
   * What an earlier approver has entered about the case, also before it was returned and submitted again: the decision
   * replaces it.
   */
  const earlier = computed(() => (repair.value ?? scrap.value)?.caseAnalysis)
  const kept = keepEntered(
    { form, groups },
    {
      state,
      photos: documents,
      step: () => textOf(application()?.status),
      // returned by a colleague and submitted again, it waits at the same status
      turn: () => decisionsIn(taken)?.length,
    },
  )

  const decides: Field<typeof form>[] = [
    { key: 'saveType', label: '审批结果', type: 'radio', items: decisions, required: true },
  ]
  const remarks: Field<typeof form>[] = [{ key: 'remarks', label: '审批备注', type: 'area' }]
  const caseFields: Field<typeof form>[] = [
    { key: 'caseNo', label: '案件编号' },
    { key: 'analysisCost', label: '分析费用', type: 'number', unit: '元' },
    {
      key: 'sourceCost',
      label: '费用来源',
      dict: costSources,
      // the service may not hand it out: the decision would empty what an earlier approver has chosen
      caution: ({ sourceCost }) =>
        earlier.value?.analysisCost && !sourceCost ? '已有分析费用，请选择来源' : undefined,
    },
  ]

  // what is sent, with keys in the order that the service expects

  const requisitionDecision = ({ id: applyId, applyNo, reason, applyType }: Requisition) => ({
    id: applyId ?? id,
    applyNo,
    operatorId: context.user.id,
    reason,
    officeId: context.user.office?.id,
    companyId: context.user.company?.id,
    applyType,
    lyDate: kept.moment().time,
    remarks: form.remarks,
    saveType: form.saveType,
    matList: groups,
    approvalType: String(type),
  })
  function caseDecision() {
    const { saveType, remarks, ...analysis } = form
    return {
      caseAnalysis: { ...analysis, casePath: documentsOf(documents) },
      id: application()?.id ?? id,
      operatorId: context.user.id,
      remarks,
      saveType,
      modelList: application()?.modelList,
      approvalType: String(decidedAs()),
      ...(type === types.repair && { repairtype: repairType.value }),
    }
  }
  const decision = () => (requisition.value ? requisitionDecision(requisition.value) : caseDecision())
  function hub() {
    closePad()
    returnTo('approvalManage')
  }
  const save = kept.saving({
    wait: signingWait,
    decision: () => decisions.find(({ value }) => value === form.saveType)?.label,
    // a requisition may have been withdrawn, changed and submitted again, without a new step for `lookUp` to see
    prepare: async () => !isRequisition || showsTheSame(() => wish, loadRequisition),
    send: (signUrl: string) => storeSigned(kinds[type].save, { ...decision(), signUrl }),
    lookUp: stepTaken({
      // a decision does not name its step: if a colleague had taken this step, it would count for the next one
      asksFirst: true,
      sent: () => taken,
      // each step adds a row to the list of steps
      from: before => decisionsIn(before)?.length,
      async now(stepsBefore) {
        const latest = await tellingFailure(stepsTaken)
        const [before, now] = [decisionsIn(stepsBefore), decisionsIn(latest)]
        if (!now || !before) return undefined
        const isGone = now.length < before.length || (now.length === before.length && (await isOffList()))
        const by = tookNext(before, now, ({ approverName }) => approverName)
        // an application that its applicant has cancelled is gone with all its steps
        const isCancelled = (latest?.length ?? 0) < (stepsBefore?.length ?? 0)
        const isWithdrawn = isGone && (isCancelled || (await isBack()))
        return { record: now, at: isGone ? 'gone' : now.length, by, isWithdrawn }
      },
    }),
    settled: () => toast('保存成功！', 'middle'),
    leave: hub,
  })
  return {
    title: computed(() => titleOf(decidedAs(), repairType.value)),
    state,
    requisition,
    repair,
    scrap,
    base,
    groups,
    otherThanAsked,
    form,
    documents,
    earlier,
    decides,
    remarks,
    caseFields,
    /** From a case the way back leads to the list of all that waits for the approver. */
    back: isRequisition ? undefined : hub,
    steps: () => goto(kinds[type].steps, { relaId: application()?.id ?? id }),
    pass: once(async () => {
      const lacksCount = groups.some(({ modelList }) => modelList.some(model => textOf(model.materialNum) === ''))
      if (!passes([[lacksCount, '请输入核准数量！'], ...gaps(decides, form)], 'alert')) return
      await documents.sendMissing()
      await signAndSave('approvalSign', save)
    }),
  }
}
