import { context } from '@/core/context'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import type { Problem } from '@/domain/towers/nearby'
import type { CheckInTarget, TowerDanger } from '@/domain/visit/target'
import { allPages, counted, type Page, type Refusal, serverPage, whileFull } from '@/kit/list'
import type { StoredFile } from '@/kit/record/storedFiles'

/** What a lineman is to walk on one day. */
export interface DayPlan {
  id: string
  /** Normal patrols: "1" of the towers' bodies, "5" of the corridor. Special ones: "4" and "6". */
  planType?: string
  /** How many towers it has. */
  planTowerNums?: number | string
  /** How many of them are done. */
  cTowerNums?: number | string
  planName?: string
  name?: string
  optime?: string
  officeName?: string
}
export const nameOf = (plan: DayPlan) => plan.planName || plan.name || '日计划'
export const towersDone = (plan: DayPlan) => Number(plan.cTowerNums) || 0
export const towersLeft = (plan: DayPlan) => Math.max(0, (Number(plan.planTowerNums) || 0) - towersDone(plan))

/** `status` "0" asks for the pending plans, "1" for the completed ones. */
export const plansPage = (pageNo: number, which: { status: '0'; spepatrolType: string } | { status: '1' }) =>
  serverPage<DayPlan>(pageNo, {
    method: 'post',
    url: '/manualPatrol/list',
    params: { ...which, planTypeFlag: '2', towerOwerId: context.user.id },
    success: null,
    paging: counted(6),
  })
/** The plan as the lists have it now: among the pending ones, or else the completed. */
export async function planNow(id: string) {
  const isIt = (plan: DayPlan) => plan.id === id
  for (const which of [{ status: '0', spepatrolType: '' }, { status: '1' }] as const) {
    const plan = (await allPages(pageNo => plansPage(pageNo, which), isIt)).rows?.find(isIt)
    if (plan) return plan
  }
}

/** A hazard or a defect that is open at a tower, with its whole record. */
export interface PlanDanger extends TowerDanger {
  bemrHazardRecord?: Problem
  bemrDefectRecord?: Problem
}
/** A tower of a plan, with the user's patrol record there. */
export interface PlanTower extends CheckInTarget {
  towerId: string
  towerLandformStr?: string
  dangers?: PlanDanger[]
  /** Pictures of earlier patrols. */
  xunjianPics?: StoredFile[]
  myOpFlag?: string | number
}

interface TowersAsked {
  plan: DayPlan
  /** "1" those to patrol, "2" the patrolled ones. */
  opstatus: string
  near: Position
  /** How many towers a page has: the server calls it so. */
  pageNum: number
  /** A failure is not told. */
  quiet?: boolean
}
export async function towersPage(pageNo: number, asked: TowersAsked): Promise<Page<PlanTower> | Refusal> {
  const { plan, opstatus, near, pageNum, quiet } = asked
  const page = await serverPage<Omit<PlanTower, 'id'>>(pageNo, {
    method: 'post',
    url: '/xunshi/getManualPatrolTower',
    // the server takes the GPS position under these names
    params: { longitudeBaidu: near.lontitude, latitudeBaidu: near.latitude, dayTaskId: plan.id, opstatus },
    timeout: 15_000_000,
    quiet,
    success: null,
    paging: whileFull(pageNum, { names: ['currentPage', 'pageNum'] }),
  })
  if ('refused' in page) return page
  const rows = page.rows.map(tower => ({ ...tower, id: tower.towerId, xunjianPics: asList(tower.xunjianPics) }))
  return { ...page, rows }
}
