import { account, context } from '@/core/context'
import { qavdb } from '@/core/database'
import { makeId } from '@/core/ids'
import { type RecordFor, type RowOf, table } from '@/core/tables'
import { towers } from './towers'

/** A fault of a line, as the control centre has registered it. */
export const faultRegister = table(
  'olvu_fault_register',
  {
    id: 'id',
    user_id: 'text',
    line_id: 'text',
    line_name: 'text',
    /** The first and the last tower of the stretch it is thought to lie in. */
    tower_st: 'text',
    tower_no_st: 'text',
    tower_ed: 'text',
    tower_no_ed: 'text',
    fault_time: 'text',
    fault_weather: 'text',
    reclosing_pole: 'text',
    wave_recording: 'text',
    distributed: 'text',
    fault_bas_info: 'text',
    category: 'text',
    dispatch: 'text',
    briefing: 'text',
    fault_status: 'text',
    status: 'text',
  },
  { indexes: [['id']] },
)
type LocalFault = RowOf<typeof faultRegister>

/** An order to search for a fault, and what the search found. */
export const faultOrders = table(
  'olvu_fault_patrol',
  {
    id: 'id',
    /** Whose it is, and on which deployment. */
    account: 'text',
    user_id: 'text',
    fault_id: 'text',
    patrol_no: 'text',
    sender: 'text',
    sender_name: 'text',
    task_person: 'text',
    task_person_name: 'text',
    car_num: 'text',
    sign_time: 'text',
    patrol_status: 'text',
    fault_found: 'text',
    spot_weather: 'text',
    profile: 'text',
    patrol_user: 'text',
    start_time: 'text',
    /** See `toUpload`. */
    status: 'text',
  },
  { indexes: [['id'], ['account', 'status']] },
)
type LocalFaultOrder = RowOf<typeof faultOrders>
/** The `status` of an order that is done here, and waits for its upload. */
const toUpload = '3'
/** The `patrol_status` of an order that the user has worked on here, but that the server no longer has as open. */
export const closedOnServer = '线上已无此待办'
const isWorkedOn = () => `(coalesce(status, '') = '${toUpload}' OR coalesce(start_time, '') <> ''
    OR id IN (SELECT patrol_id FROM ${faultTowers.name}) OR id IN (SELECT fault_id FROM ${faultFiles.name}))`

const faultMembers = { ...faultRegister.membersWithout('user_id'), fault_time: 'faultTimeStr' } as const
const orderMembers = faultOrders.membersWithout('account', 'user_id', 'sign_time', 'patrol_user', 'start_time')
export type SentFault = RecordFor<typeof faultMembers>
export type SentFaultOrder = RecordFor<typeof orderMembers>

/**
 * Replaces the user's faults and orders by the server's. An order that he has worked on stays as it is. One that he has only
 * signed stays signed, but leaves with the others when the server has it no longer as open: he may have searched with signal.
 */
export async function storeFaults(faults: Iterable<SentFault>, orders: Iterable<SentFaultOrder>) {
  const [mine, user_id] = [account(), context.user.id]
  const workedOn = await faultOrders.select(`WHERE account = ? AND ${isWorkedOn()}`, [mine])
  const signed = await faultOrders.select(`WHERE account = ? AND sign_time <> ''`, [mine])
  // a fault stays as long as any order of the user names it. Faults do not say their deployment, so the orders of all
  // deployments count
  const hasNoOrder = `user_id = ? AND NOT EXISTS
    (SELECT 1 FROM ${faultOrders.name} patrol WHERE patrol.fault_id = ${faultRegister.name}.id AND patrol.user_id = ?)`
  // a fault that has stayed may be among those that the server sends: of its two rows the later one counts
  const isReplaced = `user_id = ? AND rowid NOT IN (SELECT max(rowid) FROM ${faultRegister.name} WHERE user_id = ? GROUP BY id)`
  // the server's "3" says that an order is done; here it says that an order waits for its upload. Stored here, a done
  // order would go up without findings, over those on the server
  const open = [...orders].filter(order => String(order.status) !== toUpload)
  const [openIds, workedOnIds] = [open.map(order => String(order.id)), workedOn.map(order => order.id)]
  const fresh = open.filter(order => !workedOnIds.includes(String(order.id)))
  const closed = workedOnIds.filter(id => !openIds.includes(id))
  const blank = { sign_time: '', patrol_user: '', start_time: '' }
  await qavdb.transaction([
    { sql: `DELETE FROM ${faultOrders.name} WHERE account = ? AND NOT ${isWorkedOn()}`, params: [mine] },
    { sql: `DELETE FROM ${faultRegister.name} WHERE ${hasNoOrder}`, params: [user_id, user_id] },
    faultRegister.insertFrom(faults, faultMembers, { user_id }),
    { sql: `DELETE FROM ${faultRegister.name} WHERE ${isReplaced}`, params: [user_id, user_id] },
    faultOrders.insertFrom(fresh, orderMembers, { account: mine, user_id, ...blank }),
    ...signed.map(order => sign(order.id, order.sign_time!)),
    faultOrders.update({ account: mine, id: workedOnIds }, { patrol_status: '' }),
    faultOrders.update({ account: mine, id: closed }, { patrol_status: closedOnServer }),
  ])
}
/** The user has submitted this order with signal: nothing is left to be done here, but what he has found here stays. */
export const closeOrder = (id: string) =>
  qavdb.transaction([
    {
      sql: `DELETE FROM ${faultOrders.name} WHERE account = ? AND id = ? AND NOT ${isWorkedOn()}`,
      params: [account(), id],
    },
    faultOrders.update({ account: account(), id }, { patrol_status: closedOnServer }),
  ])

