import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'

interface CompanyLine {
  lineId: string
  lineName: string
}
export interface LineTower {
  /** The tower's id stands in `towerId` or in `id`: which of them is not known of every request. */
  id?: string
  towerId?: string
  towerNo?: string
  towerName?: string
  lineName?: string
  voltageGrade?: string
}
export type TowerChoice = LineTower & DictItem

/** Asks for a list to choose from; nothing when the server refuses. */
export async function lookUp<R>(url: string, params?: Params) {
  const answer = await http<R[]>({ method: 'get', url, params })
  return ok(answer, '1') ? asList(answer.t) : undefined
}

/** All lines of the user's company, whatever the path says. */
export async function getLineList(): Promise<DictItem[]> {
  const lines = await lookUp<CompanyLine>('/olvuXjKpiTask/getLineListBydeptId', { companyId: context.user.companyId })
  return asList(lines).map(line => ({ value: line.lineId, label: line.lineName }))
}

/** Makes the function that asks for the towers of a line, as choices. Several requests list them. */
export const towersFrom = (url: string) => async (lineId: string) =>
  (await lookUp<LineTower>(url, { lineId }))?.map((tower): TowerChoice => ({
    ...tower,
    value: tower.towerId ?? tower.id ?? '',
    label: tower.towerNo ?? tower.towerName ?? '',
  }))
export const getTowerListByLineId = towersFrom('/olvuXjKpiTask/getTowerListByLineId')
