import { screen } from '@/core/screens'

const offline = { offline: true }
const capture = () => import('./suiShouPaiForUpload_offline.vue')

export const screens = {
  suiShouPai_offline: screen(() => import('./suiShouPai_offline.vue'), {}, offline),
  suiShouPaiForUploadPic_offline: screen(capture, { kind: 'picture' }, offline),
  suiShouPaiForUploadText_offline: screen(capture, { kind: 'text' }, offline),
  suiShouPaiForUploadVoice_offline: screen(capture, { kind: 'voice' }, offline),
  suiShouPaiForUploadVideo_offline: screen(capture, { kind: 'video' }, offline),
  // of a record that the server has
  suiShouPaiDetails_offline: screen(() => import('@/domain/spot/suiShouPaiDetails.vue'), {}, offline),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
