import { type Answers, page } from '../answers'
import { now } from '../patrol/patrol'
import { part, type World } from '../world'

export interface PlanTower {
  /** The entry's own id, not the tower's. */
  id: string
  towerId: string
  done: boolean
  /** What the flight app has told of its flight there, which may be unfinished. */
  flight?: { opid: string; flightType: string }
  /** The client has reported a flight that the flight app could not tell of, as it had no signal. */
  reported?: boolean
}
/** What one person is to walk or fly on one day. */
export interface DayPlan {
  id: string
  name: string
  ownerId: string
  /** Walked: "1" and "4" the towers, "5" and "6" the corridor; flown: "2" and "3". The first of each is the normal one. */
  planType: string
  /** The patrol's type, and that in words. */
  type: string
  typeStr: string
  optime: string
  /** Of a flight: "10" not approved, "0" approved, "1" confirmed on site, "5" its airspace terminated. */
  status: string
  /** "1" is flown without a network. */
  smsStatus: string
  towers: PlanTower[]
}

type Planned = [owner: string, planType: string, typeStr: string, from: number, to: number, done?: number]
const planned: Planned[] = [
  ['liwei', '1', '正常巡视', 1, 4],
  ['liwei', '5', '通道巡视', 1, 3],
  ['liwei', '4', '雷雨后特巡', 2, 3],
  ['liwei', '6', '防外破特巡', 30, 36, 2],
  ['liwei', '1', '正常巡视', 40, 44, 5],
  ['wangfang', '1', '正常巡视', 2, 5],
  ['gaolin', '1', '正常巡视', 1, 3],
  ['chenfei', '2', '精细化巡视', 1, 6],
  ['chenfei', '3', '故障特巡', 2, 4],
  ['gaolin', '2', '精细化巡视', 1, 4],
]
const number = (order: number) => String(order).padStart(3, '0')

export const plannedDay = (id: string, [owner, planType, typeStr, from, to, done = 0]: Planned): DayPlan => ({
  id,
  name: `220kV泉东线${number(from)}-${number(to)}号${typeStr}`,
  ownerId: `u-${owner}`,
  planType,
  type: '346'.includes(planType) ? '2' : '1',
  typeStr,
  optime: `${now().slice(0, 10)} 08:00:00`,
  status: '0',
  smsStatus: '0',
  towers: Array.from({ length: to - from + 1 }, (_, at) => ({
    id: `${id}-${number(from + at)}`,
    towerId: `l-qd-${number(from + at)}`,
    done: at < done,
  })),
})
export const dayPlans = part(() => planned.map((plan, index) => plannedDay(`dp-${index + 1}`, plan)))
export const dayPlan = (world: World, id?: string) => dayPlans(world).find(plan => plan.id === id)
export const isFlown = (plan: DayPlan) => '23'.includes(plan.planType)
export const finished = (plan: DayPlan) => plan.towers.every(tower => tower.done)

/** A plan as the lists show it. */
export function listedPlan(world: World, { ownerId, towers, ...plan }: DayPlan) {
  const owner = world.person(ownerId)!
  return {
    ...plan,
    workId: `w-${plan.id}`,
    companyName: owner.companyName,
    userName: owner.empName,
    mobileNumber: owner.mobileNumber,
    operationPeriod: '08:00-17:00',
    planTowerNums: towers.length,
    cTowerNums: towers.filter(tower => tower.done).length,
  }
}

export const answers: Answers = {
  'POST /manualPatrol/list': ({ pageNo, pageSize, status, spepatrolType, towerOwerId }, world) => {
    const found = dayPlans(world)
      .filter(plan => plan.ownerId === towerOwerId && !isFlown(plan) && finished(plan) === (status === '1'))
      .filter(plan => !spepatrolType || spepatrolType === ('15'.includes(plan.planType) ? '1' : '2'))
    return {
      t: page(
        found.map(plan => listedPlan(world, plan)),
        pageNo,
        pageSize,
      ).t,
    }
  },
}
