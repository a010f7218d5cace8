/*
 * Shows the towers of a day plan by progress and records which of them have been flown. Three
 * facts decide this: done and flight on the plan's tower, and whether the matching record has
 * reached sentFlights. ofPlan looks up the plan for most handlers and refuses when there is none,
 * while ofTowers does the like for lists of tower ids. The tours function gives both servers the
 * same five routes, and the cloud can also close a plan once all its towers are done.
 */
import type { FlownEntry, TourRow } from '@/modules/uavpatrol/towers/requests'
import { type Answers, type Handler, no, page, replacing, yes } from '../answers'
import { type DayPlan, dayPlan, type PlanTower } from '../dayplanpatrol/plans'
import { routeAround } from '../offline/downloads'
import type { Tower, World } from '../world'
import { sentFlights, terminatedPlans } from './records'

/** Every fourth tower has no route yet. */
const hasRoute = (tower: Tower) => tower.orders % 4 > 0
/**
 * done wins over flight, so a tower flown and finished is in tab 2, one with an unfinished flight
 * in tab 1, and an untouched one in tab 0.
 */
function tabOf({ done, flight }: PlanTower) {
  if (done) return '2'
  return flight ? '1' : '0'
}

export function towerRow(world: World, dayTaskId: string, { id, towerId, flight }: PlanTower): TourRow {
  const tower = world.tower(towerId)!
  const { towerName, towerNo, lineId, lineName, jdgps, wdgps, ttshFlag, ttshIds } = tower
  // id is the entry in the plan and towerId the tower in the world; later requests send back the
  // first. The flight is spread last, so its opid and flightType become fields of the row when
  // there is one.
  return {
    id,
    dayTaskId,
    towerId,
    tower_name: towerName,
    towerNo,
    lineId,
    line_name: lineName,
    longitude_gps: jdgps,
    latitude_gps: wdgps,
    ttshFlag,
    ttshIds,
    uploadDateStr: hasRoute(tower) ? '2024-05-11' : undefined,
    ...flight,
  }
}

const ofPlan =
  (answer: (plan: DayPlan, params: Record<string, string>, world: World) => unknown): Handler =>
  (params, world) => {
    const plan = dayPlan(world, params.dayTaskId)
    return plan ? answer(plan, params, world) : no('计划不存在')
  }
/**
 * filter makes a new array, so callers may sort the result without disturbing the order of
 * plan.towers, whose first and last entries give the section shown in the plan list.
 */
const inTab = (plan: DayPlan, tab: string) => plan.towers.filter(tower => tabOf(tower) === tab)
const sentOf = (world: World, plan: DayPlan) => sentFlights(world).filter(record => record.dayTaskId === plan.id)
/** The flight has been reported, but its record has not come from the phone yet. */
const awaited = (world: World, { id, flight, reported }: PlanTower) =>
  (flight || reported) && !sentFlights(world).some(one => (flight ? one.id === flight.opid : one.dayTaskTowerId === id))

const flightTaskDayTower = ofPlan((plan, { dayTaskStatus, currentPage, longitudeBaidu, latitudeBaidu }, world) => {
  if (!longitudeBaidu || !latitudeBaidu) return no('缺少位置')
  const metres = (tower: PlanTower) => world.metresTo(tower.towerId, latitudeBaidu, longitudeBaidu)
  // Sorted before paging, so the ten nearest of the whole tab are on page 1, and not just the
  // nearest within a page.
  const nearest = inTab(plan, dayTaskStatus).sort((a, b) => metres(a) - metres(b))
  return yes(page(nearest, currentPage, 10).t.list.map(tower => towerRow(world, plan.id, tower)))
})
/** The phone adds the records that it still holds. */
const flightTaskDayStatus = ofPlan((plan, _params, world) => ({
  t: {
    dxsNums: inTab(plan, '0').length,
    wwcNums: inTab(plan, '1').length,
    yxsNums: inTab(plan, '2').filter(tower => !awaited(world, tower)).length,
  },
}))
const yxsTaskDayRecord = ofPlan((plan, { currentPage }, world) => {
  const complete = sentOf(world, plan).map(({ id: opid, opobjname, intime, outtime, opusername, flightType }) => ({
    opid,
    opType: '1',
    tower_name: opobjname,
    intime,
    outtime,
    opusername,
    uavRecordType: flightType,
  }))
  // Flights still awaited go first, with opType 2 to tell them from complete records with 1.
  // Towers marked done without a flight are left out, since they have no opid to show. Once the
  // record arrives, awaited turns false and the flight moves to the other group.
  const reported = inTab(plan, '2')
    .filter(tower => tower.flight && awaited(world, tower))
    .map(({ flight, towerId }) => ({ opid: flight!.opid, opType: '2', tower_name: world.tower(towerId)!.towerName }))
  return yes(page([...reported, ...complete], currentPage, 10).t.list)
})

