/*
 * Maps screen names to pages that load on demand, and merges those names with their parameters
 * into the `States` type of the screens module.
 */
import { screen } from '@/core/screens'

const list = () => import('./channelList.vue')
const checkIn = () => import('./qianDao_tdkh.vue')

/**
 * Entries sharing a page differ in their preset parameters only.
 */
export const screens = {
  tongdaoXunshiForRenWuList: screen(list, { kind: 'task' }),
  tongdaoXunshiList: screen(list, { kind: 'periodic' }),
  tongdaoXunshiJiluList: screen(() => import('./tongdaoXunshiJiluList.vue')),
  qianDao_tdkh: screen(checkIn),
  qianDao_tdkh_dwh: screen(checkIn, { points: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
