import { alert, notice, toast } from '@/core/feedback'

/** How the user is told: by a toast at the top or bottom, a notice over the screen, an alert, or a function. */
export type Telling = 'toast' | 'bottom' | 'notice' | 'alert' | ((text: string) => unknown)

export function tell(text: string, how: Telling) {
  if (typeof how === 'function') how(text)
  else if (how === 'alert') void alert('提示', text)
  else if (how === 'notice') void notice(text)
  else toast(text, how === 'bottom' ? 'bottom' : 'top')
}

/** A reason not to send a form, and the words in which the user is told of it. */
export type Check = readonly [failed: boolean, text: string]
export const firstFailure = (checks: readonly Check[]) => checks.find(([failed]) => failed)?.[1]

/** Brings the field that has this gap into sight: in a long form it may lie far from the button that was tapped. */
function scrollToGap(gap: string) {
  const fields = [...document.querySelectorAll('[data-screen]')].at(-1)?.querySelectorAll<HTMLElement>('[data-gap]')
  const field = [...(fields ?? [])].find(({ dataset }) => dataset.gap === gap)
  field?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

/**
 * Tells the first check that fails, and shows its field; true when none does.
 *
 *     if (!passes([...gaps(fields, form), [!photos.length, '请拍摄照片！']], 'notice')) return
 */
export function passes(checks: readonly Check[], how: Telling) {
  const failure = firstFailure(checks)
  if (failure === undefined) return true
  tell(failure, how)
  scrollToGap(failure)
  return false
}
