import { showToastTop } from '@/core/feedback'
import type { recordDraft } from '@/kit/draft/recordDraft'

type Draft = Pick<ReturnType<typeof recordDraft>, 'ready' | 'beginNext'>

/**
 * For a form that is opened again, and whose record has arrived without its answer: tells the user, and begins the
 * next.
 */
export function goOnWithNext(draft: Draft, name: string) {
  draft.beginNext()
  showToastTop(`上次提交的${name}已保存成功`)
}
export async function endIfArrived(draft: Draft, save: { hasArrived: () => Promise<boolean> }, name: string) {
  await draft.ready()
  if (await save.hasArrived()) goOnWithNext(draft, name)
}
