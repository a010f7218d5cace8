/*
 * Keeps the drone work orders of two servers, the city's and the maintenance cloud's, in one list
 * per world and answers their requests. The cloud flag separates the two: shared builds the same
 * handlers once for each value, and the two answer tables bind them to each server's paths. An
 * order is saved at status 01 and can be finished here once it stands at 04, with an uploaded
 * signature. A cloud order can also be put to 06 by a change that remembers the status it came
 * from.
 */
import type { AssumedReviewRecord } from '@/modules/uavorders/assumed'
import type { Order } from '@/modules/uavorders/orders/order'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { counted, models } from '../flights/fixedWing'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { dict, extendWorld, labelOf, part, type Person, teams, type World } from '../world'

addMenus('无人机作业', 900, ['作业任务单', 'gzrwdlistDangerRecord'])
addMenus('省级机巡', 372, ['省级任务单', 'provinceGzrwdlistDangerRecord'])
extendWorld(({ dictionaries }) => {
  dictionaries.UAV_WORK_NATURE = dict('1:精细化巡视', '2:通道巡视', '3:故障巡视', '4:特殊巡视')
})

/**
 * Extends what the client sees with what the server needs for itself; asOrder takes those extra
 * members off again, except status.
 */
export interface KeptOrder extends Order {
  /** "01" waits for its review, "02" sent back, "03" reviewed, "04" permitted, "05" finished, "06" to be changed. */
  status: string
  /** It lies on the maintenance cloud. */
  cloud: boolean
  reviews: AssumedReviewRecord[]
  towerIds?: string
  /** The change that waits for its review, and the status to which the order then returns. */
  change?: { from: string; description: string; by: string; planEndDate?: string; towerIds?: string }
}
/**
 * The Swedish locale writes a date as YYYY-MM-DD in local time, so these strings also sort by
 * date. Negative days lie in the past.
 */
export const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toLocaleDateString('sv')

/**
 * Builds a sample order whose step is also its status: step 4 gives status 04. The plan moves back
 * a day with each step, so step 1 runs from tomorrow for four days and step 5 began three days
 * ago. Reviewer, permit and closing state are filled in only from the step at which they would
 * exist.
 */
function firstDay(world: World, cloud: boolean, step: number): KeptOrder {
  const line = world.lines[step % 3]
  const leader = world.person(cloud ? 'u-gaolin' : 'u-xuming')!
  // Step 2 is the order that was sent back, so its one review has to be a refusal.
  const [reviewResultsName, auditOpinion] = step === 2 ? ['退回', '请补充015号塔的起降点'] : ['通过', '同意']
  const review = { reviewUserName: '孙浩', reviewResultsName, auditOpinion, createDate: now() }
  return {
    id: `${cloud ? 'cloud-' : ''}order-${step}`,
    cloud,
    status: `0${step}`,
    ticketStation: leader.company.id,
    ticketStationName: leader.companyName,
    planStartDate: dayFromNow(2 - step),
    planEndDate: dayFromNow(6 - step),
    workLeader: leader.id,
    workLeaderName: leader.empName,
    ticketTeam: teams.drone.id,
    ticketTeamName: teams.drone.name,
    location: '1',
    locationName: '精细化巡视',
    ticketMembers: 'u-chenfei,u-zhaolei',
    ticketMembersName: '陈飞,赵磊',
    ticketMembersNum: 2,
    model: models[2].id,
    modelName: models[2].name,
    lineId: line.id,
    lineName: line.name,
    workContent: `${line.name}001-020号杆塔精细化巡视`,
    fxxjAqcs: '与带电体保持5米以上距离，风力大于5级停止作业',
    securityPolicy: '链路中断时悬停30秒后自动返航',
    otherSecurity: '起降点设围栏，专人监护',
    createName: leader.empName,
    createDate: now(),
    reviews: step > 1 ? [review] : [],
    ...(cloud && { changeFlag: step === 6 ? 0 : 1, monthPlanId: `month-${line.id}` }),
    ...(step > 1 && { reviewUserName: '孙浩' }),
    ...(step > 3 && { permitUserName: '刘洋', permitTime: now(), permitMode: '1' }),
    ...(step === 5 && { systemState: '无人机及电池状态良好' }),
    ...(step === 6 && {
      change: { from: '04', description: '连日大风', by: leader.empName, planEndDate: dayFromNow(5) },
    }),
  }
}
/**
 * The city has no order at step 6, since changes are requested on the cloud alone.
 */
export const orders = part(world => [
  ...[1, 2, 3, 4, 5].map(step => firstDay(world, false, step)),
  ...[1, 2, 3, 4, 5, 6].map(step => firstDay(world, true, step)),
])
/**
 * Both id and cloud must match, so neither server can reach an order of the other by its id.
 */
