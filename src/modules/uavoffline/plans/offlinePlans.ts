import { ref } from 'vue'
import { context } from '@/core/context'
import { confirm } from '@/core/feedback'
import { setting } from '@/core/locals'
import { back, goto } from '@/core/screens'
import { type FlightPlan, planLook, planTypeName } from '@/domain/flight/dayPlan'
import { updateTowerStatus } from '@/domain/flight/planProgress'
import { clearDayPlans } from '@/domain/local/planDownloads'
import { type DayTask, dayTasks } from '@/domain/local/plans'
import { leftOverActions, planOnPhone } from '@/domain/local/withdrawnPlans'
import { listScreen } from '@/kit/list'

type KeptPlan = FlightPlan & Pick<DayTask, 'withdrawn'>
const asPlan = (row: DayTask): KeptPlan => ({
  id: row.id,
  name: row.name,
  optime: row.optime,
  planTowerNums: row.plan_tower_num,
  cTowerNums: row.c_tower_num,
  officeName: row.office_name,
  planType: row.plan_type,
  userName: row.work_user,
  mobileNumber: row.mobile_number,
  operationPeriod: row.operation_period,
  typeStr: row.type_name,
  withdrawn: row.withdrawn,
})
async function downloadedPlans(plan_type: string) {
  const ofType = { user_id: context.user.id, plan_type }
  for (const { id } of await dayTasks.all(ofType)) await updateTowerStatus(id)
  return dayTasks.all(ofType)
}

/** The downloaded flight plans of one type, `item`, that are still to be flown. */
export function offlinePlansCtrl({ item: type, province }: { item: string; province: boolean }) {
  const hasParameters = !!setting('machineParams_uav')
  if (!hasParameters) {
    const text = '无人机巡视所需配置信息未下载，无法使用离线模式,请在有网络的情况下进行下载!'
    // nothing can be flown here: both answers lead back
    void confirm('温馨提示', text).then(() => back())
  }
  const hasFinished = ref(false)
  return listScreen<KeptPlan>({
    title: planTypeName(type),
    async pages() {
      if (!hasParameters) return []
      const plans = await downloadedPlans(type)
      const unfinished = plans.filter(({ status }) => status !== '2')
      hasFinished.value = plans.length > unfinished.length
      return unfinished.map(asPlan)
    },
    get empty() {
      return hasFinished.value
        ? '已下载的计划都已完成，未上传的记录在“机巡上传”中'
        : '暂无计划，请联网后在“机巡计划下载”中下载'
    },
    row: plan => planOnPhone({ id: plan.id, withdrawn: plan.withdrawn }, planLook(plan)),
    actions: ({ id, name, withdrawn }) => leftOverActions({ id, name, withdrawn }, () => clearDayPlans('2', [id])),
    open: item => goto(province ? 'uavProvincialPlanTower_offline' : 'jxFlightTour_offline', { item, type }),
  })
}
