import { shallowRef } from 'vue'
import { once } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import { saving } from '@/kit/saving'
import { isSafeToDelete, showsTheSame } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { findSubmitted, isWithApplicant } from '../common/applying'
import { attachmentBase } from '../common/attachments'
import type { ScrapApplication } from '../common/papers'
import { act, latestOf, recordOf, waiting } from '../common/service'
import { kinds } from './kinds'
import { ownScraps } from './lists'

export interface CommitParams {
  /** "0" scrap, "1" loss. Some screens give the application's id here, and no `scrapId`. */
  item?: string
  scrapId?: string
  /** Without the accident. */
  brief: boolean
}

/** A saved application, for its applicant: he hands it in or deletes it. */
export function commitCtrl({ item, scrapId }: CommitParams) {
  const kind = (['scrap', 'loss'] as const).find(name => kinds[name].item === String(item))
  const record = shallowRef<ScrapApplication>({})
  const base = attachmentBase()
  const state = loadOnce(async () => {
    const loaded = await recordOf<ScrapApplication>('getScrapDetail', { scrapId: scrapId || item }, '0')
    if (loaded) record.value = loaded
    return !!loaded
  })
  const readAgain = async () =>
    (record.value = (await latestOf('getScrapDetail', { scrapId: record.value.id })) ?? record.value)
  /** The list then shows how the application stands. */
  const leave = () => (kind ? returnTo(kinds[kind].list) : waiting(state.again))
  const commitScrap = saving({
    keptAs: 'commitScrap',
    about: (id: string) => id,
    // handed in from elsewhere, it may have been approved by now
    prepare: () => showsTheSame(() => record.value.status, readAgain),
    send: async (id: string) => (await act('commitScrap', id)) || void leave(),
    lookUp: findSubmitted(
      async () => (kind ? ownScraps(kind) : { refused: '' }),
      (id: string) => id,
    ),
    leave,
  })
  async function deleteScrap() {
    if (!(await isSafeToDelete(() => record.value.status, readAgain))) return
    await act('deleteScrap', record.value.id)
    await leave()
  }
  return {
    title: kind ? `${kinds[kind].name}详情` : '',
    state,
    record,
    base,
    maySubmit: () => state.ready && isWithApplicant(record.value),
    steps: () => goto('bdApprovalRecord', { relaId: record.value.id! }),
    commitScrap: once(() => commitScrap(record.value.id!)),
    deleteScrap: once(deleteScrap),
  }
}
