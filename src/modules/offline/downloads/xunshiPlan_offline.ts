import { context, isProvincial } from '@/core/context'
import { DatabaseFailed } from '@/core/database'
import { showToastTop } from '@/core/feedback'
import { goto } from '@/core/screens'
import { isFull } from '@/core/unexpected'
import { tourCategory } from '@/domain/flight/assumed'
import { clearDayPlans, downloadedPlans, noteOfferedPlans, type SentPlan } from '@/domain/local/planDownloads'
import { type DayTask, type PatrolKind, planTowers, planTypes } from '@/domain/local/plans'
import { routePoints, routes } from '@/domain/local/routes'
import { leftOverActions, planOnPhone } from '@/domain/local/withdrawnPlans'
import { spokenTime } from '@/kit/dates/format'
import { changeRows, counted, serverPage, whileFull } from '@/kit/list'
import { clearingPlans, downloadingPlan, downloadScreen } from './downloadScreen'
import { downloadDayPlan } from './requests'

type OfferedPlan = SentPlan & { name?: string; status?: string; planTowerNums?: number }

/** The day plans of one kind of patrol, `item`: "1" on foot, "2" by drone. */
export const xunshiPlanOfflineCtrl = ({ item: kind = '1' }: { item?: PatrolKind }) =>
  downloadScreen<DayTask, OfferedPlan>({
    title: kind === '2' ? '无人机计划下载' : '人工巡视计划下载',
    local: () => downloadedPlans(kind),
    lookOfLocal: plan =>
      planOnPhone(plan, {
        title: plan.name,
        right: `${plan.c_tower_num ?? 0}/${plan.plan_tower_num ?? 0}基`,
        lines: [typeNames[plan.plan_type!], kind === '2' && plan.type_name, plan.office_name, spokenTime(plan.optime)],
      }),
    actionsOfLocal: plan => leftOverActions(plan, id => clearDayPlans(kind, [id])),
    noteOffered: ids => noteOfferedPlans(kind, ids),
    open: item => goto('xunshiPlan_offlineDetail', { item }),
    clear: { ...clearingPlans, run: () => clearDayPlans(kind) },
    offers: kind === '2' ? flightPlans : footPlans,
    lookOfOffer: plan => ({
      title: plan.name,
      lines: [
        typeNames[String(plan.planType)],
        `杆塔 ${plan.planTowerNums ?? '-'} 基`,
        spokenTime(String(plan.optime ?? '')),
      ],
    }),
    idOf: plan => plan.id,
    idsOnPhone: async () => (await downloadedPlans(kind)).map(plan => plan.id),
    hindrance: plan => kind === '2' && String(plan.status) === '10' && '该计划暂未审批，请联系审批人员!',
    asksAgain: true,
    download: plan => downloadingPlan(run => downloadDayPlan(kind, plan, run)).catch(sayWhichTable),
  })

const typeNames: Record<string, string | undefined> = {
  1: '本体正常巡视',
  4: '本体特殊巡视',
  5: '通道正常巡视',
  6: '通道特殊巡视',
  2: '无人机正常巡视',
  3: '无人机特殊巡视',
}

/** The plans that the online list shows as still to be done. */
const footPlans = (pageNo: number) =>
  serverPage<OfferedPlan>(pageNo, {
    method: 'post',
    url: '/manualPatrol/list',
    params: { status: '0', planTypeFlag: '2', spepatrolType: '', towerOwerId: context.user.id },
    success: null,
    paging: counted(6),
  })

/** All flight plans to be done. The server lists one type and one state at a time: "0" not begun, "1" begun. */
async function flightPlans(pageNo: number, isWhole?: boolean) {
  // flights of fixed-wing drones are recorded by hand, which needs a network: they are not offered
  const category = isProvincial() ? { tourCategory: tourCategory.rotor } : {}
  const ask = (planType: string, taskstatus: string) =>
    serverPage<OfferedPlan>(pageNo, {
      method: 'get',
      server: 'edition',
      url: isProvincial() ? '/plantask/app/flightTaskDay/flightTaskDayList' : '/flightTaskDay/flightTaskDayList',
      params: { planType, taskstatus, current: context.user.id, ...category },
      success: '1',
      paging: whileFull(10, { names: ['pageNo'] }),
    }).then(page => {
      return changeRows(page, rows => rows.map(plan => ({ ...plan, planType: plan.planType ?? planType })))
    })
  const answers = await Promise.all(['0', '1'].flatMap(state => planTypes['2'].map(type => ask(type, state))))
  const refused = answers.find(page => 'refused' in page && page.refused)
  if (isWhole && refused) return refused
  // a server may refuse a list because it is empty: the others count all the same
  const pages = answers.filter(page => !!page.rows)
  return pages.length ? { rows: pages.flatMap(page => page.rows), more: pages.some(page => page.more) } : answers[0]
}

function sayWhichTable(failure: unknown) {
  if (!(failure instanceof DatabaseFailed) || isFull(failure.message)) throw failure
  const messages = {
    [planTowers.name]: 'WH_TASK_DAY_TOWERS下载异常！',
    [routes.name]: `uav_auto_flight_tower 下载异常！${failure.message}`,
    [routePoints.name]: 'uav_auto_flight_point下载异常！',
  }
  const tableName = /^INSERT INTO (\w+)/.exec(failure.sql ?? '')?.[1] ?? ''
  showToastTop(messages[tableName] ?? failure.message)
  return false
}
