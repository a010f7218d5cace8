import { screen, type ScreenTable } from '@/core/screens'

const capture = () => import('./suiShouPaiForUpload.vue')
export const screens: ScreenTable = {
  suiShouPai: screen(() => import('./suiShouPai.vue')),
  suiShouPaiDetails: screen(() => import('./suiShouPaiDetails.vue')),
  suiShouPaiForUploadPic: screen(capture, { kind: 'picture' }),
  suiShouPaiForUploadVoice: screen(capture, { kind: 'voice' }),
  suiShouPaiForUploadVideo: screen(capture, { kind: 'video' }),
}
