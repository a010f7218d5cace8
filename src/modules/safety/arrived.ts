import { showToastTop } from '@/core/feedback'
import type { recordDraft } from '@/kit/draft/recordDraft'

type Draft = Pick<ReturnType<typeof recordDraft>, 'ready' | 'renew'>

/** A form is opened again, and its record turns out to be saved: it begins the next one, and says so. */
export function goOnWithNext(draft: Draft, name: string) {
  draft.renew()
  showToastTop(`上次提交的${name}已保存成功`)
}
export async function endIfArrived(draft: Draft, save: { hasArrived: () => Promise<boolean> }, name: string) {
  await draft.ready()
  if (await save.hasArrived()) goOnWithNext(draft, name)
}
