import { context } from '@/core/context'
import { dayText } from '@/core/dates'
import type { DictItem } from '@/core/dicts'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Step } from '@/domain/approvals/flowStep'
import { fromBaidu, travelTo } from '@/domain/towers/navigation'
import { spokenDays } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import type { RowLook } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { since } from '@/kit/dates/pickDate'
import type { AnyPicture } from '../pictures'

/** A guarding point that a subcontractor watches for a while, as the lists show it. */
export interface GuardedPoint {
  id: string
  name: string
  latitudeBd?: string | number
  longitudeBd?: string | number
  statusStr?: string
  stationName?: string
  subcontractName?: string
  /** Days, in whatever form the server writes them. */
  dundianTime?: string | number
  dundianEndTime?: string | number
}
/** What the task's own screens are opened with: the task, and the message that led to it. */
export interface TaskRef {
  id: string
  messageId?: string
  /** "02" is a notice to a group, which nobody has to act on. */
  sendType?: string
  /** "1": it can be looked at only. */
  readOnlyFlag?: string
  /** The patrol record whose photos are shown. */
  opId?: string
}
export interface Opened {
  item_yjDsTaskDetail: TaskRef
}

/** A button that ends a step: "同意", "退回". Its name is sent. */
interface Transition {
  name: string
}
export interface TaskDetail {
  dundian: GuardedPoint & {
    actName?: string
    /** "dsz" is the guarding itself. */
    taskDefKey?: string
    signDistance?: string | number
    qavDundianFlowImagePath?: string
    qavDundianFlowRemark?: string
  }
  dundianLineConfigList?: object[]
  histoicFlowList?: Step[]
  nowNode?: { activityName?: string }
  filePathList?: AnyPicture[]
  linelist?: Transition[]
  opPage?: { list?: PatrolRecord[]; count?: number | string }
}
/** What a guard has recorded at his point. */
export interface PatrolRecord {
  id: string
  [shown: string]: unknown
}
export const recordLabels = { createDate: '时间', userName: '蹲守人员', position: '位置', remarks: '情况' }

export const me = () => ({ current: context.user.id })
export const timeout = 15_000

/** The task with its workflow; nothing when the server refuses. */
export async function yjDsTaskDetail(id: string, { quiet = false } = {}) {
  const params = { ...me(), id }
  const answer = await http<TaskDetail>({ method: 'get', url: '/fenraDundian/yjDsTaskDetail', params, timeout, quiet })
  return ok(answer, '1') && answer.t?.dundian ? answer.t : undefined
}

export const pointRow = (point: GuardedPoint): RowLook => ({
  title: point.name,
  right: point.statusStr,
  lines: [
    [point.stationName, point.subcontractName].filter(Boolean).join(' · '),
    spokenDays(dayText(point.dundianTime), dayText(point.dundianEndTime)),
  ],
})
/** Leads the user to a point. */
export const travelToPoint = async ({ id, name, latitudeBd, longitudeBd }: GuardedPoint) =>
  travelTo(await fromBaidu(latitudeBd, longitudeBd), name, id)

// ---- the filter ---------------------------------------------------------------------------------------------------

/** The known statuses. The filter finds here the name of the status that it begins with. */
const statuses = [
  { value: '0', label: '申请中' },
  { value: '1', label: '未开始' },
  { value: '2', label: '蹲守中' },
]
type Entry = { id?: string; name?: string; value?: string; label?: string }
type Menu = Partial<Record<'stationList' | 'subcontractList' | 'nameList' | 'statusList', Entry[]>>

/**
 * The filter of the lists. One request, with `menuParams`, brings the choices of all its conditions. With
 * `ownStationOnly` the user cannot choose a station.
 */
export function pointFilter(menuParams: () => Params, { ownStationOnly = false } = {}) {
  async function loadMenu2() {
    const answer = await http<Menu>({ method: 'get', url: '/fenraDundian/loadMenu2', params: menuParams(), timeout })
    return ok(answer, '1') ? answer.t : undefined
  }
  let menu = loadMenu2
  const items = async (list: keyof Menu) =>
    asList((await menu())?.[list]).map(({ id, name, value, label }): DictItem => ({
      value: String(value ?? id),
      label: label ?? name ?? '',
    }))
  const period = since(2016)
  const conditions: Condition[] = [
    ...(ownStationOnly ? [] : [{ key: 'stationId', label: '运维站', offers: () => items('stationList') }]),
    { key: 'id', label: '蹲守点', offers: () => items('nameList') },
    { key: 'subcontract', label: '分包单位', offers: () => items('subcontractList') },
    { key: 'status', label: '状态', items: statuses, offers: () => items('statusList') },
    { key: 'startDateStr', label: '开始日期', date: period },
    { key: 'endDateStr', label: '结束日期', date: period },
  ]
  const filter = listFilter(conditions)
  return {
    filter,
    /**
     * Asks for the choices before the user taps on a condition. Call it again for a tab that has other choices.
     */
    loadMenu() {
      menu = askedAhead(loadMenu2)
    },
  }
}
