import type { Life, Unconfirmed } from '@/core/screens'

/** The bar in which a screen asks about a record that has gone out of it. Each form has one, and each button of a list. */
export function barIn({ unconfirmed }: Life, part?: string) {
  const key = {}
  return {
    isUp: () => unconfirmed.has(key),
    show: (asked: Unconfirmed) => void unconfirmed.set(key, { ...asked, part }),
    clear: () => void unconfirmed.delete(key),
  }
}
export type Bar = ReturnType<typeof barIn>
