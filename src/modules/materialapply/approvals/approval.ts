import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert, loading, once, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { back } from '@/core/screens'
import { materialSave, systemError } from '@/domain/material/answers'
import { commaList } from '@/domain/material/labels'
import { type Signature, signFirst, type SignFor, signForm } from '@/domain/material/signature'
import { allPages, step } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import type { Page, Refusal } from '@/kit/list/pagedList'
import type { Field } from '@/kit/form/fields'
import { guardUnsaved } from '@/kit/form/unsaved'
import { pickMany, pickOne } from '@/kit/pick/pickRows'
import { contentOf } from '../applications/indexes'
import { type Line, listed, type Paper, results, saving as request } from '../applications/papers'
import { toDecide } from './requests'

// The older approval: each approver sends the status that follows, and chooses those above him himself.

interface Decision {
  /** "01" passes it, "02" ends it. */
  result: string
  remark: string
  /** Each followed by a comma. */
  approverIds: string
  approverNames: string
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
  /** Over its alerts, and over the question for the signature. */
  alerts?: string
  signs: SignFor
  inspection?: boolean
  remarkOptional?: boolean
  /** The last status at which it is decided. */
  last: number
  /** Only one person above can be chosen, who then goes out as a bare id. */
  oneAbove?: boolean
  save: string
  /** The list on which it stands. */
  listed: (pageNo: number) => Promise<Page<Paper> | Refusal>
  /** The kinds spell the same members in three ways. */
  body(sent: { approvers: string; result: string; status: string; flag: string }, lines: Line[]): object
}

async function chooseApprovers({ approverIds }: Decision, onlyOne?: boolean) {
  type Group = { name?: string; userList?: { id: string; name: string }[] }
  const answer = await loading(() => http<Group[]>(listed('findSjshPeo')))
  if (!ok(answer, '0')) return void alert('提示', ok(answer, '-1') ? systemError : '未能获取上级审批人！')
  const rows = asList(answer.t).flatMap(({ name: unit = '', userList }) =>
    asList(userList).map(one => ({ id: String(one.id), name: one.name, unit })),
  )
  // somebody who stands in two groups is asked once
  const everyone = rows.filter((one, at) => rows.findIndex(({ id }) => id === one.id) === at)
  if (onlyOne) {
    const one = await pickOne({
      title: '上级审批人',
      rows: everyone,
      label: ({ name }) => name,
      group: ({ unit }) => unit,
    })
    return one && { approverIds: one.id, approverNames: one.name }
  }
  const chosen = await pickMany({
    title: '上级审批人',
    rows,
    chosen: rows.filter(one => approverIds.split(',').includes(one.id)),
    label: one => one.name,
    group: one => one.unit,
    least: false,
  })
  if (chosen?.length === 0) void alert('提示', '请选择人员！')
  const people = chosen && everyone.filter(one => chosen.some(({ id }) => id === one.id))
  return (
    people && { approverIds: commaList(people.map(one => one.id)), approverNames: people.map(one => one.name).join() }
  )
}

/** How far a paper has come; 0 where its status cannot be read. */
const statusOf = ({ sStatusStr, sstatus, sStatus }: Paper) =>
  [sStatusStr, sstatus, sStatus].map(Number).find(one => one >= 1) ?? 0

