import { reactive } from 'vue'
import { dayOrToday } from '@/core/dates'
import { getDictByValue } from '@/core/dicts'
import { alert, confirm, once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Approver } from '@/domain/approvals/approvers'
import type { Step } from '@/domain/approvals/flowStep'
import { storedSignature } from '@/domain/approvals/signatures'
import { closeSaved, materialSave, systemError } from '@/domain/material/answers'
import { payloadOf, storeQuery, type MaterialRecord } from '@/domain/material/labels'
import { askSignature } from '../applications/signature'
import { keepEntered, repeatable, saving } from '@/kit/saving'
import { changeUnasked, type Field, membersOf } from '@/kit/form'
import type { RowLook } from '@/kit/list'
import { loadOnce } from '@/kit/load'
import { decidedMeanwhile } from '../requisitions/applying'
import { saveBfTwoApp } from './assumed'
import { type Decision, flowDecision, type Mode, modes } from './decision'

interface Application {
  mCode?: string
  applicantName?: string
  applyUnitName?: string
  applyTime?: string
  planReturnTime?: string
  rootName?: string
  remark?: string
  applicantSignPath?: string
  needSigna?: string
  infoFlowImagePath?: string
  infoFlowRemark?: string
  /** The approver of the next step, whom the user chooses here. */
  sjldUser?: string
  sjldName?: string
}
/** One material of the application. What is known of it stands in `materalInfo`, or in the line itself. */
interface Line extends Partial<Pick<MaterialRecord, 'materialName' | 'specification' | 'materialDw'>> {
  materalInfo?: Partial<MaterialRecord>
  mdName?: string
  num?: number | string
  /** How many of its sub-materials are scrapped. */
  subZwzamount?: number | string
  remark?: string
}
export function lineLook(line: Line): RowLook {
  const { materialName, specification, materialDw = '' } = { ...line, ...line.materalInfo }
  const quantity = Number(line.subZwzamount) ? line.subZwzamount : line.num
  return {
    title: materialName,
    right: (quantity ?? '') === '' ? undefined : `${quantity} ${materialDw}`,
    lines: [specification, line.mdName && `编码：${line.mdName}`, line.remark && `备注：${line.remark}`],
  }
}
interface FormData {
  materialServiceList?: Application
  materialScrapList?: Application
  infoList?: Line[]
  histoicFlowList?: Step[]
}
export interface Opening {
  kind: 'wx' | 'bf'
  item: string
  ddType: Mode
  /** The signature that the list keeps: one serves all decisions that are taken from it. */
  signature?: { path: string }
}

const kinds = {
  wx: {
    name: '维修',
    load: '/Material/serviceListformTwoApp',
    save: '/Material/serviceListformSaveTwoApp',
    goFlag: '4',
  },
  bf: {
    name: '报废',
    load: '/Material/serviceBfListformTwoApp',
    save: '/Material/serviceBfListformSaveTwoApp',
    goFlag: '6',
  },
} as const

/** The people who can decide after the user: the first of the answer's groups. */
async function getSjld() {
  const groups = payloadOf(await http<{ userList?: Approver[] }[]>(storeQuery('/Material/findSjshPeo')))
  return asList(groups?.[0]?.userList).map(({ id, name }) => ({ value: id, label: name }))
}
/** Fills in the dates that are missing. */
function addWlDate(application: Application) {
  application.applyTime = dayOrToday(application.applyTime)
  application.planReturnTime = dayOrToday(application.planReturnTime || application.applyTime)
}
/** Replaces the code of a line's unit by its name. */
async function nameUnit(line: Line) {
  const info = line.materalInfo ?? line
  if (info.materialDw) info.materialDw = (await getDictByValue('MATERIAL_UNIT', info.materialDw)) || info.materialDw
}
const scrapFields: Record<Mode, Field<Application>[]> = {
  [modes.apply]: [
    { key: 'applyTime', label: '申请日期', date: {} },
    { key: 'planReturnTime', label: '计划交回', date: {} },
    { key: 'remark', label: '报废原因', type: 'area' },
  ],
  [modes.look]: [],
  [modes.decide]: [{ key: 'sjldUser', labelKey: 'sjldName', label: '上级审批人', offers: getSjld }],
}

