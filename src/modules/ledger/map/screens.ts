import { screen, type ScreenTable } from '@/core/screens'

/** A line, a tower or a station on the map, with its figures. */
export const screens: ScreenTable = {
  lineTzTj: screen(() => import('./lineTzTj.vue')),
  towerTzTj: screen(() => import('./towerTzTj.vue')),
  deptTzTj: screen(() => import('./deptTzTj.vue')),
}
