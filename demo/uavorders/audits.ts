import type { Paper } from '@/modules/uavorders/audits/paper'
import type { ToDo } from '@/modules/uavorders/hub/requests'
import { type Answers, type Handler, no, yes } from '../answers'
import { now } from '../patrol/patrol'
import { part, type Person, type World } from '../world'
import { asOrder, dayFromNow, type KeptOrder, noteReview, orderOf, orders } from './orders'
import { cloudToDos, toDos } from './toDos'

const done = { status: '0', flag: '审核成功' }
/**
 * The common reply for a record that is unknown, already decided or in a status that allows no
 * decision.
 */
const gone = no('该记录已被处理', '1')
const photos = [{ filePath: '/img/photo.jpg' }]
const onSite = {
  lineSection: '001-020',
  weather: '多云',
  windScale: '3级',
  isAffectFlight: '否',
  isApplyAirspace: '空域申请',
  otherProblems: '无',
  submitUserName: '陈飞',
  confirmFiles: photos,
}
const moved = { changeStartDate: dayFromNow(10), changeEndDate: dayFromNow(16), changeDescription: '与停电检修冲突' }

/** The plans that were made at a desk and wait for a decision; one that is decided leaves its list. */
export const plans = part(world => {
  // Makes one plan for each of the first `count` lines, with ids such as "month-1" and "month-2".
  // `more` comes last and may replace the defaults. The case of the kind matters: "month-1" is the
  // city's plan and "Month-1" the province's.
  const some = (kind: string, count: number, name: string, more?: Paper) =>
    world.lines.slice(0, count).map((line, at): Paper & ToDo => ({
      id: `${kind}-${at + 1}`,
      status: '1',
      planName: `${line.name}${name}`,
      lineName: line.name,
      lineSection: '001-020',
      planStartDate: dayFromNow(3),
      planEndDate: dayFromNow(9),
      workContent: '001-020号杆塔精细化巡视',
      createBy: 'u-xuming',
      createName: '徐明',
      createDate: now(),
      ...more,
    }))
  // The first three lists are the city's, the capitalised ones the province's. `decide` replaces
  // these members, so `plans(world)` has to return the same object for a world.
  return {
    month: some('month', 3, '机巡月计划'),
    change: some('change', 2, '月计划变更', moved),
    airspace: some('airspace', 2, '空域申请', { files: photos }),
    Year: some('Year', 1, '机巡年计划'),
    Month: some('Month', 2, '机巡月计划'),
    Week: some('Week', 1, '机巡周计划'),
    Day: some('Day', 1, '日计划', { xsglPlanDayConfirm: onSite }),
    YearPlanChange: some('YearPlanChange', 1, '年计划变更', { ...moved, yearId: 'year-now' }),
    MonthPlanChange: some('MonthPlanChange', 1, '月计划变更', { ...moved, planType: '2' }),
  }
})
type Kind = keyof ReturnType<typeof plans>
const planOf = (world: World, kind: Kind, id: string) => plans(world)[kind].find(plan => plan.id === id)
/**
 * Works on all ids or none: one unknown id refuses the whole batch before a plan is removed. An
 * empty batch is refused too, as `every` alone would accept it.
 */
function decide(world: World, kind: Kind, ids: string[]) {
  if (!ids.length || !ids.every(id => planOf(world, kind, id))) return gone
  plans(world)[kind] = plans(world)[kind].filter(({ id }) => !ids.includes(id))
  return done
}

/** An order is reviewed, and then permitted. */
function moveOn(order: KeptOrder | undefined, by: Person, passed: boolean, opinion?: string, permitMode?: string) {
  // Two statuses can move on. Passing takes "01" to "03" and "03" to "04"; a refusal takes either
  // to "02".
  if (order?.status !== '01' && order?.status !== '03') return gone
  // Passing the second step is recorded in the permit members below instead of as a review, while
  // a refusal is noted at both steps. This line must stand before the status changes, since it
  // tests the old one.
  if (order.status === '01' || !passed) noteReview(order, by, passed, opinion)
  if (!passed) order.status = '02'
  else if (order.status === '01') Object.assign(order, { status: '03', reviewUserName: by.empName })
  else Object.assign(order, { status: '04', permitUserName: by.empName, permitTime: now(), permitMode })
  return done
}

