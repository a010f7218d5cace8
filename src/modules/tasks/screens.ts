/*
 * Ties the state names of the task module to their components and controllers: giving out tasks,
 * patrol rates, and supervision. A state is made by `screen` from a component, by `listState` from
 * a module and the name of a controller in it, or by `taskPage`, which joins such a controller to
 * one shared page. Parameters fixed here let one component or controller serve several states. The
 * type of the finished table is then merged into `States`.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

/**
 * One page component for the five task forms; the controller named in each entry sets them apart.
 * The two `xiugairenwu` states share even the controller and differ in `form`.
 */
const taskPage = statesOf(() => import('./dispatch/forms/TaskPage.vue'))
const taskForms = () => import('./dispatch/forms/taskForms')
/**
 * `special` tells the two month plans apart.
 */
const monthPlan = () => import('./dispatch/forms/monthTaskXiaDa.vue')
const overview = () => import('./rates/xsStatistics.vue')
/**
 * `xlXsStatistics` fixes its `jrTjtype` here. The other two states leave it out, and the tiles of
 * `xsStatistics.ts` pass it with `goto`.
 */
const lines = () => import('./rates/lineRates.vue')
/**
 * Both tower states run the same controller. `paged` selects the request: true asks
 * `/trans/xstowerRecordList` page by page, false asks `/trans/xunshiForWeiXun`.
 */
const towers = () => import('./rates/xsTowerDetail')
const cameras = () => import('./rates/cameraLists.vue')
const overdue = () => import('./supervision/wodeyuqi.vue')
/**
 * Controllers are named by strings, so renaming an export of such a module means changing its
 * entry here as well.
 */
const query = () => import('./supervision/queryTowerOp')
const owners = () => import('./supervision/yujingtongji')

export const screens = {
  renwuxiadaIndex: screen(() => import('./dispatch/home/renwuxiadaIndex.vue')),
  renwuxiada: taskPage(taskForms, 'renwuxiadaCtrl'),
  renwuxiadaForTeShu: taskPage(taskForms, 'renwuxiadaForTeShuCtrl'),
  renwuxiadaForTeShuJianCha: taskPage(taskForms, 'renwuxiadaForTeShuJianChaCtrl'),
  xiugairenwu: taskPage(taskForms, 'xiugairenwuCtrl', { form: 'xiugairenwu' }),
  xiugairenwuForTeShu: taskPage(taskForms, 'xiugairenwuCtrl', { form: 'xiugairenwuForTeShu' }),
  monthTaskXiaDa: screen(monthPlan, { special: false }),
  monthTaskXiaDaForTeShu: screen(monthPlan, { special: true }),
  wodefabu: screen(() => import('./dispatch/published/wodefabu.vue')),
  faBuDetail: screen(() => import('./dispatch/published/faBuDetail.vue')),
  riguankongList: screen(() => import('./dispatch/published/riguankongList.vue')),
  xunjiandetail: screen(() => import('./dispatch/published/xunjiandetail.vue')),

  deptTJMore: screen(() => import('./rates/deptTJMore.vue')),
  deptUserTJMore: screen(() => import('./rates/deptUserTJMore.vue')),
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

  monthTask: screen(() => import('./supervision/monthTask.vue')),
  wodeyuqi: screen(overdue, { xunshiDalei: 1 }),
  wodeyuqi_teshu: screen(overdue, { xunshiDalei: 2 }),
  richangyujing: screen(() => import('./supervision/richangyujing.vue')),
  yujingtongji: listState(owners, 'yujingtongjiCtrl'),
  yujingtongjiOwner: listState(owners, 'yujingtongjiOwnerCtrl'),
  yujingtongjiTower: listState(owners, 'yujingtongjiTowerCtrl'),
  queryTowerOp: listState(query, 'queryTowerOpCtrl'),
  queryTowerOpLines: listState(query, 'queryTowerOpLinesCtrl'),
  queryTowerOpTowers: listState(query, 'queryTowerOpTowersCtrl'),
  olvuJobOpCompleted: listState(() => import('./supervision/olvuJobOpCompleted'), 'olvuJobOpCompletedCtrl'),
}
type Table = typeof screens
/**
 * Since this file has imports, the block adds to the existing module instead of declaring a new
 * one. A state added to the table gets its type here without a second entry.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}
