/*
 * Keeps the acceptance plans in memory and turns them into tasks for the people named in them. A
 * stored plan holds ids, several of them joined by commas; `asPlan` adds the names for display and
 * `towersOf` works out the towers covered. The task answers read the same store, so a saved change
 * shows in the tasks at once. Towers reported as finished go into the plan's `ended` list, from
 * which the tower list takes their status.
 */
import type { Plan } from '@/modules/acceptance/plans/requests'
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { dayFromNow } from '../uavorders/orders'
import { dict, extendWorld, labelOf, part, type World } from '../world'
import { ysDefects, ysRow } from './defects'

addMenus('线路验收', 1050, ['我的验收任务', 'woderenwuForList'])
addMenus('验收管理', 1050, ['验收计划', 'acceptancePlan'], ['复检计划', 'acceptancePlanRe'])
extendWorld(({ dictionaries, ...world }) => {
  world.person('u-yangfan')!.roles.push({ enname: 'ysy', dataScope: '8' })
  // Each key here is also the last digit of a `YS_PANEL_NAME` dictionary, which holds the groups
  // of that type; `groupOf` relies on this.
  dictionaries.YS_PANEL_TYPE = dict('1:登塔组', '2:通道组', '3:基础组')
  dictionaries.YS_PANEL_NAME1 = dict('1:验收一组', '2:验收二组')
  dictionaries.YS_PANEL_NAME2 = dict('1:通道验收一组')
  dictionaries.YS_PANEL_NAME3 = dict('1:基础验收一组')
})

const required = [
  'planType',
  'panelType',
  'panelName',
  'teamLeader',
  'teamMembers',
  'lineIds',
  'startTowers',
  'endTowers',
] as const
/**
 * The required members are plain strings here. `ended` holds the ids of the finished towers and is
 * taken off by `asPlan` before a plan is sent.
 */
type StoredPlan = Omit<Plan, (typeof required)[number]> &
  Record<(typeof required)[number], string> & { ended: string[] }

/**
 * `from` and `to` are the ends of tower ids, so '013' becomes `l-ds-013`. `more` is spread last
 * and overrides the defaults.
 */
const firstDay = (id: string, day: number, from: string, to: string, more?: Partial<StoredPlan>): StoredPlan => ({
  id,
  planType: '1',
  panelType: '1',
  panelName: '1',
  teamLeader: 'u-wangfang',
  teamMembers: 'u-yangfan',
  acceptanceDate: dayFromNow(day),
  lineIds: 'l-ds',
  startTowers: `l-ds-${from}`,
  endTowers: `l-ds-${to}`,
  driverName: '张师傅',
  licensePlate: '岱A·36528',
  driverTel: '13805312001',
  ended: [],
  ...more,
})
/** The newest first. */
export const plans = part(() => [
  firstDay('plan-3', 3, '001', '004', { planType: '2' }),
  firstDay('plan-2', 1, '013', '018', { panelType: '3' }),
  firstDay('plan-1', 0, '001', '012', { ended: ['l-ds-001'], remarks: '带齐扭矩扳手和接地电阻表' }),
])

/**
 * Type '3' with name '1' looks up '1' in `YS_PANEL_NAME3` and gives 基础验收一组.
 */
const groupOf = (world: World, { panelType, panelName }: StoredPlan) =>
  labelOf(world, `YS_PANEL_NAME${panelType}`, panelName)
function asPlan(world: World, stored: StoredPlan): Plan {
  const { ended: _, ...plan } = stored
  // An unknown id leaves an empty place between the commas, since `join` writes undefined as
  // nothing.
  const names = (ids: string) =>
    ids
      .split(',')
      .map(id => world.person(id)?.empName)
      .join(',')
  return {
    ...plan,
    lName: groupOf(world, stored),
    teamLeaderName: names(plan.teamLeader),
    teamMemberNames: names(plan.teamMembers),
  }
}
/**
 * The lists run in parallel: the second line goes with the second start and the second end. Every
 * line and tower named must exist, or this throws.
 */
function towersOf(world: World, { lineIds, startTowers, endTowers }: StoredPlan) {
  const stretches = lineIds.split(',').flatMap((lineId, at) => {
    const ends = [startTowers, endTowers].map(ids => world.tower(ids.split(',')[at])!.orders)
    const { towers } = world.lines.find(({ id }) => id === lineId)!
    // Taking the smaller and the larger order lets a plan name its ends either way round; both end
    // towers are included.
    return towers.filter(({ orders }) => orders >= Math.min(...ends) && orders <= Math.max(...ends))
  })
  // A line may be listed twice with stretches that overlap; the set keeps a shared tower once, at
  // its first place.
  return [...new Set(stretches)]
}
/** A plan is a task of its leader and its members. */
const tasksOf = (world: World, userId: string) =>
  plans(world).filter(plan => [plan.teamLeader, ...plan.teamMembers.split(',')].includes(userId))
