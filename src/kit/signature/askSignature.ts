import { openPopup } from '@/core/feedback'

/** Lets the user sign by hand; answers the signature as the base64 text of a PNG image, nothing when the user gave up. */
export const askSignature = (title = '请签名') => openPopup<string>(() => import('./SignatureSheet.vue'), { title })
