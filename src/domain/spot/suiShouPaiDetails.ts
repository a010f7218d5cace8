import { context } from '@/core/context'
import { alert, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { hasStored } from '@/core/refusals'
import { keepEntered, stepTaken } from '@/kit/saving'
import { recordIn } from '@/kit/list'
import { loadOnce } from '@/kit/load'
import { reactive, toRef } from 'vue'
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
  const step = () => String(state.record.auditState)
  const kept = keepEntered({ opinion: toRef(state, 'opinion') }, { state: loading, step })
  const save = kept.saving({
    wait: '正在提交...',
    decision: () => state.opinion,
    async send() {
      const params = { id: state.record.id, auditContent: state.opinion, auditUser: context.user.id }
      const answer = await http({ method: 'post', url: '/pat/updateOlvuPatRecord', params })
      if (hasStored(answer, '1')) return true
      showToastTop(answer.flag ?? '审核失败，请重试!')
    },
    lookUp: stepTaken({
      // the server takes a second audit in place of the first
      asksFirst: true,
      sent: step,
      from: state => state,
      async now() {
        const record = recordIn(await http<SpotRecord | undefined>(detailOf(id)), '1').rows?.at(0)
        if (!record) return
        // the server names the auditor by his id alone, which would tell the user nothing of a colleague
        const isOwn = String(record.auditUser) === String(context.user.id)
        return { record, at: record.auditState, isOwn }
      },
    }),
    leave: () => openWeekList(),
  })
  return {
    state,
    loading,
    audit: save.by(async () => {
      if (!state.opinion) return alert('随手拍', '请输入审核意见！')
      await save()
    }),
  }
}
