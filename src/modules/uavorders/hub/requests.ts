import { context, isProvincial } from '@/core/context'
import { http, jxHttp, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { AssumedCityLists, AssumedProvinceLists, AssumedToDoMembers } from '../assumed'

/** A row of the city's hub. The screen that it opens gets it whole, with all that the server has put into it. */
export interface ToDo extends AssumedToDoMembers {
  id: string
  status?: string | number
  /** Of a work task: 3 waits for its repair record. */
  taskStatus?: string | number
}
export interface CityToDos extends Partial<Record<AssumedCityLists, ToDo[]>> {
  monthPlanList?: ToDo[]
  changeRecordList?: ToDo[]
}

export interface ProvinceToDo extends AssumedToDoMembers {
  /** The plan, change or order that is to be decided. */
  planId: string
  createBy?: string
  id?: string
  status?: string | number
}
export type ProvinceToDos = Partial<Record<AssumedProvinceLists, ProvinceToDo[]>>

/** An alarm of a monitoring device, whose disposal waits for the user's review. */
export interface AlarmOrder extends ToDo {
  towerNo?: string
  orderLevel?: string | number
}

const cloudPath = '/plantask/app/backLogNew/findBackLogList'
export function cityToDos() {
  const params = { userId: context.user.id }
  return isProvincial()
    ? jxHttp<CityToDos>({ method: 'post', url: cloudPath, params, timeout: 5000 })
    : http<CityToDos>({ method: 'get', url: '/backLogNew/findBackLogList', params })
}
export const provinceToDos = () =>
  jxHttp<ProvinceToDos>({ method: 'get', url: cloudPath, params: { userId: context.user.id } })

export async function getOrderAlarm() {
  const params = { userId: context.user.id }
  const answer = await http<AlarmOrder[]>({ method: 'get', url: '/gdglAlarmPatrol/getAlarmShenpiList', params })
  // this request says "0" when it brings no orders
  return ok(answer, '0') ? [] : asList(answer.t)
}
