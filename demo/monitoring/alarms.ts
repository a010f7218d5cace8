/*
 * Builds the demo's alarm orders and takes them through disposal and review. An order starts at
 * status "0", a disposal moves it to "1", and an approval with result "1" or a false-alarm report
 * ends it at "2". A rejection leaves it at "1" until another disposal is filed. Disposals and
 * approvals are both kept newest first, and the handlers rely on that to find the latest disposal
 * and its result. Photos are held apart under their record's id, because they may arrive before
 * the record does.
 */
import type { AlarmOrder, Approval, Disposal } from '@/modules/guarding/monitoring/alarms/requests'
import { type Answers, type Handler, no, page, replacing, yes } from '../answers'
import { inDays } from '../detection/store'
import { addMenus } from '../menus'
import { hoursAgo, now } from '../patrol/patrol'
import { keepUpload } from '../session/uploads'
import { part, type World } from '../world'
import { sceneFile } from './scenes'

addMenus('线路监控', 1520, ['告警工单', 'alarmPatrolList'])

type StoredDisposal = Required<Disposal> & { towerId: string }
/**
 * Extends what the client sees with the demo's own bookkeeping. listed removes these extra fields
 * again and adds the computed result, so rows should go out through it.
 */
interface Order extends Required<Omit<AlarmOrder, 'result'>> {
  officeId: string
  /** "0" reported, "1" being disposed, "2" ended. */
  status: string
  disposals: StoredDisposal[]
  approvals: (Approval & { disposalId: string })[]
}
const kinds = [
  { alarmContent: '吊车在线路保护区内作业', alarmPicPath: sceneFile('crane'), orderLevel: '3' },
  { alarmContent: '线路附近出现烟雾', alarmPicPath: sceneFile('fire'), orderLevel: '2' },
  { alarmContent: '横担上有鸟巢', alarmPicPath: sceneFile('nest'), orderLevel: '1' },
]
/** The alarm orders. Each line has open ones, and one whose disposal waits for its review, or was rejected. */
export const orders = part(world =>
  world.lines.flatMap(({ towers, officeId }, line) =>
    towers
      .filter(tower => tower.orders <= 120 && tower.orders % 20 === 1)
      .map(({ id: towerId, towerNo, lineName }, at): Order => {
        // Only the line at index 1 gets short ids such as alarm-1; the other lines put their name
        // in, which keeps ids apart between lines.
        const id = line === 1 ? `alarm-${at + 1}` : `alarm-${lineName}-${at + 1}`
        // The filter lets through order numbers 1, 21, 41, 61, 81 and 101, so with one tower per
        // number at runs from 0 to 5. That gives four untouched orders, one in disposal (at = 2)
        // and one ended (at = 4).
        const status = ['0', '0', '1', '0', '2', '0'][at % 6]
        const isRejected = line === 0 && status === '1'
        const person = world.people.find(one => one.office.id === officeId)!
        // Built for each order but stored only when the status is not '0'. Its time falls after
        // the alarm's: for at = 2 the alarm is 25.2 hours old and the disposal half an hour, for
        // at = 4 it is 73.4 against 48.5 hours.
        const disposal: StoredDisposal = {
          id: `${id}-d`,
          towerId,
          disposalTimeStr: hoursAgo(24 * Math.max(0, at - 2) + 0.5),
          disposalPersonnelName: person.empName,
          disposalDescription: '已到现场劝离施工人员，并悬挂警示牌',
          fileList: [{ filePath: 'img\\photo.jpg' }],
        }
        return {
          id,
          towerId,
          towerNo,
          lineName,
          officeId,
          status,
          ...kinds[at % 3],
          deviceId: `cam-${towerId}`,
          changjiaName: '泉城智能监测',
          alarmTimeStr: hoursAgo(24 * Math.max(0, at - 1) + 1 + at / 10),
          disposals: status === '0' ? [] : [disposal],
          approvals: [
            ...(status === '2' ? [approvalOf(world, disposal.id, '1', '同意', disposal.disposalTimeStr)] : []),
            ...(isRejected ? [approvalOf(world, disposal.id, '2', '缺少警示牌照片')] : []),
          ],
        }
      }),
  ),
)
const approvalOf = (
  world: World,
  disposalId: string,
  result: string,
  approvalOpinion: string,
  at = now(),
  by = 'u-sunhao',
) => ({
  disposalId,
  result,
  approvalOpinion,
  approvalPersonnelName: world.person(by)!.empName,
  approvalTimeStr: at,
})
/** The photos of disposals, by the id of their record. Most come before the record, and a late one after it. */
const photos = part(() => [] as { relaId: string; filePath: string }[])

/**
 * A person whose office runs a line sees the orders of that office; one whose office runs none
 * sees them all.
 */
const seenBy = (world: World, userId: string) => {
  const me = world.person(userId)
  const hasLines = world.lines.some(line => line.officeId === me?.office.id)
  return orders(world).filter(({ officeId }) => !hasLines || officeId === me!.office.id)
}
/**
 * The first disposal is the newest, despite the name last. Looking up the approval by its id means
 * that a new disposal after a rejection has no result yet, so the order waits for review again.
 * Without a disposal the result is undefined.
 */
const resultOf = ({ disposals: [last], approvals }: Order) =>
  approvals.find(approval => approval.disposalId === last?.id)?.result
