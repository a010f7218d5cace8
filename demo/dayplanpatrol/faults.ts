/*
 * Keeps the fault patrol orders of a world and takes them from signing in, through saving and
 * photos, to closing. The handlers look orders up in `faultOrders(world)` and change them in
 * place. An order starts with status "0"; submitting its results makes it "3", and only then can
 * it be closed, after which saving is refused. Tower entries travel as one text, which `entriesOf`
 * takes apart for the checks and for the detail view.
 */
import type { FaultOrder, FaultRegister, OrderDetail } from '@/modules/dayplanpatrol/fault/records'
import { type Answers, type Call, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { part, type World } from '../world'

addMenus('巡视', 160, ['故障巡视', 'faultPatrolList'])

interface Order extends FaultOrder {
  faultRegister: FaultRegister
  /** "0" is to be patrolled, "3" patrolled. */
  status: string
  /**
   * Set when the order is closed, and kept from the client by `row`.
   */
  closed?: boolean
  signTimeStr?: string
  startTimeStr?: string
  /**
   * Entries of tower id and section number, joined by commas, such as `l-qd-042_1,l-qd-043_1`.
   * Empty until something is saved.
   */
  towers: string
  fList: NonNullable<OrderDetail['fList']>
}

/**
 * The Swedish locale writes dates as `2024-05-01 08:30:00`; the cut leaves them to the minute.
 * Zero hours give the present time.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toLocaleString('sv').slice(0, 16)

/**
 * The tower at `from` has to exist, as the name of the line is taken from it. What `more` holds
 * wins over the defaults.
 */
function fault(world: World, id: string, lineId: string, from: string, to: string, more: FaultRegister) {
  const { lineName } = world.tower(`${lineId}-${from}`)!
  const stretch = { towerSt: `${lineId}-${from}`, towerNoSt: from, towerEd: `${lineId}-${to}`, towerNoEd: to }
  return { id, lineId, lineName, ...stretch, faultStatus: '1', status: '0', ...more }
}

/** All fault patrol orders. The form and the upload of what was done without signal both save into them. */
export const faultOrders = part((world): Order[] => {
  const lightning = fault(world, 'f-1', 'l-qd', '003', '011', {
    faultTimeStr: hoursAgo(3),
    faultWeather: '雷雨',
    category: '雷击',
    reclosingPole: '重合成功',
    waveRecording: 'B相接地，距泉城站2.1公里',
    distributed: '007号杆塔附近',
    faultBasInfo: 'B相跳闸，两侧保护正确动作',
    dispatch: '地调通知带电巡线',
  })
  const wind = fault(world, 'f-2', 'l-tq', '016', '024', {
    faultTimeStr: hoursAgo(9),
    faultWeather: '大风',
    category: '风偏',
    reclosingPole: '重合不成功，强送成功',
    faultBasInfo: 'A相跳闸',
  })
  const birds = fault(world, 'f-3', 'l-qd', '040', '046', {
    faultTimeStr: hoursAgo(120),
    faultWeather: '雾',
    category: '鸟害',
    reclosingPole: '重合成功',
    faultBasInfo: 'C相跳闸',
  })
  // Orders of one fault share its register object, which `findFaultList` needs to list it once.
  const order = (number: number, person: string, faultRegister: FaultRegister): Order => ({
    id: `fp-${number}`,
    faultId: faultRegister.id,
    patrolNo: `GZXS-010${number}`,
    sender: 'u-sunhao',
    senderName: '孙浩',
    taskPerson: person,
    taskPersonName: world.person(person)!.empName,
    carNum: '鲁A·D5217',
    patrolStatus: '待签到',
    status: '0',
    faultRegister,
    towers: '',
    fList: [],
  })
  return [
    order(1, 'u-liwei', lightning),
    order(2, 'u-liwei', wind),
    {
      ...order(3, 'u-liwei', birds),
      patrolStatus: '已巡视',
      status: '3',
      faultFound: '1',
      spotWeather: '多云，微风',
      profile: '043号塔C相绝缘子有闪络痕迹，横担上有鸟巢。',
      towers: 'l-qd-042_1,l-qd-043_1',
      fList: [{ id: 'ff-1', filePath: 'img\\photo.jpg', fileName: '巡视图片一' }],
    },
    order(4, 'u-wangfang', lightning),
    order(5, 'u-zhaolei', wind),
  ]
})

/**
 * Finds nothing if the order belongs to somebody else, so a foreign order is answered like an
 * unknown one.
 */
const ownOrder = (world: World, { user }: Call, id?: string) =>
  faultOrders(world).find(order => order.id === id && order.taskPerson === user?.id)
const unknown = no('巡视单不存在', '0')
const row = ({ towers: _towers, fList: _photos, closed: _closed, ...order }: Order) => order
/**
 * An undefined field is dropped when the answer is turned into JSON, so the register is not sent.
 */
const bare = (order: Order) => ({ ...row(order), faultRegister: undefined })

const entriesOf = (towers: string, world: World) =>
  (towers ? towers.split(',') : []).map(entry => {
    // The last underscore divides: `l-qd-042_1` gives tower `l-qd-042` and section "1". An entry
    // of another form gets an empty tower id, and an unknown tower has no `towerNo`, which is how
    // saving notices it.
    const [, towerId = '', section] = /^(.+)_(\d+)$/.exec(entry) ?? []
    return { towerId, towerNo: world.tower(towerId)?.towerNo, section }
  })
function sectionName(towers: string, world: World) {
  const ends = new Map<string, (string | undefined)[]>()
  for (const { towerNo, section } of entriesOf(towers, world)) {
    // Keeps the first number of a section and replaces the one after it, so 042, 043 and 044 end
    // up as 042-044. A section with a single tower shows just its number.
    ends.set(section, [...(ends.get(section)?.slice(0, 1) ?? []), towerNo])
  }
  return [...ends.values()].map(numbers => numbers.join('-')).join(',')
}

function keepPhoto({ faultId, imgName, patrolNo }: Record<string, string>, id: string, world: World, call: Call) {
  // What the client calls `faultId` here is the id of the order, not that of the fault. All checks
  // come before `keepUpload`, so a refused photo is not stored.
  const order = ownOrder(world, call, faultId)
  if (!order || !id || !imgName || patrolNo !== order.patrolNo || !call.files.length) return false
  order.fList.push({ id, fileName: imgName, filePath: keepUpload(world, call, 'fault') })
  return true
}

export const answers: Answers = {
  'GET /faultPatrol/getPatrolList': ({ pageNo, pageSize, operator, appStatus }, world) => {
    const rows = faultOrders(world).filter(order => order.taskPerson === operator && order.status === appStatus)
    return page(rows.map(row), pageNo, pageSize, '1')
  },
  'GET /faultPatrol/getDetail': ({ id }, world) => {
    const order = faultOrders(world).find(one => one.id === id)
    if (!order) return unknown
    const { towers, fList } = order
    const ptList = entriesOf(towers, world).map(({ towerId, towerNo }) => ({ towerId, towerNo }))
    return yes({ ...bare(order), towers, sectionName: sectionName(towers, world), fList, ptList }, '1')
  },
  'POST /faultPatrol/sign': ({ id }, world, call) => {
    const order = ownOrder(world, call, id)
    if (!order) return unknown
    if (order.signTimeStr) return no('已经签到过了', '0')
    Object.assign(order, { signTimeStr: hoursAgo(0), patrolStatus: '已签到' })
    return { status: '1', flag: '签到成功' }
  },
  'POST /faultPatrol/detailed': ({ id }, world, call) => {
    const order = ownOrder(world, call, id)
    // An order that isn't found has no status either, and gets the same answer.
    if (order?.status !== '3') return no('巡视单尚未提交', '0')
    Object.assign(order, { closed: true, patrolStatus: '已消单' })
    return { status: '1' }
  },
  'POST /faultPatrol/getTowerList': ({ pageNo, pageSize, towerNo = '', lineId }, world) => {
    // Without a number, all towers of the line match.
    const towers = world.towers.filter(tower => tower.lineId === lineId && tower.towerNo.includes(decodeURI(towerNo)))
    return page(towers, pageNo, pageSize, '1')
  },
  'POST /faultPatrol/upload': (params, world, call) => {
    // The id is made here and returned, as the client needs it to delete the photo; the next
    // request brings an id of its own.
    const id = world.newId()
    return keepPhoto(params, id, world, call) ? id : 'error'
  },
  'POST /faultPatrol/uploadYsDangerImages': (params, world, call) => ({
    resultInfo: keepPhoto(params, params.id, world, call) ? 'success' : 'error',
  }),
  'POST /faultPatrol/deletePic': ({ id }, world) => {
    for (const order of faultOrders(world)) order.fList = order.fList.filter(photo => photo.id !== id)
    return { status: '1' }
  },
  'POST /faultPatrol/saveDate': (params, world, call) => {
    const { id, startTimeStr, signTimeStr, faultFound, spotWeather, profile, towers = '', saveType } = params
    const order = ownOrder(world, call, id)
    if (!order) return unknown
    if (order.closed) return no('该巡视单已消单', '0')
    // "1" saves an interim state, "2" submits. Both write the same fields, but only submitting
    // requires towers, weather and findings.
    if (!startTimeStr || !['1', '2'].includes(saveType)) return no('参数不完整', '0')
    if (entriesOf(towers, world).some(entry => !entry.towerNo)) return no('杆塔不存在', '0')
    if (saveType === '2' && !(towers && spotWeather && profile)) return no('巡视结果不完整', '0')
    Object.assign(order, { startTimeStr, faultFound, spotWeather, profile, towers })
    // A time from signing in stays. One that is sent counts only if there is none yet, and an
    // empty one is not stored, so that signing in remains possible.
    order.signTimeStr ??= signTimeStr || undefined
    if (saveType === '2') Object.assign(order, { status: '3', patrolStatus: '已巡视' })
    return { status: '1', flag: '保存成功' }
  },
  'GET /offline/findFaultList': (_params, world, { user }) => {
    const open = faultOrders(world).filter(order => order.taskPerson === user?.id && order.status === '0')
    // The set compares objects: two open orders of one fault yield a single register, to which
    // their `faultId` points.
    const faultRegisterList = [...new Set(open.map(order => order.faultRegister))]
    return { status: 1, t: { faultRegisterList, faultPatrolList: open.map(bare) } }
  },
}
