import { screen } from '@/core/screens'

const capture = () => import('./suiShouPaiForUpload.vue')
export const screens = {
  suiShouPai: screen(() => import('./suiShouPai.vue')),
  suiShouPaiDetails: screen(() => import('@/domain/spot/suiShouPaiDetails.vue')),
  suiShouPaiForUploadPic: screen(capture, { kind: 'picture' }),
  suiShouPaiForUploadVoice: screen(capture, { kind: 'voice' }),
  suiShouPaiForUploadVideo: screen(capture, { kind: 'video' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
