import { locals } from '@/core/locals'

declare module '@/core/locals' {
  interface Stored {
    /**
     * What the service answered when an application to scrap or write off was last signed, or all devices of a repair
     * were last received.
     */
    signData: object
  }
}
export function keepSignData(saved: unknown) {
  try {
    locals.setObject('signData', saved ?? {})
  } catch (failure) {
    // nothing depends on it: a full phone must not make a good save look like a failed one
    console.warn(failure)
  }
}
