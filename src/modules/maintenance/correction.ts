import { loading, openPopup, toast } from '@/core/feedback'
import { type Answer, ok } from '@/core/http'
import type { businessTables } from './assumed'

/** One field of one record. Kind and field are the code's own words, never something that was typed. */
export type Business = {
  businessTable: (typeof businessTables)[keyof typeof businessTables]
  businessId: string
  businessField: 'equipName' | 'wRemarks' | 'jobCode' | 'signPath'
  businessContent: string
}

/** Lets the user put a stored text right; true when the server has the new one. */
export async function correctText(
  text: Business,
  max: number,
  send: (text: Business) => Promise<Answer>,
  typed = text.businessContent,
): Promise<boolean> {
  if (!text.businessContent) return false
  const props = { title: '内容修改', text: typed, max, emptyToo: true }
  const corrected = await openPopup<string>(() => import('@/domain/review/DescriptionSheet.vue'), props)
  if (corrected === undefined || corrected === text.businessContent) return false
  if (!corrected.trim()) {
    toast('内容不能为空！', 'bottom')
    return false
  }
  const answer = await loading(() => send({ ...text, businessContent: corrected })).catch(() => undefined)
  // without an answer the pop-up opens again, with the text as it was typed
  if (!answer) return correctText(text, max, send, corrected)
  const done = ok(answer, '0')
  toast(answer.flag || (done ? '修改成功' : '修改失败'), 'bottom')
  return done
}
