/*
 * Maps the names of all acceptance states to their screens: plans, tasks, defects, the ledger of
 * towers and the work without signal. `goto` and `gotoDetail` take these keys, so renaming one
 * means changing its callers and samples too. The table's type is merged into `States`, which
 * makes the names known to the type checker.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

/**
 * These imports are functions, so a module is loaded when its state first asks for it and not
 * along with this table. States that name the same function share one module.
 */
const plans = () => import('./plans/acceptancePlan')
/**
 * Serves four states. Adding fixes type "0" here, while the editing states leave type to whoever
 * opens them: the samples pass "2" for one and "1" for the other.
 */
const planForm = () => import('./plans/addAcceptancePlan.vue')
const defects = () => import('./defects/lists')
const defectDetail = () => import('./defects/lineYsDetail.vue')
const ledger = () => import('./ledger/lists')
const kept = () => import('./offline/myDangerRecord_offline')
/**
 * It is the last argument, which is why the offline states without params of their own still pass
 * an empty object before it.
 */
const offline = { offline: true }

export const screens = {
  // what an acceptance group is to look at, and its tasks
  acceptancePlan: listState(plans, 'acceptancePlanListCtrl', { planType: '1' }),
  acceptancePlanRe: listState(plans, 'acceptancePlanListCtrl', { planType: '2' }),
  addAcceptancePlan: screen(planForm, { planType: '1', type: '0' }),
  addAcceptancePlanRe: screen(planForm, { planType: '2', type: '0' }),
  editAcceptancePlan: screen(planForm, { planType: '1' }),
  editAcceptancePlanRe: screen(planForm, { planType: '2' }),
  woderenwuForList: listState(() => import('./tasks/woderenwuForList'), 'woderenwuForListCtrl'),
  woderenwuForTower: listState(() => import('./tasks/woderenwuForTower'), 'woderenwuForTowerCtrl'),
  woderenwuxqForLine: listState(() => import('./tasks/woderenwuxqForLine'), 'woderenwuxqForLineCtrl'),

  // defects: reported, reviewed, and looked at again
  lineYsDangerRe: screen(() => import('./defects/lineYsDangerRe.vue')),
  lineYsMyDetail: screen(defectDetail, { mine: true }),
  lineYsDangerXiugai: screen(() => import('./defects/lineYsDangerXiugai.vue')),
  lineYsDangerRecord: screen(() => import('./defects/lineYsDangerRecord.vue')),
  lineYsDetail: screen(defectDetail),
  lineYsDangerShList: listState(defects, 'lineYsDangerShListCtrl'),
  lineYsShenhe: screen(() => import('./defects/lineYsShenhe.vue')),
  lineYsDangerFJList: listState(defects, 'lineYsDangerFJListCtrl'),
  lineYsFujian: screen(() => import('./defects/lineYsFujian.vue')),

  // what is known of each tower
  ytyzDangerRecord: listState(ledger, 'ytyzDangerRecordCtrl'),
  tzgtlb: listState(ledger, 'tzgtlbCtrl'),
  ytyz: screen(() => import('./ledger/ytyz.vue')),

  // defects without signal
  ysdangerReport_offline: screen(() => import('./offline/ysdangerReport_offline.vue'), {}, offline),
  myDangerRecord_offline: listState(kept, 'myDangerRecord_offlineCtrl', {}, offline),
  myDangerDetail_offline: screen(() => import('./offline/myDangerDetail_offline.vue'), {}, offline),
  myDangerUpdate_offline: screen(() => import('./offline/myDangerUpdate_offline.vue'), {}, offline),
}
/**
 * The alias is needed because an interface cannot extend `typeof screens` directly.
 */
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
