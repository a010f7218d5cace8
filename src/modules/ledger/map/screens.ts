import { screen } from '@/core/screens'

/** A line, a tower or a station on the map, with its figures. */
export const screens = {
  lineTzTj: screen(() => import('./lineTzTj.vue')),
  towerTzTj: screen(() => import('./towerTzTj.vue')),
  deptTzTj: screen(() => import('./deptTzTj.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
