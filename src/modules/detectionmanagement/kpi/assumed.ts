/** The members of KPIs and their records that no server is known to send. What does not come is not shown. */

/** How an item is called, by either name. */
export interface ItemLabel {
  itemName?: string
  name?: string
}
export const labelOf = ({ itemName, name }: ItemLabel) => itemName || name || '检测项'

/** What an item of a task asks for, in more words. */
export interface ItemDetails {
  remarks?: string
}

/** A KPI of the picker. */
export interface ListedKpi {
  id: string
  name: string
  code?: string
}

/** The members of a listed record are assumed to have the names under which they were saved. */
export interface RecordFacts {
  objNames?: string
  signDateStr?: string
  kpiStatis?: string
  location?: string
  remarks?: string
}
