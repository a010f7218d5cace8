/*
 * Ties state names of the patrol rates to the components and controllers that show them. Several
 * names share one loader and differ in the parameters fixed here. The loaders wrap dynamic
 * imports, so a module is not fetched until its loader is called.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const overview = () => import('./xsStatistics.vue')
const lines = () => import('./lineRates.vue')
const towers = () => import('./xsTowerDetail')
const cameras = () => import('./cameraLists.vue')

export const screens = {
  deptTJMore: screen(() => import('./deptTJMore.vue')),
  deptUserTJMore: screen(() => import('./deptUserTJMore.vue')),
  xsStatistics: screen(overview),
  xsOfficeStatistics: screen(overview),
  xlXsStatistics: screen(lines, { list: 'byLine', jrTjtype: '2' }),
  rxJxStatistics: screen(lines, { list: 'byMeans' }),
  zyZxStatistics: screen(lines, { list: 'byMajor' }),
  xsTowerDetail: listState(towers, 'xsTowerDetailCtrl', { paged: true }),
  xsMajorTowerDetail: listState(towers, 'xsTowerDetailCtrl', { paged: false }),
  wpStatisticsByLine: screen(cameras, { list: 'lines' }),
  wpDeviceDetail: screen(cameras, { list: 'devices' }),
  wpXunshiDetail: screen(cameras, { list: 'patrolled' }),
  wpWeixunDetail: screen(cameras, { list: 'unpatrolled' }),
}
/**
 * An interface can extend a named type but not a bare `typeof` query, hence the alias.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
