import { account } from '@/core/context'
import { locals, storedList } from '@/core/locals'

declare module '@/core/locals' {
  interface Stored {
    /** Under the account: the papers that the user has signed himself on this phone, each with the place. */
    [key: `signed_${string}`]: string[]
  }
}
const key = () => `signed_${account()}` as const
/** Whether the user knows his own signature to stand there. */
export const hasSigned = (paper: string, slot: string) => storedList(key()).includes(`${paper} ${slot}`)
export function noteSigned(paper: string, slots: readonly string[]) {
  const added = slots.map(slot => `${paper} ${slot}`)
  const others = storedList(key()).filter(signed => !added.includes(signed))
  try {
    locals.setObject(key(), [...others, ...added].slice(-60))
  } catch {
    // a full phone: he is asked once more
  }
}
