import { showToastTop } from '@/core/feedback'
import type { recordDraft } from '@/kit/draft/recordDraft'

type Draft = Pick<ReturnType<typeof recordDraft>, 'ready' | 'beginNext'>

/** Tells the user that his last record has arrived, though its answer got lost, and begins the next one. */
export function goOnWithNext(draft: Draft, name: string) {
  draft.beginNext()
  showToastTop(`上次提交的${name}已保存成功`)
}
/** For a form that is opened again: where the record in its draft has arrived already, the next one begins. */
export async function beginNextIfArrived(draft: Draft, save: { hasArrived: () => Promise<boolean> }, name: string) {
  await draft.ready()
  if (await save.hasArrived()) goOnWithNext(draft, name)
}