/** The towers that were chosen in the search for a fault, in sections of neighbours. */
export const faultTowers = table(
  'olvu_patrol_towers',
  {
    id: 'id',
    account: 'text',
    patrol_id: 'id',
    tower_id: 'id',
    tower_no: 'text',
    section: 'integer',
  },
  { indexes: [['patrol_id']] },
)

export const faultFiles = table(
  'olvu_fault_files',
  {
    id: 'id',
    account: 'text',
    /** The order, not the fault. */
    fault_id: 'id',
    file_path: 'text',
    file_name: 'text',
    order_num: 'integer',
    user_id: 'text',
    /** "1" once the server has it. */
    sent: 'text',
  },
  { indexes: [['fault_id']] },
)

// ---- the patrol ---------------------------------------------------------------------------------------------------

export type OrderWithFault = LocalFaultOrder & { fault?: LocalFault }
async function myOrders(): Promise<OrderWithFault[]> {
  const orders = await faultOrders.all({ account: account() })
  const faults = await faultRegister.all({ user_id: context.user.id })
  return orders.map(order => ({ ...order, fault: faults.find(fault => fault.id === order.fault_id) }))
}
export const ordersToPatrol = async () => (await myOrders()).filter(order => order.status !== toUpload)
export const ordersToUpload = async () => (await myOrders()).filter(order => order.status === toUpload)
/** The lines to be searched whose towers the phone does not have: there nobody can say where he has searched. */
export async function linesWithoutTowers() {
  const lines = new Map((await ordersToPatrol()).map(({ fault }) => [fault?.line_id, fault?.line_name]))
  const known = await towers.all({ user_id: context.user.id, line_id: [...lines.keys()] })
  for (const { line_id } of known) lines.delete(line_id)
  return [...lines.values()].filter(name => !!name)
}

/** In the order in which they were chosen: as texts, tower 10 would come before tower 9. */
export const patrolTowers = (patrol_id: string) =>
  faultTowers.all({ account: account(), patrol_id }, { order: 'section, rowid' })
export const patrolPhotos = (fault_id: string) =>
  faultFiles.all({ account: account(), fault_id }, { order: 'order_num' })

/** The statement that signs an order. One that is signed already stays as it is: the first time counts. */
const sign = (id: string, sign_time: string) =>
  // `null` also finds an empty text
  faultOrders.update({ account: account(), id, sign_time: null }, { sign_time })
export const signOrder = (id: string, time: string) => qavdb.transaction([sign(id, time)])

type PhotoName = (index: number) => string
interface SavedPatrol {
  findings: Required<Pick<LocalFaultOrder, 'fault_found' | 'spot_weather' | 'profile' | 'start_time'>>
  towers: Pick<RowOf<typeof faultTowers>, 'tower_id' | 'tower_no' | 'section'>[]
  /** The files of the photos that were added since the last save. */
  newPhotos: string[]
  photoName: PhotoName
  submitted: boolean
}
/** Writes down all that a search has found, or nothing. An unsigned order counts as signed when the search began. */
export async function savePatrol(id: string, { findings, towers, newPhotos, photoName, submitted }: SavedPatrol) {
  const mine = { account: account() }
  const countBefore = await faultFiles.count({ ...mine, fault_id: id })
  await qavdb.transaction([
    faultOrders.update({ ...mine, id }, { ...findings, status: submitted ? toUpload : '' }),
    sign(id, findings.start_time),
    faultTowers.remove({ ...mine, patrol_id: id }),
    faultTowers.insert(towers.map(tower => ({ ...mine, ...tower, id: makeId(), patrol_id: id }))),
    faultFiles.insert(
      newPhotos.map((file_path, at) => ({
        ...mine,
        id: makeId(),
        fault_id: id,
        file_path,
        file_name: photoName(countBefore + at),
        order_num: countBefore + at,
        user_id: context.user.id,
      })),
    ),
  ])
}

/** Removes a photo's row, and numbers and names the others anew. */
export async function removePatrolPhoto(orderId: string, id: string, photoName: PhotoName) {
  const others = (await patrolPhotos(orderId)).filter(photo => photo.id !== id)
  await qavdb.transaction([
    faultFiles.remove({ id }),
    // a search without a photo is not complete
    ...(others.length ? [] : [faultOrders.update({ account: account(), id: orderId }, { status: '' })]),
    ...others.map((photo, at) => faultFiles.update({ id: photo.id }, { file_name: photoName(at), order_num: at })),
  ])
}

// ---- the upload ---------------------------------------------------------------------------------------------------

export const markPatrolPhotoSent = (id: string) => qavdb.transaction([faultFiles.update({ id }, { sent: '1' })])
/**
 * Removes an order, and the rows of its towers and photos: left here, they would belong to the order again when it is
 * downloaded once more. The photos' files stay.
 */
export const removePatrol = ({ id, account }: LocalFaultOrder) =>
  qavdb.transaction([
    faultFiles.remove({ account, fault_id: id }),
    faultTowers.remove({ account, patrol_id: id }),
    faultOrders.remove({ account, id }),
  ])
