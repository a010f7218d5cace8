import { beforeLeaving, goHome, useShown } from '@/core/screens'

/** For a screen that a message has opened: whoever leaves it goes home. */
export function leadsHome() {
  const shown = useShown()
  beforeLeaving(async () => {
    // the user goes home from a screen above this one: it may close too
    if (!shown.value) return true
    void goHome()
    return false
  })
}
