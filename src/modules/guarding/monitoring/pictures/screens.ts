import { screen } from '@/core/screens'

const pictures = () => import('./pictureList.vue')

export const screens = {
  transPictureInfo: screen(pictures, { edition: 'latest' }),
  transHistoryPictureInfo: screen(pictures, { edition: 'history' }),
  weipaiTransPictureInfo: screen(pictures, { edition: 'patrol' }),
  transPictureDetail: screen(() => import('./transPictureDetail.vue')),
  messagePush: screen(() => import('./messagePush.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