export const orderOf = (world: World, cloud: boolean, id: string) =>
  orders(world).find(order => order.id === id && order.cloud === cloud)
export const asOrder = ({ cloud: _, reviews: _r, towerIds: _t, change: _c, ...order }: KeptOrder) => order

/**
 * Adds to the order's history and leaves its status alone; a caller that decides something must
 * set that too.
 */
export function noteReview(order: KeptOrder, by: Person, passed: boolean, auditOpinion?: string) {
  order.reviews.push({
    reviewUserName: by.empName,
    reviewResultsName: passed ? '通过' : '退回',
    auditOpinion,
    createDate: now(),
  })
}

/**
 * An empty string counts as missing, because save tests these for truth.
 */
const required = [
  'ticketStation',
  'planStartDate',
  'planEndDate',
  'workLeader',
  'ticketTeam',
  'location',
  'ticketMembers',
  'model',
  'lineId',
  'workContent',
]
/**
 * The members that save passes through decodeURI; the others are stored as they were sent.
 */
const encoded = ['ticketStationName', 'planStartDate', 'planEndDate', 'workLeaderName', 'ticketTeamName', 'modelName']

/** What both servers answer alike, each of its own orders. */
const shared = (cloud: boolean) =>
  ({
    findgzrwdList({ appcxty, currentPage }, world) {
      const found = orders(world).filter(order => order.cloud === cloud && (!appcxty || order.status === appcxty))
      // The client expects a bare list here, so the list is taken out of the page of ten.
      return { t: page(found.map(asOrder), currentPage, 10).t.list }
    },
    // An unknown id turns into an empty array that flat removes, so the answer is an empty list
    // and not a list holding undefined.
    findgzrwdbyId: ({ id }, world) => ({ t: [orderOf(world, cloud, id) ?? []].flat().map(asOrder) }),
    reviews: ({ id }, world) => ({ t: orderOf(world, cloud, id)?.reviews }),
    save(sent, world, { user }) {
      const line = world.lines.find(({ id }) => id === sent.lineId)
      // The line must exist in the world, as its name and month plan are taken from it below.
      // Nothing is stored unless the order comes in at status 01.
      if (!line || sent.status !== '01' || required.some(member => !sent[member])) return no('保存失败', '0')
      const members = sent.ticketMembers.split(',').map(id => world.person(id)?.empName)
      // The order of the spreads matters: decoded texts replace the sent ones, and the server's
      // own id, status, cloud and names come last so that a request cannot set them. New orders go
      // to the front of the list.
      orders(world).unshift({
        ...sent,
        ...Object.fromEntries(encoded.map(member => [member, decodeURI(sent[member])])),
        ...(cloud && { changeFlag: 1, monthPlanId: `month-${line.id}` }),
        id: world.newId(),
        status: '01',
        cloud,
        reviews: [],
        lineName: line.name,
        locationName: labelOf(world, 'UAV_WORK_NATURE', sent.location),
        ticketMembersName: members.join(','),
        createName: user!.empName,
        createDate: now(),
      })
      return yes(undefined, '1')
    },
    appgzrwdzj({ id, picPath, actualStartTime, actualEndTime, systemState }, world) {
      const order = orderOf(world, cloud, id)
      // Finishing works from status 04 alone and needs a signature already in world.uploads. A
      // second call finds 05 and gets 0. This request answers with a plain 0 or 1, not with yes or
      // no.
      if (order?.status !== '04' || !world.uploads.has(picPath)) return 0
      // decodeURIComponent also restores characters such as %2C for a comma, which decodeURI would
      // leave escaped.
      const state = cloud ? decodeURIComponent(systemState) : systemState
      Object.assign(order, { status: '05', picPath, actualStartTime, actualEndTime, systemState: state })
      return 1
    },
    // The Set compares by identity. It removes duplicates because people of one company share the
    // same company object; copies would each be listed.
    getOffice: ({ type }, world) => ({
      t: type === '1' ? [...new Set(world.people.map(person => person.company))] : [],
    }),
    getgs: ({ ticketStation }) => ({
      t: ticketStation === 'c-jn' ? Object.values(teams).map(({ id, name }) => ({ gsid: id, gsmc: name })) : [],
    }),
    getgzfw: ({ ywdw }, world) => ({
      t: world.lines.filter(line => line.companyId === ywdw).map(({ id, name }) => ({ lineId: id, lineName: name })),
    }),
    getDictByType: ({ dictType }, world) => ({ t: world.dictionaries[dictType] }),
  }) satisfies Record<string, Handler>