/** An application for repair or scrap at its step of the workflow. */
export function flowFormCtrl({ kind, item: id, ddType, signature: listed = { path: '' } }: Opening) {
  const rules = kinds[kind]
  const isScrap = kind === 'bf'
  const application = reactive<Application>({})
  const signature = reactive(listed)
  const shown = reactive({ infoList: [] as Line[], histoicFlowList: [] as Step[] })
  /** What the applicant can change. Only `keep` sends it. */
  const changeable = (paper = application) => membersOf(paper, ['remark', 'applyTime', 'planReturnTime'])
  let savedText = ''
  const load = () => http<FormData | undefined>({ method: 'post', url: rules.load, params: { id }, timeout: 50_000 })
  const paperIn = (data?: FormData) => (isScrap ? data?.materialScrapList : data?.materialServiceList)
  const state = loadOnce(async () => {
    const answer = await load()
    if (!ok(answer, '0')) {
      void alert('提示', ok(answer, '-1') ? systemError : '数据错误!')
      return false
    }
    Object.assign(application, paperIn(answer.t))
    Object.assign(shown, { infoList: asList(answer.t?.infoList), histoicFlowList: asList(answer.t?.histoicFlowList) })
    if (signature.path) application.infoFlowImagePath = signature.path
    if (isScrap && ddType === modes.apply) addWlDate(application)
    savedText = JSON.stringify(changeable())
    for (const line of shown.infoList) void nameUnit(line)
  })
  const form = keepEntered(
    { application, signature },
    {
      state,
      name: `${rules.save} ${id} ${ddType}`,
      step: () => application.rootName,
      turn: () => shown.histoicFlowList.length,
    },
  )

  async function signPost() {
    const path = (await askSignature({ goFlag: rules.goFlag }))?.path
    if (!path) return
    signature.path = path
    application.infoFlowImagePath = path
  }
  /**
   * Sees to the signature that the step needs. False when there is none: the user has been told, or is asked to sign.
   */
  async function signed() {
    const needsNone = isScrap && application.needSigna !== 'need'
    if (signature.path || needsNone) return true
    const stored = await storedSignature()
    if (stored) {
      changeUnasked(() => {
        application.infoFlowImagePath = stored
        // not kept for scrap: there it would also go out with later decisions that need no signature
        if (!isScrap) signature.path = stored
      })
      return true
    }
    if (stored === undefined) void alert('系统错误！', '')
    else if (await confirm('系统提示', '你还没有签名,是否进行电子签名?', { ok: '是', cancel: '否' })) void signPost()
    return false
  }
  function params() {
    const { infoFlowImagePath = '', infoFlowRemark = '', sjldUser: userid = '' } = application
    return { id, infoFlowImagePath, ...(isScrap ? { remark: infoFlowRemark, userid } : { infoFlowRemark }) }
  }
  const decide = flowDecision({
    url: rules.save,
    form,
    signed,
    params,
    shown: () => {
      const { rootName: waitsAt, applicantName: applicant } = application
      return { steps: shown.histoicFlowList, waitsAt, applicant }
    },
    async now() {
      const answer = await load()
      const paper = ok(answer, '0') && paperIn(answer.t)
      if (!paper) return undefined
      const steps = asList(answer.t?.histoicFlowList)
      const show = () => {
        // the applicant himself has saved what he sees
        if (ddType !== modes.decide) return
        Object.assign(application, changeable(paper))
        shown.histoicFlowList = steps
        savedText = JSON.stringify(changeable())
      }
      return { steps, waitsAt: paper.rootName, applicant: paper.applicantName, show }
    },
    seen: changeable,
  })
  /** Saves what the applicant has changed, and then takes the step or closes the form. */
  const keep = saving({
    send: (changed: object, _step: Decision | undefined) =>
      materialSave(saveBfTwoApp({ id, ...changed }), { success: '0', refusals: decidedMeanwhile }),
    lookUp: repeatable,
    settled(outcome, changed, step) {
      savedText = JSON.stringify(changed)
      return step && outcome !== 'leave' ? decide(step) : closeSaved(outcome)
    },
  })

  return {
    title: rules.name + { [modes.apply]: '申请', [modes.look]: '详情', [modes.decide]: '审批' }[ddType],
    state,
    application,
    shown,
    fields: isScrap ? scrapFields[ddType] : [],
    signPost,
    /** Passes, returns or resubmits the application. What the applicant has changed in it is saved before. */
    applySave: once(async (decision: Decision) => {
      const entered = changeable()
      await (JSON.stringify(entered) === savedText ? decide(decision) : keep(entered, decision))
    }),
    save: once(() => keep(changeable(), undefined)),
  }
}
