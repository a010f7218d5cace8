import { onLogout } from '@/core/context'
import { locals } from '@/core/locals'

declare module '@/core/locals' {
  interface Stored {
    /** What the service answered to the last signed application to scrap or write off, or to the last full receipt. */
    signData: object
  }
}
onLogout(() => locals.remove('signData'))
export function keepSignData(saved: unknown) {
  try {
    locals.setObject('signData', saved ?? {})
  } catch (failure) {
    // nothing depends on it: a full phone must not make a good save look like a failed one
    console.warn(failure)
  }
}
