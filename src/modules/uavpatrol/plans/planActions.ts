import { context, isProvincial } from '@/core/context'
import { fetchFile, lastPart } from '@/core/downloads'
import { alert, busy, confirm, loading, notice, pick, showToastTop } from '@/core/feedback'
import { type Answer, jxHttp, ok, tellFailed } from '@/core/http'
import { withReason } from '@/core/refusals'
import { makeId } from '@/core/ids'
import { asList } from '@/core/locals'
import { getAppSetting } from '@/core/settings'
import { goto } from '@/core/screens'
import type { FlightPlan } from '@/domain/flight/dayPlan'
import { dayTasks } from '@/domain/local/plans'
import type { Action } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { saveTaskDayConfirm, uploadTaskDayConfirm } from '../confirm/requests'
import { planStatus } from '../requests'

const isUnconfirmed = (plan: FlightPlan) => String(plan.status) === planStatus.unconfirmed
const applying = <T>(work: () => Promise<T>) => busy('申请中...', work)

const isOnPhone = ({ id }: FlightPlan) => loading(() => dayTasks.count({ id, user_id: context.user.id }).catch(() => 0))
/** Without signal only plans that lie on the phone can be flown. */
async function offerDownload() {
  const later = { ok: '去下载', cancel: '以后再说' }
  if (await confirm('离线飞行', '没有信号时，只能飞行已下载的计划。现在下载该计划？', later))
    goto('xunshiPlan_offline', { item: '2' })
}
/** Finds out the status that a plan has now. */
type StatusNow = () => Promise<string | undefined>
/**
 * The button that hands a plan over to be flown offline. `send` sends a confirmation that says nothing of the site, and
 * tells the user when it fails. Only plans that are flown with the flight app can be downloaded: they have `statusNow`.
 */
const offlineFlight = (plan: FlightPlan, send: () => Promise<Answer | void>, statusNow?: StatusNow): Action => ({
  label: '申请离线飞行',
  pale: !isUnconfirmed(plan),
  after: 'reload',
  confirm: ['飞行申请', '是否申请离线飞行?', { ok: '是', cancel: '否' }],
  async run() {
    if (!isUnconfirmed(plan)) return notice('不可重复申请！')
    const answer = await orNothing(applying(send))
    if (answer) showToastTop(ok(answer, '0') ? '申请离线飞行成功!' : withReason('申请离线飞行失败!', answer))
    // without an answer the request may have arrived all the same
    const status = !answer && statusNow && (await loading(() => orNothing(statusNow())))
    const isHandedOver = answer ? ok(answer, '0') : status === planStatus.confirmed
    // the list is loaded again meanwhile
    if (isHandedOver && statusNow && !(await isOnPhone(plan))) void offerDownload()
    return !answer || isHandedOver
  },
})
/** What the confirmation of an offline flight says in place of the site. */
const handedOver = { status: 1 }
export const offlineInCity = (plan: FlightPlan, statusNow?: StatusNow) =>
  offlineFlight(plan, () => saveTaskDayConfirm(plan, { id: makeId(), ...handedOver }), statusNow)
const sayNotApplied = () => alert('离线申请', '申请失败，请稍后尝试重新上传')
export const offlineInProvince = (plan: FlightPlan, statusNow: StatusNow) =>
  offlineFlight(
    plan,
    () => uploadTaskDayConfirm(plan, handedOver).catch(failure => tellFailed(failure, sayNotApplied)),
    statusNow,
  )

const terminations: Record<string, string | undefined> = {
  0: '空域终结成功!',
  2: '空域未批准,无法终结!',
  3: '不是运检班组长角色,无法终结!',
}
const emphasis = '终结后，该计划不能再飞行。'
async function applyPlanDay({ id, status, airspaceApplyType }: FlightPlan) {
  const url = '/plantask/app/flightTaskDay/handChangeTaskStatus'
  const params = { id, status, airspaceApplyType }
  // the server is known to be asked with this header
  const request = { method: 'post', url, params, headers: { Accept: '*' } } as const
  const answer = await orNothing(applying(() => jxHttp(request)))
  // the request may have arrived all the same: the list is loaded again, and shows how the plan stands
  if (!answer) return true
  const known = terminations[String(answer.status)]
  showToastTop(known ?? withReason('空域终结失败!', answer))
  return !!known
}
export const airspaceEnd = (plan: FlightPlan): Action | false =>
  (isUnconfirmed(plan) || String(plan.status) === planStatus.confirmed) && {
    label: '空域终结',
    look: 'danger',
    confirm: ['空域终结', '是否空域终结?', { emphasis, ok: '是', cancel: '否' }],
    run: () => applyPlanDay(plan),
    after: 'reload',
  }

export async function callPhone() {
  const number = (await loading(() => getAppSetting('flight_plan_phone')))?.value
  return number ? phone.dial(number) : showToastTop('该电话暂未设置...')
}

/** A route for a fixed wing, as a file for its ground station. */
interface WingRoute {
  id: string
  towerSection?: string
  pathName?: string
  wingAircraft?: string
  outUrl?: string
}
const routeName = ({ towerSection, pathName, wingAircraft }: WingRoute) =>
  `${towerSection ?? ''}${pathName ?? ''}(${wingAircraft ?? ''})`

async function exportRoute({ lineId, startOrderNum, endOrderNum }: FlightPlan) {
  if (!isProvincial()) return
  const url = '/autoflight/app/towerParts/getExportRouteList'
  const params = { lineId, startOrderNum, endOrderNum }
  const { t } = await loading(() => jxHttp<WingRoute[] | undefined>({ method: 'get', url, params }))
  const route = t && (await pick('导出航线', asList(t), routeName))
  if (!route) return
  if (!route.outUrl) return showToastTop('航线下载地址缺失!')
  const question = `是否导出航线?\n${routeName(route)}`
  if (await confirm('航线导出', question, { ok: '是', cancel: '否' })) await exportRouteFile(route.outUrl)
}
async function exportRouteFile(address: string) {
  const name = lastPart(address)
  try {
    await busy('正在下载,请稍候...', async () => files.publish(name, await fetchFile(address)))
    showToastTop(`已导出 ${name}`)
  } catch {
    await notice('下载失败', 3000)
  }
}
export const routeExport = (plan: FlightPlan): Action => ({ label: '导出航线', run: () => exportRoute(plan) })
