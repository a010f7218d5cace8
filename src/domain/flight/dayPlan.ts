import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list'

/** What a pilot is to fly on one day, as a server lists it or the phone has downloaded it. */
export interface FlightPlan {
  id: string
  /** The stretch of line. */
  name?: string
  /** On a server: "10" not approved, "0" waiting for its confirmation on site, "1" ready to fly. */
  status?: string | number
  /** "1": it is flown without a network. */
  smsStatus?: string | number
  /** How many towers it has, and how many of them are done. */
  planTowerNums?: number | string
  cTowerNums?: number | string
  planType?: string
  /** The patrol's type in words. */
  typeStr?: string
  optime?: string
  operationPeriod?: string
  officeName?: string
  userName?: string
  mobileNumber?: string
  companyId?: string

  // only the cloud sends these
  /** 2: it has been flown. */
  taskstatus?: string | number
  airspaceApplyType?: string | number
  workUserId?: string
  lineId?: string
  startOrderNum?: string | number
  endOrderNum?: string | number
}
/** What the screens of one plan open with; `type` is the plan type of its list, "2" normal or "3" special. */
export interface OfPlan {
  item: FlightPlan
  type: string
}

export const planTypeName = (type: string) => (type === '3' ? '特殊巡视' : '正常巡视')

export const planLook = (plan: FlightPlan): RowLook => ({
  title: plan.name,
  lines: [
    [plan.typeStr, `已巡 ${plan.cTowerNums ?? 0}/${plan.planTowerNums ?? 0} 基`],
    [spokenTime(String(plan.optime ?? '').slice(0, 10)), plan.operationPeriod],
    [plan.officeName, plan.userName, plan.mobileNumber],
  ].map(line => line.filter(Boolean).join(' · ')),
})