// ---- the city: its technician reviews, its manager permits ----

const ofReviewer = (kind: Kind) => (world: World, me: Person) => (me.loginName === 'sunhao' ? plans(world)[kind] : [])
/**
 * Whose turn an order is by its status. The province's list uses the keys as well, to pick the
 * orders that are still open.
 */
const cityTurn: Record<string, string> = { '01': 'sunhao', '03': 'liuyang' }
toDos.monthPlanList = ofReviewer('month')
toDos.changeRecordList = ofReviewer('change')
toDos.uavPlanList = ofReviewer('airspace')
// Orders of the province, marked `cloud`, are kept out; they appear in `workTaskList`.
toDos.uavPlanWorkTicketList = (world, me) =>
  orders(world)
    .filter(order => !order.cloud && cityTurn[order.status] === me.loginName)
    .map(asOrder)

/**
 * `rows` and `decision` name members of the JSON body. The decision has to be present, but its
 * value is not handed on. A body without rows becomes an empty batch, which `decide` refuses.
 */
const batch =
  (kind: Kind, rows: string, decision: string): Handler =>
  (_params, world, { json }) =>
    json?.[decision]
      ? decide(
          world,
          kind,
          ((json[rows] ?? []) as ToDo[]).map(({ id }) => id),
        )
      : no('缺少审核结果', '1')

export const answers: Answers = {
  'POST /mouthPlanReview/plMouthReview': batch('month', 'whTaskMonths', 'reviewFlag'),
  'POST /mouthPlanReview/plChangeMouthReview': batch('change', 'whChangeList', 'reviewResults'),
  'GET /mouthPlanReview/findAppUavPlanReviewDetail': ({ dayTaskId }, world) =>
    yes(planOf(world, 'airspace', dayTaskId), '1'),
  'POST /mouthPlanReview/tjUavPlanReview': ({ id, reviewFlag }, world) =>
    reviewFlag ? decide(world, 'airspace', [id]) : no('缺少审核结果', '1'),
  'POST /mouthPlanReview/tjUavPlanWorkTicketReview'({ id, status, reviewResults, auditOpinion }, world, { user }) {
    const order = orderOf(world, false, id)
    // The sender gives the status it saw. If "01" is sent twice, the first moves the order to "03"
    // and the second no longer matches, so a repeated request cannot permit what it has just
    // reviewed.
    return order?.status === status ? moveOn(order, user!, reviewResults !== '02', auditOpinion) : gone
  },
}

// ---- the province ----

const entries = (papers: (world: World) => (Paper & ToDo)[]) => (world: World, me: Person) =>
  (['gaolin', 'liuyang'].includes(me.loginName) ? papers(world) : []).map(
    ({ id: planId, planName, lineName, workContent, createBy, createName, createDate }) => ({
      planId,
      planName,
      lineName,
      workContent,
      createBy,
      createName,
      createDate,
    }),
  )
/**
 * The list is read anew at each call, because `decide` puts a new array in its place.
 */
const ofKind = (kind: Kind) => entries(world => plans(world)[kind])
const changes = (world: World) =>
  orders(world).flatMap(({ change, ...order }) => {
    if (!change) return []
    // Turns the comma-separated tower ids into tower numbers; without ids it stays undefined.
    const lineSection = change.towerIds
      ?.split(',')
      .map(id => world.tower(id)?.towerNo)
      .join('、')
    const changed = {
      changeDescription: change.description,
      changeUserName: change.by,
      changeEndDate: change.planEndDate,
    }
    // `id` comes last to replace the order's own: order "7" is listed as "change-7", the form by
    // which the detail and the audit find it again.
    return [{ ...asOrder(order), ...changed, lineSection, id: `change-${order.id}` }]
  })
// Fills the imported object in place, so whoever already holds it sees the lists.
Object.assign(cloudToDos, {
  yearPlanList: ofKind('Year'),
  monthPlanList: ofKind('Month'),
  weekPlanList: ofKind('Week'),
  dayPlanList: ofKind('Day'),
  yearPlanChangeList: ofKind('YearPlanChange'),
  monthPlanChangeList: ofKind('MonthPlanChange'),
  workTaskList: entries(world => orders(world).filter(({ cloud, status }) => cloud && status in cityTurn)),
  workTaskChangeList: entries(changes),
} satisfies typeof cloudToDos)