/** Marks towers as flown: a flight counts when it is finished, or has brought three photos. */
const flightAllTaskTower: Handler = (_params, world, { json }) => {
  const { dayTaskId, opflightFileArr } = (json ?? {}) as { dayTaskId?: string; opflightFileArr?: FlownEntry[] }
  const plan = dayPlan(world, dayTaskId)
  if (!plan || !opflightFileArr) return { res: '0' }
  // A flight with status 1 and three photos counts; with two it does not.
  const counted = opflightFileArr.filter(({ status, yxsNums }) => status === '2' || yxsNums >= 3)
  const flown = plan.towers.filter(tower => counted.some(({ id }) => id === tower.id))
  // reported lets awaited recognise these towers even when no flight is known; it then looks for a
  // record by the id of the plan entry.
  for (const tower of flown) Object.assign(tower, { done: true, reported: true })
  // Names just the towers that were marked, each id in single quotes, as in 'a','b'. Ids that are
  // not in the plan are missing from it.
  return { res: '1', t: flown.map(({ id }) => `'${id}'`).join(',') }
}
/**
 * A flight on a route counts for both circuits of a shared structure. Where the request names no flight, the tower
 * keeps the one that the flight app has reported.
 */
const updateTaskDayTower = replacing(({ dayTaskId, id, flightType }, world, _call, replaced) => {
  const towers = dayPlan(world, dayTaskId)?.towers ?? []
  const tower = towers.find(one => one.id === id)
  // Has to be read before replaced() runs, because the answer in records.ts puts a new flight
  // object on the tower, possibly without an opid.
  const opid = tower?.flight?.opid
  const answer = replaced()
  if (!tower?.flight) return answer
  // Fills the gap only; an opid named by the request stands.
  if (opid) tower.flight.opid ??= opid
  const partner = flightType === '2' && towers.find(one => one.towerId === world.tower(tower.towerId)!.ttshIds)
  // The partner gets the very same flight object, so when the one record arrives, neither tower is
  // awaited any longer.
  if (partner) Object.assign(partner, { done: tower.done, flight: tower.flight })
  return answer
})

const ofTowers =
  (entry: (tower: Tower) => object): Handler =>
  ({ towerIds = '' }, world) => {
    const towers = towerIds.split(',').flatMap(id => world.tower(id) ?? [])
    const entries = towers.map(tower => ({ towerId: tower.id, ...entry(tower) }))
    // Unknown ids are passed over as long as one tower is found; the refusal comes only when none
    // is.
    return towers.length ? yes(entries, '1') : no('杆塔不存在', '0')
  }
/**
 * Values count from 1 by position, so 跳线, added last for towerProp 2, gets 4, the same id as in
 * the library of photos.ts.
 */
const parts = (...names: string[]) => names.map((label, at) => ({ value: String(at + 1), label }))
const findTourTowerParts = ofTowers(({ towerProp, ttshFlag }) => ({
  towerPartsList: parts('塔全貌', '绝缘子串', '基础', ...(towerProp === '2' ? ['跳线'] : [])),
  ttshOpParts: ttshFlag === '1' ? parts('塔全貌') : undefined,
}))

const tours = (path: string): Answers => ({
  [`GET ${path}/flightTaskDayTower`]: flightTaskDayTower,
  [`GET ${path}/flightTaskDayStatus`]: flightTaskDayStatus,
  [`GET ${path}/yxsTaskDayRecord`]: yxsTaskDayRecord,
  [`POST ${path}/flightAllTaskTower`]: flightAllTaskTower,
  [`POST ${path}/updateTaskDayTower`]: updateTaskDayTower,
})

export const answers: Answers = {
  ...tours('/flightTaskDay'),
  'GET /towerParts/findTourTowerParts': findTourTowerParts,
  'GET /towerParts/findAutoPathParts': ofTowers(tower => ({
    pointList: hasRoute(tower) ? routeAround(tower, '').pointList : [],
  })),
}
export const cloudAnswers: Answers = {
  ...tours('/plantask/app/flightTaskDay'),
  'GET /autoflight/app/towerParts/findTourTowerParts': findTourTowerParts,
  'GET /plantask/app/flightTaskDay/findTaskDayRecord': ofPlan(plan => {
    // Of 20 towers with 5 in tab 2, 15 are left as unTowerNum; tabs 0 and 1 are not told apart
    // here.
    const [towerNum, doneTowerNum] = [plan.towers.length, inTab(plan, '2').length]
    return { t: [{ towerNum, doneTowerNum, unTowerNum: towerNum - doneTowerNum }] }
  }),
  'POST /plantask/app/flightTaskDay/autoUpdateTaskDayStatus': ofPlan((plan, _params, world) => {
    // A single tower that is not done blocks the closing. After it the plan ends as it does when
    // terminated by hand: status 5 and an entry in terminatedPlans.
    if (plan.towers.some(tower => !tower.done)) return no('尚有杆塔未巡视')
    plan.status = '5'
    terminatedPlans(world).add(plan.id)
    return yes()
  }),
}
