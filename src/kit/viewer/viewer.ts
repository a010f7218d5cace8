import { openPopup } from '@/core/feedback'

/**
 * Shows pictures over the whole screen: `viewPictures(addresses, 2)` begins with the third. Swipe between them, pinch
 * to enlarge, close with a tap or the back key. `whenHeld` runs at a long press on a picture; the viewer closes when it
 * returns true.
 */
export const viewPictures = (pictures: string[], start = 0, whenHeld?: (picture: string) => Promise<boolean>) =>
  openPopup<void>(() => import('./Viewer.vue'), { pictures, start, whenHeld })