function approval({ item, signed: given = {} }: Opening, kind: ApprovalKind) {
  const { content, state } = contentOf(item, kind.inspection)
  const form = reactive<Decision>({ result: '', remark: '', approverIds: '', approverNames: '' })
  const signed: Signed = reactive(given)
  guardUnsaved(() => form)
  // without a status that can be read, it stays open to a decision
  const at = statusOf(item)
  const ended = at > kind.last || [item.sFlag, item.sflag].includes('02')
  const fields: Field<Decision>[] = [
    { key: 'result', label: '审批意见', type: 'radio', items: results, required: true },
    {
      key: 'approverIds',
      labelKey: 'approverNames',
      label: '上级审批人',
      placeholder: at === kind.last - 1 ? '不选则审批到此结束' : '请选择',
      when: ({ result }) => result === '01' && at < kind.last,
      choose: decision => chooseApprovers(decision, kind.oneAbove),
    },
    { key: 'remark', label: '审批备注', type: 'area', required: !kind.remarkOptional },
  ]

  async function now() {
    const all = await allPages(kind.listed, row => row.id === item.id)
    return 'rows' in all ? all.rows.find(row => row.id === item.id) : undefined
  }
  const send = saving({
    async send(json: object) {
      const paper = await now()
      if (!paper || statusOf(paper) === at) return materialSave(request(kind.save, json))
      // the status that follows was reckoned from the one that it had
      void alert('提示', '该记录已进入下一步，您的审批没有提交。')
      return 'leave'
    },
    // the list does not say who has taken a step
    lookUp: step({
      from: () => at,
      async now() {
        const record = await now()
        return record && { record, at: statusOf(record) }
      },
      leave: back,
    }),
  })
  const save = once(async () => {
    const { result, remark } = form
    const { signature } = signed
    if (!signature) return signFirst(signed, kind.signs, kind.alerts)
    if (!result) return alert(kind.alerts ?? '提示', '请填写审批意见！')
    if (!remark.trim() && !kind.remarkOptional) return alert(kind.alerts ?? '提示', '请填写审批备注！')
    const approvers = result === '01' ? form.approverIds : ''
    const ends = result === '02' || at === kind.last || (at === kind.last - 1 && !approvers)
    const json = {
      approver: context.user.id,
      approveRemark: remark,
      approverSignPath: signature.path,
      approverSignName: signature.name,
      ...kind.body(
        { approvers, result, status: at ? `0${at + 1}` : '', flag: ends ? '02' : '01' },
        content.value.lines,
      ),
    }
    const outcome = await send(json)
    if (!outcome) return
    if (outcome !== 'leave') toast('保存成功！', 'middle')
    back()
  })
  const sign = () => signForm(signed, kind.signs)
  return { title: kind.title, item, content, state, ended, form, fields, signed, sign, save }
}
export type Approval = ReturnType<typeof approval>

export const WxshCtrl = ({ item, signed }: Opening) =>
  approval(
    { item, signed },
    {
      title: '维修审核',
      signs: { goFlag: '4' },
      last: 4,
      save: 'saveWxsh',
      listed: toDecide.repairs,
      body: ({ approvers: approverIds, result: sresult, status: sStatus, flag: sflag }) => {
        return { sid: item.id, approverIds, sresult, sStatus, sflag, mCode: item.mcode }
      },
    },
  )
export const JcshCtrl = ({ item, signed }: Opening) =>
  approval(
    { item, signed },
    {
      title: '检测审核',
      alerts: '温馨提示',
      signs: { goFlag: '2' },
      inspection: true,
      last: 2,
      save: 'saveJcSh',
      listed: toDecide.inspections,
      body({ approvers: approveIds, result: shResult, status: sstatus, flag: sflag }, materialInfoList) {
        const unitId = context.user.office?.id
        return { sqId: item.id, approveIds, shResult, materialInfoList, unitId, sstatus, sflag, mcode: item.mcode }
      },
    },
  )
export const BfshCtrl = ({ item, signed }: Opening) =>
  approval(
    { item, signed },
    {
      title: '物资报废审核',
      signs: { goFlag: '6', name: '物资报废审核' },
      remarkOptional: true,
      last: 4,
      oneAbove: true,
      save: 'saveBfsh',
      listed: toDecide.scraps,
      body: ({ approvers: approverIds, result: sResult, status: sStatus, flag: sFlag }) => {
        return { sId: item.id, approverIds, sResult, sStatus, sFlag }
      },
    },
  )
