/*
 * Maps one screen name to its lazily imported globe page, and merges it into States.
 */
import { screen } from '@/core/screens'

export const screens = { GlobeMapIndex: screen(() => import('./GlobeMapIndex.vue')) }
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
