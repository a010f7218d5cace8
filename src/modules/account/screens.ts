import { screen } from '@/core/screens'

export const screens = {
  personalCenter: screen(() => import('./personalCenter.vue')),
  setting: screen(() => import('./setting.vue')),
  safety: screen(() => import('./safety.vue')),
  update: screen(() => import('./update.vue')),
  tongYongSet: screen(() => import('./tongYongSet.vue')),
  newInfo: screen(() => import('./newInfo.vue')),
  myInfo: screen(() => import('./myInfo.vue')),
  modify: screen(() => import('./modify.vue')),
  // whoever has forgotten his password cannot log in first
  modifyPassword: screen(() => import('./modifyPassword.vue'), {}, { open: true }),
  about: screen(() => import('./about.vue')),
  qrCodeDownload: screen(() => import('./qrCodeDownload.vue')),
  wpaint: screen(() => import('./wpaint.vue')),
  face: screen(() => import('./face.vue')),
  faceGroup: screen(() => import('./faceGroup.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
