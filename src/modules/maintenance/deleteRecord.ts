/*
 * Builds the action that deletes a row's record: it asks first, sends one request, tells the
 * outcome in a dialog and returns whether the record is gone.
 */
import { alert } from '@/core/feedback'
import { http, ok, toldAs } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { type Action, orShownAnew } from '@/kit/list'

/** The button of a row that deletes a control record; `warning` stands before its question. */
export const deleteRecord = (url: string, id?: string, warning = ''): Action => ({
  label: '删除',
  look: 'danger',
  confirm: ['删除', `${warning}确定删除吗？`],
  after: 'reload',
  run: () =>
    orShownAnew(async () => {
      const tellNotDeleted = (reason = '') => void alert('保存失败，请重新提交！', reason)
      const deletion = http({ method: 'post', url, params: { id }, timeout: 5000, quiet: true })
      const answer = await deletion.catch(toldAs(() => tellNotDeleted()))
      // Only an answer that `ok` accepts with '0' counts as deleted; another one is told with its
      // refusal text.
      const isDeleted = ok(answer, '0')
      if (isDeleted) void alert('提示', '删除成功')
      else tellNotDeleted(refusalText(answer))
      return isDeleted
    }),
})
