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
}
export type ProvinceToDos = Partial<Record<AssumedProvinceLists, ProvinceToDo[]>>
