import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, confirm, loading, once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { materialLoad, systemError } from '@/domain/material/answers'
import { loadOnce } from '@/kit/load'
import { type Line, type Paper, withBothIds } from './papers'
import { listRequest } from './requests'

export interface Decided {
  approverName?: string
  shResult?: string
  approveRemark?: string
  approveTimeStr?: string
}
/** The items of an application, and the decisions on it. The server tells the decisions only of an inspection. */
export function contentOf(paper: Paper, inspection?: boolean) {
  const content = shallowRef({
    lines: asList(paper.materialWxInfoList ?? paper.materialBfInfoList),
    decisions: [] as Decided[],
  })
  const state = loadOnce(async () => {
    if (!inspection) return
    const params = { 'mdApproval.approver': context.user.id, sId: paper.id }
    const stored = await materialLoad<{ mdList?: Line[]; approverList?: { mdApproval?: Decided }[] } | undefined>({
      ...listRequest('getJcWzShList', params),
      method: 'post',
    })
    if (!stored) return false
    const lines = asList(stored.mdList).map(withBothIds)
    content.value = {
      // the server may list an item twice
      lines: lines.filter((line, at) => !line.mcid || lines.findIndex(({ mcid }) => mcid === line.mcid) === at),
      decisions: asList(stored.approverList).flatMap(step => step.mdApproval ?? []),
    }
  })
  return { content, state }
}

/** An item of an earlier application, as it stands today. */
interface Earlier extends Line {
  useFlag?: string
  checkFlag?: string
  mcmFlag?: string
  mcdFlag?: string | number
}
const isAvailable = ({ useFlag, checkFlag }: Earlier) => useFlag === '06' && checkFlag === '01'
/** Whether the last movement of an item (`mcmFlag`) was into the store, and nobody has applied for it since ("02"). */
const isUsable = ({ mcmFlag = '', mcdFlag, checkFlag }: Earlier) =>
  ['010', '020', '030'].includes(mcmFlag) && Number(mcdFlag) === 1 && checkFlag !== '02'

const earlierLines = (sId: string) => http<Earlier[]>(listRequest('getWzJcBysIdList', { sId }, 5000))
/** Those items of an earlier inspection that can be applied for now. Nothing where the server does not say. */
export async function stillUsable(sId: string) {
  const answer = await earlierLines(sId)
  return ok(answer, '0') ? asList(answer.t).filter(line => isAvailable(line) || isUsable(line)) : undefined
}
/** Begins a new application for inspection with the items of an earlier one. Those that are not in store stay out. */
export const applyAgain = once(async (item: Paper) => {
  const answer = await loading(() => earlierLines(item.id))
  if (!ok(answer, '0')) return alert('提示', ok(answer, '-1') ? systemError : '暂未获取申请信息！')
  const lines = asList(answer.t)
  if (lines.every(isAvailable)) return goto('jcsq', { item, wzList: lines })
  const wzList = lines.filter(isUsable)
  const lacking = wzList.length ? `有${lines.length - wzList.length}个物资` : '所有物资都'
  if (await confirm('提示信息', `该申请单${lacking}未入库或暂不可用，确认继续申请？`)) goto('jcsq', { item, wzList })
})
