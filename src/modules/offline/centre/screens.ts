/*
 * Registers the data centre's screen with the `offline` flag, typed by name.
 */
import { screen } from '@/core/screens'

export const screens = {
  offLine: screen(() => import('./offLine.vue'), {}, { offline: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
