import { alert } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'

/** The record as the server has it now: the row that was tapped may be of this morning, and hold less. */
export async function storedRecord<R>(url: string, id?: string): Promise<R | undefined> {
  const answer = await http<R | undefined>({ method: 'post', url, params: { id } })
  if (ok(answer, '0') && answer.t) return answer.t
  await alert('提示', refusalText(answer) || '记录加载失败')
}
