import { effectScope } from 'vue'
import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { saySame } from '@/kit/draft/enteredForm'
import { draftsInDoubt, draftsNamed } from '@/kit/draft/keptDraft'
import { recordDraft } from '@/kit/draft/recordDraft'
import { unlessLost } from '@/kit/load/unlessLost'
import { deleteFile, recordPhotos } from './recordPhotos'
import { savedRecord, type StoredRecord } from './requests'

/** The draft of the detection at one tower of a plan. */
export const detectionDraft = (planDayId: string, towerId = '') => `jsjd_${planDayId}_${towerId}`

/**
 * Ends the drafts of records whose submission got no answer, though it has arrived. Their towers are done by now, and no
 * longer open the form in which the user would learn that, and that what he has changed since is not on the server.
 */
export async function settleSubmitted(planDayId: string, isShown: () => boolean) {
  for (const name of draftsInDoubt(detectionDraft(planDayId))) {
    const { id = '' } = draftsNamed(name).find(draft => draft.name === name) ?? {}
    const record = await unlessLost(savedRecord(id, true))
    if (!isShown()) return
    if (record && String(record.status) === '2') await settle(name, record)
  }
}
async function settle(name: string, { towerName = '', detectionUser }: StoredRecord) {
  const isColleagues = !!detectionUser && detectionUser !== context.user.id
  const { entries = [], attempts = [] } = draftsNamed(name).find(draft => draft.name === name) ?? {}
  const scope = effectScope(true)
  const draft = scope.run(() => recordDraft({ name, fresh: () => ({}), ownNote: true, photos: recordPhotos }))!
  await draft.ready()
  const photos = [...draft.photos.photos]
  const isAsSent = saySame(attempts.at(-1)?.content?.entries ?? [], entries) && !photos.some(photo => photo.waits)
  draft.goOnAfterArrival()
  await Promise.all(photos.map(deleteFile))
  scope.stop()
  if (isColleagues) void alert('提示', `${towerName}的检测已由同事提交，请核对是否包含您填写的内容。`)
  else if (!isAsSent) void alert('提示', `${towerName}上次的检测已提交成功，但不含此后的修改。`)
}
