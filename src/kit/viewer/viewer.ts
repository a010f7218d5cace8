import { openPopup } from '@/core/feedback'

/**
 * Shows pictures over the whole screen: `viewPictures(addresses, 2)` begins with the third. Swipe between them, pinch to
 * enlarge, close with a tap or the back key. `longPressed` is given the picture that was pressed long; where it returns
 * true, the viewer closes.
 */
export const viewPictures = (pictures: string[], start = 0, longPressed?: (picture: string) => Promise<boolean>) =>
  openPopup<void>(() => import('./Viewer.vue'), { pictures, start, longPressed })
