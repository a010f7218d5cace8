import { screen } from '@/core/screens'

const hub = () => import('./hub.vue')
export const screens = {
  dshwjlistDangerRecord: screen(hub, { edition: 'city' }),
  backLog: screen(hub, { edition: 'province' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
