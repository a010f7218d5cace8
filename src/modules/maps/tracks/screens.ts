import { screen } from '@/core/screens'

/** The ways that linemen have found to towers: recorded, uploaded, and followed by the next one. */
export const screens = {
  guijicaiji: screen(() => import('./guijicaiji.vue')),
  guijiList: screen(() => import('./guijiList.vue')),
  guijishow: screen(() => import('./guijishow.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