/**
 * Both sets work on the same stored list. Because shared uses satisfies and no annotation, the
 * handler names stay known to the type checker.
 */
const [city, province] = [shared(false), shared(true)]

export const answers: Answers = {
  'GET /uavPlanWorkTicketwh/findgzrwdList': city.findgzrwdList,
  'GET /uavPlanWorkTicketwh/findgzrwdbyId': city.findgzrwdbyId,
  'GET /uavPlanWorkTicketwh/findapprwdshjlId': city.reviews,
  'POST /uavPlanWorkTicketwh/save': city.save,
  'GET /uavPlanWorkTicketwh/appgzrwdzj': city.appgzrwdzj,
  'GET /acceptancePlan/getOffice': city.getOffice,
  'GET /uavPlanWorkTicketwh/getgs': city.getgs,
  'GET /uavPlanWorkTicketwh/getgzfw': city.getgzfw,
  'GET /olvuLineResistance/getDictByType': city.getDictByType,
  'POST /acceptancePlan/getEmpList'({ pageNo, pageSize, userName = '' }, world) {
    const found = world.people.filter(({ empName }) => empName.includes(decodeURI(userName)))
    return page(
      found.map(({ id, empName }) => ({ id, empName })),
      pageNo,
      pageSize,
      '1',
    )
  },
  'POST /uavPlanWorkTicketwh/getwrjxh': ({ pageNo, pageSize, xlName = '' }) =>
    page(
      models.filter(({ name }) => name.includes(decodeURI(xlName))),
      pageNo,
      pageSize,
      '1',
    ),
}

export const cloudAnswers: Answers = {
  'GET /plantask/app/uavPlanWorkTicketwh/findgzrwdList': province.findgzrwdList,
  'GET /plantask/app/uavPlanWorkTicketwh/findgzrwdbyId': province.findgzrwdbyId,
  'GET /plantask/app/uavPlanWorkTicketwh/findAuditList': province.reviews,
  'POST /plantask/app/uavPlanWorkTicketwh/save': province.save,
  'GET /plantask/app/uavPlanWorkTicketwh/appgzrwdzj': province.appgzrwdzj,
  'GET /base/app/treeData/getOffice': province.getOffice,
  'GET /base/app/treeData/getgs': province.getgs,
  'GET /base/app/treeData/getgzfw': province.getgzfw,
  'GET /base/app/treeData/getDictByType': province.getDictByType,
  'POST /plantask/app/uavPlanWorkTicketwh/signSave'(_params, world, { json }) {
    // A data URL has its base64 after the first comma. Text without a comma, or a missing
    // base64Str, leaves picture undefined and is refused.
    const [, picture] = String(json?.base64Str).split(',')
    if (!picture) return no('没有签名')
    const path = `/upload/sign/${world.newId()}.png`
    // Storing the file under the returned path is what lets appgzrwdzj accept that path as picPath
    // afterwards.
    world.uploads.set(path, { type: 'image/png', content: Buffer.from(picture, 'base64') })
    return yes(path)
  },
  'GET /plantask/app/uavPlanWorkTicketwh/getMonthTowerForWorkTask'(
    { monthId, pageNo, pageSize, userName = '' },
    world,
  ) {
    // A month plan's id is the line's id after "month-", so month-l-tq means line l-tq. The plan
    // covers the first thirty towers, and the search runs within those.
    const towers = world.lines.find(({ id }) => `month-${id}` === monthId)?.towers.slice(0, 30)
    if (!towers) return no('没有该月计划', '0')
    const found = towers.filter(({ towerName }) => towerName.includes(decodeURI(userName)))
    return counted(
      found.map(({ id, towerName }) => ({ towerId: id, towerName })),
      pageNo,
      pageSize,
    )
  },
  'POST /plantask/app/uavPlanWorkTicketwh/changeWorkTask'(sent, world) {
    const order = orderOf(world, true, sent.id)
    const delay = sent.changeTypeApp === '1'
    // An unknown order fails here too, as its changeFlag is undefined. A delay must bring a new
    // end date, any other change the tower ids.
    if (order?.changeFlag !== 1 || !(delay ? sent.planEndDateStr : sent.ids)) return no('变更失败', '0')
    const wanted = delay ? { planEndDate: decodeURI(sent.planEndDateStr) } : { towerIds: sent.ids }
    const [description, by] = [sent.changeDescription, sent.changeUserName].map(text => decodeURI(text))
    // The flag drops to 0 so that a second change cannot overwrite the one that waits. The order's
    // own end date and towers stay as they are; the wanted ones are held in change.
    Object.assign(order, { status: '06', changeFlag: 0, change: { from: order.status, description, by, ...wanted } })
    return yes(undefined, '1')
  },
}
