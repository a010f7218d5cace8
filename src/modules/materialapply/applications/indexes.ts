import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, confirm, loading, once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { materialLoad, materialPage, systemError } from '@/domain/material/answers'
import { askSignature, type SignFor } from '@/domain/material/signature'
import { listScreen } from '@/kit/list/listScreen'
import type { ListTable } from '@/kit/list/listTable'
import { loadOnce } from '@/kit/load/loadOnce'
import { type Line, listed, type Paper, paperLook, scrapPage, searchByTab, searchIn, withBothIds } from './papers'

declare module '@/core/context' {
  interface Context {
    /** The tabs of the user's own applications for repair, and for scrap. */
    wxglTab?: string
    bfglTab?: string
  }
}
const mine = () => ({ applicant: context.user.id })
/** The user's own applications, and on a second tab those that he has still to sign. */
const signedOrNot = (
  kept: 'wxglTab' | 'bfglTab',
  what: string,
  paper: SignFor,
  exact: (keyof Paper)[],
  anyCase: (keyof Paper)[],
): Pick<ListTable<Paper>, 'tabs' | 'search' | 'row' | 'actions' | 'renewsOnReturn'> => ({
  tabs: {
    kept,
    items: [
      { code: 'ysq', label: '已申请' },
      { code: 'dqm', label: '待签名' },
    ],
  },
  search: searchByTab({ ysq: searchIn<Paper>(exact, [...anyCase, 'sResult']), dqm: searchIn<Paper>(exact, anyCase) }),
  row: paperLook(what),
  actions: ({ id: sId }, tab) => [
    tab === 'dqm' && { label: '签名', look: 'main', run: () => askSignature({ ...paper, goFlag: '5', sId }) },
  ],
  renewsOnReturn: true,
})

export const WxglCtrl = () =>
  listScreen<Paper>({
    ...signedOrNot('wxglTab', '维修申请', {}, ['applicantName', 'applyTimeStr'], ['mcode', 'sstatus', 'remark']),
    title: '维修管理',
    pages: ({ pageNo, tab }) => materialPage(pageNo, listed(tab === 'dqm' ? 'wxglDqmList' : 'wxglIndexList', mine())),
    open: item => goto('wxglDetail', { item }),
    buttons: () => [{ label: '维修申请', look: 'main', run: () => goto('wxsq', { wxsqPageType: '1' }) }],
  })

export const bfglIndexCtrl = () =>
  listScreen<Paper>({
    ...signedOrNot(
      'bfglTab',
      '报废申请',
      { name: '报废申请' },
      ['applicantName', 'remark', 'rootName'],
      ['mCode', 'sStatus'],
    ),
    title: '报废管理',
    pages: ({ pageNo, tab }) => scrapPage(pageNo, tab === 'dqm' ? 'bfglDqmList' : 'bfglIndexList', 3),
    open: item => goto('bfglDetail', { item }),
    buttons: () => [{ label: '报废申请', look: 'main', run: () => goto('bfsq') }],
  })

/** The inspections that concern the user. */
export const inspections = (pageNo: number) =>
  materialPage<Paper>(pageNo, { ...listed('getWzJcSq', mine()), method: 'post' })
export const bySender = searchIn<Paper>(['applicantName', 'applyTimeStr', 'remark'], ['mcode'])

export const JcglCtrl = () =>
  listScreen<Paper>({
    title: '检测管理',
    pages: ({ pageNo }) => inspections(pageNo),
    search: bySender,
    row: paperLook('检测申请'),
    open: item => goto('jcsqDetail', { item }),
    buttons: () => [{ label: '检测申请', look: 'main', run: () => goto('jcsq') }],
    renewsOnReturn: true,
  })

export interface Decided {
  approverName?: string
  shResult?: string
  approveRemark?: string
  approveTimeStr?: string
}
/** The items of an application and its decisions so far. Only those of an inspection can be asked for. */
export function contentOf(item: Paper, inspection?: boolean) {
  const content = shallowRef({
    lines: asList(item.materialWxInfoList ?? item.materialBfInfoList),
    decisions: [] as Decided[],
  })
  const state = loadOnce(async () => {
    if (!inspection) return
    const params = { 'mdApproval.approver': context.user.id, sId: item.id }
    const found = await materialLoad<{ mdList?: Line[]; approverList?: { mdApproval?: Decided }[] } | undefined>({
      ...listed('getJcWzShList', params),
      method: 'post',
    })
    if (!found) return false
    const lines = asList(found.mdList).map(withBothIds)
    content.value = {
      lines: lines.filter((line, at) => !line.mcid || lines.findIndex(one => one.mcid === line.mcid) === at),
      decisions: asList(found.approverList).flatMap(one => one.mdApproval ?? []),
    }
  })
  return { content, state }
}

interface Earlier extends Line {
  useFlag?: string
  checkFlag?: string
  mcmFlag?: string
  mcdFlag?: string | number
}
/** Begins a new inspection of those items of an earlier one that can be had. */
export const applyAgain = once(async (item: Paper) => {
  const answer = await loading(() => http<Earlier[]>(listed('getWzJcBysIdList', { sId: item.id }, 5000)))
  if (!ok(answer, '0')) return alert('提示', ok(answer, '-1') ? systemError : '暂未获取申请信息！')
  const lines = asList(answer.t)
  if (lines.every(line => line.useFlag === '06' && line.checkFlag === '01'))
    return goto('jcsq', { item, wzList: lines })
  const wzList = lines.filter(line => ['010', '020', '030'].includes(line.mcmFlag ?? '') && Number(line.mcdFlag) === 1)
  const lacking = wzList.length ? `有${lines.length - wzList.length}个物资` : '所有物资都'
  if (await confirm('提示信息', `该申请单${lacking}未入库或暂不可用，确认继续申请？`)) goto('jcsq', { item, wzList })
})
