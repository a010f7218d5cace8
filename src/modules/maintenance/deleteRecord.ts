import { alert } from '@/core/feedback'
import { http, ok } from '@/core/http'
import type { Action } from '@/kit/list/listTable'

/** The button of a row that deletes a control record. */
export const deleteRecord = (url: string, id?: string): Action => ({
  label: '删除',
  look: 'danger',
  confirm: ['删除', '确定删除吗？'],
  after: 'reload',
  async run() {
    const deleted = ok(await http({ method: 'post', url, params: { id }, timeout: 5000, quiet: true }), '0')
    if (deleted) void alert('提示', '删除成功')
    else void alert('保存失败，请重新提交！', '')
    return deleted
  },
})
