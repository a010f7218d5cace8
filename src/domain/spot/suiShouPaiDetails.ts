import { context } from '@/core/context'
import { alert, once, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { recordIn, stepTaken } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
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
  const save = saving({
    wait: '正在提交...',
    async send(auditContent: string) {
      const params = { id: state.record.id, auditContent, auditUser: context.user.id }
      const answer = await http({ method: 'post', url: '/pat/updateOlvuPatRecord', params })
      if (ok(answer, '1')) return true
      showToastTop(answer.flag ?? '审核失败，请重试!')
    },
    lookUp: stepTaken({
      from: () => state.record.auditState,
      async now() {
        const answer = recordIn(await http<SpotRecord | undefined>(detailOf(id)), '1')
        const record = 'refused' in answer ? undefined : answer.rows.at(0)
        if (!record) return
        // the server names the auditor by his id alone, which would tell the user nothing of a colleague
        const isOwn = String(record.auditUser) === String(context.user.id)
        return { record, at: record.auditState, by: isOwn ? context.user.id : undefined }
      },
      leave: () => openWeekList(),
    }),
  })
  return {
    state,
    loading,
    audit: once(async () => {
      if (!state.opinion) return alert('随手拍', '请输入审核意见！')
      if (await save(state.opinion)) openWeekList()
    }),
  }
}
