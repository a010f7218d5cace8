import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { closeSaved, materialSave } from '@/domain/material/answers'
import { type Signature, signFirst, type SignFor, signForm } from '../applications/signature'
import { keepEntered, stepTaken } from '@/kit/saving'
import { allPages, type Page, type Refusal } from '@/kit/list'
import type { Field } from '@/kit/form'
import { contentOf } from '../applications/paperContent'
import { approvalFlag, decided, type Line, type Paper, results } from '../applications/papers'
import { saveRequest } from '../applications/requests'
import { toDecide } from './requests'
import { chooseSuperior, chooseSuperiors, type Superiors } from './superiors'

// The older way of approval, without the server's workflow: each approver chooses who decides after him, and the phone
// sends the status that the paper then has.

interface Decision extends Superiors {
  /** "01" agreed, "02" refused. */
  result: string
  remark: string
}
/** The approver's signature. */
interface Signed {
  signature?: Signature
}
/** A list hands on its own `signed`: one signature serves all decisions that are taken from it. */
interface Opening {
  item: Paper
  signed?: Signed
}
interface ApprovalKind {
  title: string
  /** The title of its alerts, and of the question for the signature. */
  alerts?: string
  signs: SignFor
  inspection?: boolean
  remarkOptional?: boolean
  /** The status at which the last approver decides. */
  last: number
  /** Only one person can be chosen to decide next, and is sent as a bare id. */
  oneAbove?: boolean
  save: string
  /** The pages of the list that the paper stands in. */
  listed: (pageNo: number) => Promise<Page<Paper> | Refusal>
  /** The members that are sent, as this kind of paper spells them. */
  body(sent: { approvers: string; result: string; status: string; flag: string }, paper: Paper, lines: Line[]): object
}

/** The status of a paper as a number; 0 where it cannot be read. */
const statusOf = ({ sStatusStr, sstatus, sStatus }: Paper) =>
  [sStatusStr, sstatus, sStatus].map(Number).find(status => status >= 1) ?? 0

function approval({ item, signed: signedBefore = {} }: Opening, kind: ApprovalKind) {
  const { content, state } = contentOf(item, kind.inspection)
  const form = reactive<Decision>({ result: '', remark: '', approverIds: '', approverNames: '' })
  const signed: Signed = reactive(signedBefore)
  // a paper whose status cannot be read has 0, and can still be decided
  const status = statusOf(item)
  const isLast = status === kind.last
  const isNextToLast = status === kind.last - 1
  const kept = keepEntered({ form, signed }, { name: `${kind.save} ${item.id}`, step: () => String(status) })
  const ended = status > kind.last || [item.sFlag, item.sflag].includes(approvalFlag.ended)
  const fields: Field<Decision>[] = [
    { key: 'result', label: '审批意见', type: 'radio', items: results, required: true },
    {
      key: 'approverIds',
      labelKey: 'approverNames',
      label: '上级审批人',
      placeholder: isNextToLast ? '不选则审批到此结束' : '请选择',
      when: ({ result }) => result === decided.agreed && status < kind.last,
      choose: kind.oneAbove ? chooseSuperior : chooseSuperiors,
    },
    { key: 'remark', label: '审批备注', type: 'area', required: !kind.remarkOptional },
  ]

  /** The paper's status now, 'gone' where it has left the user's list; nothing where the server does not say. */
  async function statusNow() {
    const list = await allPages(kind.listed, paper => paper.id === item.id)
    if ('refused' in list) return undefined
    const paper = list.rows.find(({ id }) => id === item.id)
    return paper ? statusOf(paper) || undefined : 'gone'
  }
  const send = kept.saving({
    decision: () => results.find(({ value }) => value === form.result)?.label,
    send: (json: object) => materialSave(saveRequest(kind.save, json), { success: '0' }),
    // the list does not say who has decided: the user is told to check whether it was he
    lookUp: stepTaken({
      asksFirst: true,
      from: () => status,
      now: async () => ({ record: item, at: await statusNow() }),
    }),
    settled: closeSaved,
  })
  const save = send.by(async () => {
    const { result, remark } = form
    const { signature } = signed
    if (!signature) return signFirst(signed, kind.signs, kind.alerts)
    if (!result) return alert(kind.alerts ?? '提示', '请填写审批意见！')
    if (!remark.trim() && !kind.remarkOptional) return alert(kind.alerts ?? '提示', '请填写审批备注！')
    const approvers = result === decided.agreed ? form.approverIds : ''
    // the next to last approver may choose nobody, and so has the last word himself. Where an earlier one chooses
    // nobody, the paper goes on, and the server finds the next approver
    const ends = result === decided.refused || isLast || (isNextToLast && !approvers)
    const json = {
      approver: context.user.id,
      approveRemark: remark,
      approverSignPath: signature.path,
      approverSignName: signature.name,
      ...kind.body(
        {
          approvers,
          result,
          status: status ? `0${status + 1}` : '',
          flag: ends ? approvalFlag.ended : approvalFlag.running,
        },
        item,
        content.value.lines,
      ),
    }
    await send(json)
  })
  const sign = () => signForm(signed, kind.signs)
  return { title: kind.title, item, content, state, ended, form, fields, signed, sign, save }
}
export type Approval = ReturnType<typeof approval>

export const wxshCtrl = (opening: Opening) =>
  approval(opening, {
    title: '维修审核',
    signs: { goFlag: '4' },
    last: 4,
    save: 'saveWxsh',
    listed: toDecide.repairs,
    body({ approvers: approverIds, result: sresult, status: sStatus, flag: sflag }, { id: sid, mcode: mCode }) {
      return { sid, approverIds, sresult, sStatus, sflag, mCode }
    },
  })
export const jcshCtrl = (opening: Opening) =>
  approval(opening, {
    title: '检测审核',
    alerts: '温馨提示',
    signs: { goFlag: '2' },
    inspection: true,
    last: 2,
    save: 'saveJcSh',
    listed: toDecide.inspections,
    body({ approvers: approveIds, result: shResult, status: sstatus, flag: sflag }, { id: sqId, mcode }, lines) {
      const unitId = context.user.office?.id
      return { sqId, approveIds, shResult, materialInfoList: lines, unitId, sstatus, sflag, mcode }
    },
  })
export const bfshCtrl = (opening: Opening) =>
  approval(opening, {
    title: '物资报废审核',
    signs: { goFlag: '6', name: '物资报废审核' },
    remarkOptional: true,
    last: 4,
    oneAbove: true,
    save: 'saveBfsh',
    listed: toDecide.scraps,
    body({ approvers: approverIds, result: sResult, status: sStatus, flag: sFlag }, { id: sId }) {
      return { sId, approverIds, sResult, sStatus, sFlag }
    },
  })
