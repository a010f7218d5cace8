import { decodedTwice } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import { http, ok, type Params, RequestFailed } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { counted, serverPage } from '@/kit/list'
import { orNothing } from '@/kit/load'
import type { AssumedPlanMembers } from './assumed'

/** "1" is the acceptance of a line, "2" its re-inspection. */
export type PlanType = '1' | '2'
export const planKinds = {
  1: { work: '验收', groupPrefix: '', list: 'acceptancePlan', add: 'addAcceptancePlan', edit: 'editAcceptancePlan' },
  2: {
    work: '复检',
    groupPrefix: '复检',
    list: 'acceptancePlanRe',
    add: 'addAcceptancePlanRe',
    edit: 'editAcceptancePlanRe',
  },
} as const

/** Who goes out, and in which cars: a group's next plan begins with those of its last. */
export interface Crew {
  teamLeader?: string
  teamLeaderName?: string
  /** Ids and names, each joined by commas, in the same order. */
  teamMembers?: string
  teamMemberNames?: string
  driverName?: string
  licensePlate?: string
  driverTel?: string
  /** Those who accompany the group. */
  peijianPersonnel?: string
  peijianPlate?: string
  peijianTel?: string
}
/** Which group works on which day over which stretches. */
export interface Plan extends Crew, AssumedPlanMembers {
  id: string
  planType?: string
  panelType?: string
  panelName?: string
  acceptanceDate?: string
  /** One entry for each stretch, joined by commas. */
  lineIds?: string
  startTowers?: string
  endTowers?: string
  remarks?: string
}
export interface Person {
  id: string
  empName: string
}

async function listOf<R>(url: string, params: Params) {
  const { t } = await http<R[]>({ method: 'get', url, params })
  return Array.isArray(t) ? t : undefined
}
export const dictionary = (dictType: string) => listOf<DictItem>('/olvuLineResistance/getDictByType', { dictType })
/** For names that a screen can do without. When they do not come, the user has been told, and the list is empty. */
export const orNone = async <R>(asked: Promise<R[]>) => (await orNothing(asked)) ?? []
export const initLine = async () =>
  (await listOf<{ xlid: string; lineName: string }>('/olvuLineResistance/chooseLineNew', { status: '3' })) ?? []
export const towersOf = async (lineId: string) =>
  (await listOf<{ id: string; towerNo: string }>('/olvuLineResistance/chooseTowerNew', { lineId })) ?? []
export const offices = async () =>
  (await listOf<{ id: string; name: string }>('/acceptancePlan/getOffice', { type: '1' })) ?? []

export const loadEmps = (pageNo: number, search: string) =>
  serverPage<Person>(pageNo, {
    method: 'post',
    url: '/acceptancePlan/getEmpList',
    params: decodedTwice({ userName: search, isAll: '1' }),
    success: '1',
    paging: counted(12),
  })

export const planPage = (planType: PlanType, pageNo: number, size = 6) =>
  serverPage<Plan>(pageNo, {
    method: 'post',
    url: '/acceptancePlan/list',
    params: { planType },
    success: null,
    paging: counted(size),
  })

/** Asks for something that the server may not have. */
async function lookUp<T>(url: string, params?: Params) {
  const answer = await http<T | undefined>({ method: 'post', url, params })
  if (ok(answer, '1')) return answer.t
  // nobody knows the status for "there is none": an answer without status "1" is a refusal only if it says so in words
  if (refusedInWords(answer)) throw new RequestFailed(url, 200)
}
/** The last plan of a group. */
export const findPlanByName = ({ planType, panelType, panelName }: Params) =>
  lookUp<Plan>('/acceptancePlan/findPlanByName', { planType, panelType, panelName })
/** The leader whom the server suggests to the user. */
export const getOlvuLinePlan = () => lookUp<Crew>('/acceptancePlan/getOlvuLinePlan')

/** A refusal has its words in `token`. */
export const savePlan = (params: Params) => http({ method: 'post', url: '/acceptancePlan/save', params })
