import { context } from '@/core/context'
import { goto } from '@/core/screens'
import type { Actions, RowLook } from '@/kit/list/listTable'
import { kindOf } from '../common/assumed'
import { byKind } from '../common/byKind'
import { act, listOf } from '../common/service'
import { keywordList, statusList } from '../common/statusList'
import type { Listed } from './requests'

const tabs = [
  { code: '1', label: '待提交', statuses: ['0', '3'] },
  { code: '2', label: '审批中', statuses: ['1', '2'] },
  { code: '3', label: '待出库', statuses: ['5', '6'] },
  { code: '4', label: '已出库', statuses: ['7'] },
]
const states = { device: ['applyDetail', 'applyAgain'], consumable: ['hcApplyDetail', 'hcApplyAgain'] } as const
const operations = { device: ['deleteApply', 'cancleApply'], consumable: ['deleteHcApply', 'cancleHcApply'] } as const

const withdrawn = (row: Listed) =>
  byKind(row, kind => act(operations[kind][1], { params: { id: row.id } }, { success: '0' }).then(() => true))

function look(row: Listed): RowLook {
  const stage = tabs.find(tab => tab.statuses.includes(String(row.status)))
  const kind = { device: '设备领用', consumable: '耗材领用' }
  return {
    title: row.applyNo,
    right: String(row.status) === '3' ? '已退回' : stage?.label,
    tone: String(row.status) === '3' ? 'bad' : stage?.code === '2' ? 'warn' : undefined,
    lines: [kind[kindOf(row)!], row.reason, row.lyDate],
  }
}
const open = (row: Listed) => byKind(row, kind => goto(states[kind][0], { applyId: row.id }))
const actions = (row: Listed, question: string): Actions => {
  const draft = ['0', '3'].includes(String(row.status))
  return [
    draft && {
      label: '删除',
      look: 'danger',
      run: () => byKind(row, kind => act(operations[kind][0], { params: { id: row.id } }).then(() => true)),
      after: 'reload',
    },
    String(row.status) === '1' && {
      label: '撤回',
      confirm: ['请确认', question],
      run: () => withdrawn(row),
      after: 'reload',
    },
    draft && {
      label: '修改提交',
      look: 'main',
      run: () => byKind(row, kind => goto(states[kind][1], { applyId: row.id })),
    },
  ]
}
const me = () => ({ operatorId: context.user.id })

/** The user's requisitions of devices and consumables. */
export const reqApplyCtrl = () =>
  statusList<Listed>({
    title: '领用申请',
    tabs,
    load: params => listOf('getApplyOrder', { ...me(), applyType: '1', ...params }),
    row: look,
    open,
    actions: row => actions(row, '是否确定撤回？'),
    corner: () => ({ label: '查找', run: () => goto('getNewPage') }),
    buttons: () => [
      { label: '申请耗材', icon: 'plus', run: () => goto('addHcApply') },
      { label: '申请设备', icon: 'plus', look: 'main', run: () => goto('addReqApply') },
    ],
  })

export const getNewPageCtrl = () =>
  keywordList<Listed>({
    title: '设备申请',
    find: variableName => listOf('getApplyOrderPage', { ...me(), variableName }),
    row: look,
    open,
    actions: row => actions(row, kindOf(row) === 'consumable' ? '是否确定消单' : '是否确定撤回？'),
  })
