/*
 * Scans a barcode in a popup; no result gives an empty text.
 */
import { openPopup } from '@/core/feedback'
import type { Commands } from '.'

export const commands: Commands = {
  'BarcodeScanner scan': async () => ({ text: (await openPopup<string>(() => import('./ScanPage.vue'))) ?? '' }),
}
