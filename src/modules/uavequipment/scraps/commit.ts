import { shallowRef } from 'vue'
import { once } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import { isSafeToDelete, showsTheSame } from '@/kit/form/seenFirst'
import { loadOnce } from '@/kit/load/loadOnce'
import { isWithApplicant } from '../common/applying'
import { attachmentBase } from '../common/attachments'
import type { ScrapApplication } from '../common/papers'
import { act, latestOf, recordOf, waiting } from '../common/service'
import { kinds } from './kinds'

export interface CommitParams {
  /** "0" scrap, "1" loss. Some screens give the application's id here, and no `scrapId`. */
  item?: string
  scrapId?: string
  /** Without the accident. */
  brief: boolean
}

/** A saved application, for its applicant: he hands it in or deletes it. */
export function commitCtrl({ item, scrapId }: CommitParams) {
  const kind = Object.values(kinds).find(other => other.item === String(item))
  const record = shallowRef<ScrapApplication>({})
  const base = attachmentBase()
  const state = loadOnce(async () => {
    const loaded = await recordOf<ScrapApplication>('getScrapDetail', { scrapId: scrapId || item }, '0')
    if (loaded) record.value = loaded
    return !!loaded
  })
  const readAgain = async () =>
    (record.value = (await latestOf('getScrapDetail', { scrapId: record.value.id })) ?? record.value)
  /** Returns the function that takes the step. A refusal is told; the list then shows how the application stands. */
  const step = (
    operation: string,
    isAsShown: (shows: () => unknown, read: () => Promise<unknown>) => Promise<boolean>,
  ) =>
    once(async () => {
      // handed in from elsewhere, it may have been approved by now
      if (!(await isAsShown(() => record.value.status, readAgain))) return
      await act(operation, { params: { id: record.value.id } }, { success: 'any' })
      if (kind) returnTo(kind.list)
      else await waiting(state.again)
    })
  return {
    title: kind ? `${kind.name}详情` : '',
    state,
    record,
    base,
    maySubmit: () => state.ready && isWithApplicant(record.value),
    steps: () => goto('bdApprovalRecord', { relaId: record.value.id! }),
    commitScrap: step('commitScrap', showsTheSame),
    deleteScrap: step('deleteScrap', isSafeToDelete),
  }
}
