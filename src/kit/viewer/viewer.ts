import { openPopup } from '@/core/feedback'

/**
 * Shows pictures over the whole screen, from the one at the place `start` on: `viewPictures(addresses, 2)`. Swipe between
 * them, pinch to enlarge, close with a tap or the back key. `held` is told which one was pressed long; the viewer closes
 * when it answers true.
 */
export const viewPictures = (pictures: string[], start = 0, held?: (picture: string) => Promise<boolean>) =>
  openPopup<void>(() => import('./Viewer.vue'), { pictures, start, held })
