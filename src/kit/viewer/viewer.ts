import { openPopup } from '@/core/feedback'

/**
 * Shows pictures over the whole screen: `viewPictures(addresses, 2)` begins with the third. Swipe between them, pinch to
 * enlarge, close with a tap or the back key. `held` is told which one was pressed long; the viewer closes when it
 * answers true.
 */
export const viewPictures = (pictures: string[], start = 0, held?: (picture: string) => Promise<boolean>) =>
  openPopup<void>(() => import('./Viewer.vue'), { pictures, start, held })