const detail =
  (kind: Kind, id: string): Handler =>
  (params, world) =>
    yes(planOf(world, kind, params[id]))
const audit =
  (kind: Kind, id: string, ...required: string[]): Handler =>
  (sent, world) => {
    // The first missing member in the order of `required` is named in the reply, and an empty
    // string counts as missing. The id is left to `decide`, which refuses an unknown one.
    const lacking = required.find(member => !sent[member])
    return lacking ? no(`缺少${lacking}`, '1') : decide(world, kind, [sent[id]])
  }

export const cloudAnswers: Answers = {
  'GET /plantask/app/backLogNew/getYearDetail': detail('Year', 'yearTaskId'),
  'GET /plantask/app/backLogNew/getMonthDetail': detail('Month', 'monthTaskId'),
  'GET /plantask/app/backLogNew/getWeekDetail': detail('Week', 'weekTaskId'),
  'GET /plantask/app/backLogNew/getDayDetail': detail('Day', 'dayTaskId'),
  'GET /plantask/app/backLogNew/getYearPlanChangeDetail': detail('YearPlanChange', 'yearPlanChangeDetailId'),
  'GET /plantask/app/backLogNew/getMonthPlanChangeDetail': detail('MonthPlanChange', 'monthPlanChangeDetailId'),
  'GET /plantask/app/backLogNew/getWorkTaskDetail'({ workTaskId }, world) {
    const order = orderOf(world, true, workTaskId)
    return yes(order && asOrder(order))
  },
  'GET /plantask/app/backLogNew/getWorkTaskChangeDetail': ({ workTaskChangeDetailId }, world) =>
    yes(changes(world).find(({ id }) => id === workTaskChangeDetailId)),

  'POST /plantask/app/backLogNew/planYearAudit': audit('Year', 'id', 'reviewFlag', 'createBy'),
  'POST /plantask/app/backLogNew/planMonthAudit': audit('Month', 'id', 'reviewFlag', 'auditUser'),
  'POST /plantask/app/backLogNew/planWeekAudit': audit('Week', 'planTaskId', 'reviewResults', 'createBy'),
  'POST /plantask/app/backLogNew/dayPlanReviewSubmit': audit('Day', 'id', 'reviewFlag', 'airspaceRefuseReason'),
  'POST /plantask/app/backLogNew/planYearPlanChangeAudit': audit(
    'YearPlanChange',
    'id',
    'reviewResults',
    'reviewUser',
    'yearId',
  ),
  'POST /plantask/app/backLogNew/planMonthPlanChangeAudit': audit(
    'MonthPlanChange',
    'planTaskId',
    'reviewResults',
    'planType',
  ),
  'POST /plantask/app/backLogNew/planWorkTaskAudit'(
    { planTaskId, reviewResults, auditOpinion = '', permitMode },
    world,
    { user },
  ) {
    const order = orderOf(world, true, planTaskId)
    // The way of permitting is asked for at the second step alone, and there for a refusal too.
    if (order?.status === '03' && !permitMode) return no('缺少许可方式', '1')
    return moveOn(order, user!, reviewResults === '1', decodeURIComponent(auditOpinion), permitMode)
  },
  'POST /plantask/app/backLogNew/planWorkTaskChangeAudit'({ id, reviewResults, auditOpinion }, world, { user }) {
    const order = orders(world).find(one => `change-${one.id}` === id)
    // A decided change has been cleared from its order, so deciding it again ends here.
    if (!order?.change) return gone
    const { from, planEndDate = order.planEndDate, towerIds } = order.change
    noteReview(order, user!, reviewResults === '1', decodeURIComponent(auditOpinion))
    // Either decision clears the change and returns the order to the status kept in `from`. Only
    // approval brings in the new end date and towers; after a refusal the last argument is
    // `false`, which `Object.assign` ignores.
    Object.assign(order, { status: from, change: undefined }, reviewResults === '1' && { planEndDate, towerIds })
    return done
  },
}