export const listed = (stored: Order) => {
  const { officeId: _, status: _s, disposals: _d, approvals: _a, ...order } = stored
  return { ...order, result: resultOf(stored) }
}
const within = (order: Order, { firstDateStr, endDateStr }: Record<string, string>) =>
  inDays(order.alarmTimeStr.slice(0, 10), firstDateStr, endDateStr)
/** Whether the latest disposal of an order still waits for its review. */
const waits = ({ status, disposals: [last], approvals }: Order) =>
  status === '1' && !!last && !approvals.some(approval => approval.disposalId === last.id)
const byId = (world: World, id: string) => orders(world).find(order => order.id === id)
/**
 * Follows the order list, with each order's disposals newest first. The first entry is thus the
 * tower's latest as long as a tower has one order, as the builder above gives it.
 */
const atTower = (world: World, towerId: string) =>
  orders(world)
    .flatMap(order => order.disposals)
    .filter(one => one.towerId === towerId)

/** Alarms of the towers' devices: the lineman's disposal with photos, and its review. */
export const answers: Answers = {
  'GET /gdglAlarmPatrol/getOrderStatusNum': (params, world) =>
    yes(
      ['0', '1', '2'].map(orderStatus => {
        // The same two conditions as in the list below, so that each count agrees with the rows
        // behind it.
        const some = seenBy(world, params.xunshiUser).filter(one => one.status === orderStatus && within(one, params))
        return { orderStatus, orderStatusNums: some.length }
      }),
      '1',
    ),
  'GET /gdglAlarmPatrol/getAlarmPatrolList'(params, world) {
    const { xunshiUser, orderStatus, pageNo, pageSize } = params
    const some = seenBy(world, xunshiUser).filter(one => one.status === orderStatus && within(one, params))
    return yes(page(some.map(listed), pageNo, pageSize).t.list, '1')
  },
  'POST /gdglAlarmPatrol/alarmWubao'({ id, deviceId }, world) {
    const order = byId(world, id)
    if (!order || order.deviceId !== deviceId) return no('没有该工单')
    order.status = '2'
    return yes()
  },
  'POST /gdglAlarmPatrol/upload'({ relaId, lineName, towerNo }, world, call) {
    if (!relaId || !lineName || !towerNo || !call.files.length) return no('上传失败')
    const photo = { relaId, filePath: keepUpload(world, call, 'alarm') }
    photos(world).push(photo)
    const disposals = orders(world).flatMap(order => order.disposals)
    // Covers a photo that comes after its record. One that comes earlier finds no disposal here
    // and is collected from photos when the record is filed.
    disposals.find(({ id }) => id === relaId)?.fileList.push(photo)
    return yes()
  },
  'POST /gdglAlarmPatrol/alarmDisposal'(params, world) {
    const { userId, id, disposalPersonnel, disposalDescription } = params
    const recordId = params['disposalRecords.id']
    // filter makes a new array, so a late photo pushed onto the disposal's fileList does not enter
    // the shared photos a second time.
    const fileList = photos(world).filter(photo => photo.relaId === recordId)
    const [order, person] = [byId(world, id), world.person(disposalPersonnel)]
    if (!userId || !order || !person || !recordId || !disposalDescription) return no('参数不完整')
    const disposal = { id: recordId, towerId: order.towerId, disposalDescription, fileList }
    // The new disposal must go to the front: waits, resultOf and the detail all take the first one
    // as current.
    order.disposals.unshift({ ...disposal, disposalTimeStr: now(), disposalPersonnelName: person.empName })
    order.status = '1'
    return yes()
  },
  'GET /gdglAlarmPatrol/getAlarmPatrolDetail'({ userId, id }, world) {
    const order = byId(world, id)
    if (!userId || !order?.disposals.length) return no('暂无处置记录', '0')
    // The approvals cover the whole order, including those of earlier disposals, whereas result
    // belongs to the newest disposal alone.
    const { disposals, approvals } = order
    return yes(
      { ...disposals[0], result: resultOf(order), approvalRecordsList: approvals, disposalList: disposals },
      '1',
    )
  },
  'GET /gdglAlarmPatrol/getLatestAlarm'({ towerId }, world) {
    const [latest] = atTower(world, towerId)
    return latest ? yes(latest, '1') : no('暂无处置记录', '0')
  },
  'GET /gdglAlarmPatrol/getTowerDisposals'({ towerId }, world) {
    const all = atTower(world, towerId)
    return all.length ? yes(all, '1') : no('暂无处置记录', '0')
  },

  // the section's engineer decides
  'GET /gdglAlarmPatrol/getAlarmShenpiList': replacing(({ userId }, world, _, replaced) => {
    // Users without this role get the answer of replaced() instead.
    const decides = world.person(userId)?.roles.some(role => role.enname === 'yjzjsy')
    return decides ? yes(orders(world).filter(waits).map(listed), '1') : replaced()
  }),
  'POST /gdglAlarmPatrol/alarmApproval': (({ id, userId, result, approvalOpinion }, world) => {
    const order = byId(world, id)
    // waits makes sure that there is a disposal at index 0 and that it has no verdict yet, so a
    // second review of the same disposal is refused.
    if (!order || !waits(order) || !userId || !['1', '2'].includes(result)) return no('审核失败')
    order.approvals.unshift(approvalOf(world, order.disposals[0].id, result, approvalOpinion, now(), userId))
    // After a '2' the status stays '1', but the order no longer waits, because its latest disposal
    // now has an approval.
    if (result === '1') order.status = '2'
    return yes()
  }) satisfies Handler,
}
