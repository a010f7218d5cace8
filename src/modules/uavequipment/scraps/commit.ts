import { shallowRef } from 'vue'
import { once } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { loadOnce } from '@/kit/load/loadOnce'
import { isWithApplicant } from '../common/applying'
import { attachmentBase } from '../common/attachments'
import type { ScrapApplication } from '../common/papers'
import { act, recordOf, waiting } from '../common/service'
import { kinds } from './kinds'

export interface CommitParams {
  /** "0" scrap, "1" loss; or the application's id, from openers that have no `scrapId`. */
  item?: string
  scrapId?: string
  /** Without the accident. */
  brief: boolean
}

/** A saved application before its applicant, who hands it in or deletes it. */
export function commitCtrl({ item, scrapId }: CommitParams) {
  const kind = Object.values(kinds).find(other => other.item === String(item))
  const record = shallowRef<ScrapApplication>({})
  const base = attachmentBase()
  const state = loadOnce(async () => {
    const loaded = await recordOf<ScrapApplication>('getScrapDetail', { scrapId: scrapId || item }, '0')
    if (loaded) record.value = loaded
    return !!loaded
  })
  /** The list then shows what the service has, whatever it answered. */
  const step = (operation: string) =>
    once(async () => {
      await act(operation, { params: { id: record.value.id } })
      if (kind) returnTo(kind.list)
      else await waiting(state.again)
    })
  return {
    title: kind ? `${kind.name}详情` : '',
    state,
    record,
    base,
    open: () => state.ready && isWithApplicant(record.value),
    commitScrap: step('commitScrap'),
    deleteScrap: step('deleteScrap'),
  }
}
