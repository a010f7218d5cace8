import { context } from '@/core/context'
import { alert, busy, once, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { guardUnsaved } from '@/kit/form/unsaved'
import { loadOnce } from '@/kit/load/loadOnce'
import { reactive } from 'vue'
import { detailOf, openWeekList, type SpotRecord } from './spotRecord'

/** One spot photo record, and the opinion of whoever audits it. */
export function suiShouPaiDetailsCtrl(id: string) {
  const state = reactive({ record: {} as SpotRecord, opinion: '' })
  const loading = loadOnce(async () => {
    const answer = await http<SpotRecord>(detailOf(id))
    if (!ok(answer, '1') || !answer.t) return false
    state.record = answer.t
    state.opinion = answer.t.auditContent ?? ''
  })
  guardUnsaved(() => state.opinion, loading)
  return {
    state,
    loading,
    audit: once(async () => {
      if (!state.opinion) return alert('随手拍', '请输入审核意见！')
      const params = { id: state.record.id, auditContent: state.opinion, auditUser: context.user.id }
      const what = { method: 'post', url: '/pat/updateOlvuPatRecord', params } as const
      const answer = await busy('正在提交...', 60_000, () => http(what))
      if (ok(answer, '1')) return openWeekList()
      showToastTop(answer.flag ?? '审核失败，请重试!')
    }),
  }
}
