import { alert, busy, confirm } from '@/core/feedback'
import { http } from '@/core/http'

/**
 * Takes equipment out of service at once, after a question; `code` is that of its kind ("01" conductors ... "08" towers).
 * Answers true when the server has answered: whatever it decided, the list has to be loaded again.
 */
export async function tingYun(label: string, code: string, ids: string) {
  if (!(await confirm('停运', `确定将在运${label}进行停运吗？`))) return false
  const params = { ids, type: code }
  const answer = await busy('提交中...', 60_000, () =>
    http<string>({ method: 'get', url: '/baseChange/tingYun', params }),
  )
  void alert('提示', answer.t ?? '')
  return true
}