const groupIn = (world: World, plan: StoredPlan) => ({
  panelType: plan.panelType,
  lName: groupOf(world, plan),
  ysStage: plan.panelType === '3' ? '1' : '2',
})

export const answers: Answers = {
  'POST /acceptancePlan/list'({ planType, pageNo, pageSize }, world) {
    const ofKind = plans(world).filter(plan => plan.planType === planType)
    return page(
      ofKind.map(plan => asPlan(world, plan)),
      pageNo,
      pageSize,
      '1',
    )
  },
  'POST /acceptancePlan/findPlanByName'(asked, world) {
    const members = ['planType', 'panelType', 'panelName'] as const
    // New plans go to the front, so the first match is the one created last.
    const last = plans(world).find(plan => members.every(member => plan[member] === asked[member]))
    return last ? yes(asPlan(world, last), '1') : { status: '0' }
  },
  'POST /acceptancePlan/getOlvuLinePlan': (_, _world, { user }) =>
    yes({ teamLeader: user!.id, teamLeaderName: user!.empName }, '1'),
  'POST /acceptancePlan/save'(sent, world) {
    // An empty string counts as missing too.
    if (required.some(member => !sent[member])) return { status: '0', token: '计划信息不完整' }
    const texts = ['driverName', 'licensePlate', 'peijianPersonnel', 'peijianPlate', 'remarks']
    // Each of these texts is written even when it was not sent, so leaving out the remarks empties
    // those of an existing plan.
    const plan = { ...sent, ...Object.fromEntries(texts.map(text => [text, decodeURI(sent[text] ?? '')])) }
    const old = plans(world).find(({ id }) => id === sent.id)
    // An id that is not found is refused rather than saved as a new plan.
    if (sent.id && !old) return { status: '0', token: '该计划已不存在' }
    // The stored object is changed in place: it keeps its position in the list, and members that
    // were not sent, such as `ended`, stay as they were.
    if (old) Object.assign(old, plan)
    else plans(world).unshift({ ...(plan as unknown as StoredPlan), id: world.newId(), ended: [] })
    return yes(undefined, '1')
  },

  'GET /woderenwu/findRenwuForIndex': ({ userId, acceptanceDate, towerno = '' }, world) => ({
    t: tasksOf(world, userId)
      .filter(plan => !acceptanceDate || plan.acceptanceDate === acceptanceDate)
      .toReversed()
      .flatMap(plan => {
        const { id, planType, acceptanceDate } = plan
        const towers = towersOf(world, plan)
        // One matching tower is enough to keep the plan, and an empty search matches every tower.
        // A plan without towers drops out here, which the next line needs, as it reads the first
        // and the last tower.
        if (!towers.some(({ towerNo }) => towerNo.includes(decodeURI(towerno)))) return []
        const planName = `${towers[0].lineName}${towers[0].towerNo}-${towers.at(-1)!.towerNo}`
        return { id, planType, planName, acceptanceDate, ysStatus: '0', ...groupIn(world, plan) }
      }),
  }),
  'GET /woderenwu/findRenwuForTower'({ planId, planType, condtion = '' }, world) {
    // The type has to match as well as the id; otherwise `t` is left undefined.
    const plan = plans(world).find(one => one.id === planId && one.planType === planType)
    const found = plan && towersOf(world, plan).filter(({ towerNo }) => towerNo.includes(decodeURI(condtion)))
    return {
      t: found?.map(({ id: towerId, lineId, lineName }) => {
        // A finished tower carries the id of its plan as status, an open one an empty string: in
        // plan-1, `l-ds-001` starts out with 'plan-1'.
        return { towerId, lineId, lineName, ysStatus: plan!.ended.includes(towerId) ? planId : '' }
      }),
    }
  },
  'POST /woderenwu/endTower'({ planId, towerIds = '' }, world) {
    const plan = plans(world).find(({ id }) => id === planId)
    const ids = towerIds.split(',')
    // One tower outside the plan refuses the whole request. A missing list splits into a single
    // empty id, which is no tower, and is refused as well.
    if (!plan || !ids.every(id => towersOf(world, plan).some(tower => tower.id === id))) return no('结束失败', '0')
    // Reporting a tower twice changes nothing, since the set keeps each id once.
    plan.ended = [...new Set([...plan.ended, ...ids])]
    return { status: '1', flag: '所选杆塔已完成验收' }
  },
  'GET /woderenwu/findqxlistbylineId': ({ towerId, teamType }, world) => ({
    t: ysDefects(world)
      .filter(
        ({ recordTower, majorType, stage }) => recordTower === towerId && majorType === teamType && stage !== 'saved',
      )
      .map(defect => ysRow(world, defect)),
  }),
}
