import { alert, notice, toast } from '@/core/feedback'

/** How the user is told: by a toast at the top or bottom, a notice over the screen, an alert, or in a way of its own. */
export type Telling = 'toast' | 'bottom' | 'notice' | 'alert' | ((text: string) => unknown)

export function tell(text: string, how: Telling) {
  if (typeof how === 'function') how(text)
  else if (how === 'alert') void alert('提示', text)
  else if (how === 'notice') void notice(text)
  else toast(text, how === 'toast' ? 'top' : how)
}
