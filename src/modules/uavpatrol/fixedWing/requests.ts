import { context, isProvincial } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { jxHttp } from '@/core/http'
import { tourCategory } from '@/domain/flight/assumed'
import type { FlightPlan } from '@/domain/flight/dayPlan'
import { counted, serverPage, whileFull } from '@/kit/list'

/** One flight of a fixed wing, which its pilot writes down by hand. */
export type WingFlight = {
  startTowerId: string
  endTowerId: string
  /** The numbers of the two towers, joined by "-". */
  towerSection: string
  /** Take-off and landing, and their place. */
  intimeStr: string
  outTimeStr: string
  inXxdz: string
  flyDistance: string
  /** The names of the operators and of the drones' models, each joined by commas. */
  uavUserName: string
  uavType: string
  remark: string
  dayTaskId: string
  createBy: string
  opuserName: string
}
export type WingRecord = Partial<WingFlight> & { id: string }
export interface PlanTower {
  towerId: string
  towerName: string
  towerNo?: string
}

const path = '/plantask/app/patrolRecord'
/** Only a provincial deployment has these records: elsewhere no request is sent. */
const read = async <T>(what: string, params: Record<string, string>) =>
  isProvincial() ? jxHttp<T | undefined>({ method: 'get', url: `${path}/${what}`, params }) : undefined

export const getRecordDetail = (id: string) => read<WingRecord>('getRecordDetail', { id })
export const selectWorkNames = async (plan: FlightPlan) =>
  String((await read<string>('selectWorkNames', { planDayId: plan.id }))?.t ?? '')
export const getRecordTowerList = async (plan: FlightPlan) =>
  (await read<PlanTower[]>('getRecordTowerList', { planDayId: plan.id }))?.t

/** A look-up sets `mustList`: an answer without a list must not pass for "no records". */
export const recordsPage = async (plan: FlightPlan, pageNo: number, { mustList = false } = {}) =>
  isProvincial()
    ? serverPage<WingRecord>(pageNo, {
        method: 'get',
        server: 'cloud',
        url: `${path}/list`,
        params: { opuserid: context.user.id, tourCategory: tourCategory.fixedWing, dayTaskId: plan.id },
        success: null,
        mustList,
        paging: whileFull(10, { names: ['currentPage'] }),
      })
    : { rows: [], more: false }

export const uploadRecord = (json: WingFlight) =>
  jxHttp({ method: 'post', url: `${path}/uploadRecord`, contentType: 'application/json', json })

export interface Operator {
  id: string
  empName: string
}
/** The first twelve whose names match; the user finds others by typing more. */
export const loadEmps = ({ workUserId }: FlightPlan, name: string) =>
  serverPage<Operator>(1, {
    method: 'post',
    server: 'cloud',
    url: '/base/app/treeData/getEmpList',
    params: { pageNo: 1, pageSize: 12, userName: uriText(name), workUserId },
    success: '1',
  })

export interface DroneModel {
  id: string
  name: string
}
export const loadModels = (pageNo: number, name: string) =>
  serverPage<DroneModel>(pageNo, {
    method: 'post',
    server: 'cloud',
    url: '/base/app/treeData/getwrjxh',
    params: { xlName: uriText(name) },
    // the first page may come without a status
    success: pageNo === 1 ? null : '1',
    paging: counted(12),
  })
