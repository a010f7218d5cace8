/*
 * Keeps the papers of goods that arrive or get damaged, and answers the requests that list, save
 * and sign them. Inspections are simply appended here, while arrivals and damage papers are found
 * by id and changed in place in lists reached through the world. `pFlag` drives both: an arrival
 * goes from '01' through '02' to '11' by two signatures, and a damage paper climbs one step each
 * time its form has been saved and then signed. Ids are turned into names only when a record is
 * sent out.
 */
import { type Answers, type Call, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { suppliers } from './inbound'
import { storeSignature } from './signatures'
import { code, materialOf, recordOf, unitByCode, unitOf } from './stock'

addMenus(
  '物资仓储',
  1180,
  ['到货验收', 'dhys'],
  ['工器具外观检查', 'scanVisualInspectionInfo'],
  ['物资损毁鉴定', 'damageHandleList'],
)
// the department head and the branch manager sign some of these papers, and have no menu of the store
addMenus('物资审批', 1290, ['物资损毁鉴定', 'damageHandleList'], ['到货验收', 'dhys'], ['采购收料单', 'rkSq'])

const day = 86_400_000
const personOf = (world: World, id?: string) => (id ? { id, name: world.person(id)?.empName } : undefined)

export const inspections = part(() => [] as Record<string, string>[])

interface Arrival {
  id: string
  /**
   * '01' waits for the inspector, '02' for the department head, and '11' carries both signatures;
   * saving the paper again puts it back to '01'.
   */
  pFlag: string
  operaterId: string
  mCode: string
  gsyId: string
  mId: string
  leader: string
  rNum: number
  pNum: number
  aNum: number
  jcResult: string
  mah?: string
  otime: number
  createDate: number
  signPath?: string
  signPath1?: string
}
const delivery = { operaterId: 'u-tianjing', jcResult: '外观、尺寸、合格证齐全' }
export const arrivals = part((): Arrival[] => [
  {
    ...delivery,
    id: 'dhys-1',
    pFlag: '01',
    mCode: 'GB/T 19519',
    gsyId: 'gys-2',
    mId: 'wz-insulator',
    leader: '钱进',
    rNum: 30,
    pNum: 5,
    aNum: 4,
    mah: '一支伞裙破损，退回更换',
    otime: Date.now() - day,
    createDate: Date.now() - day,
  },
  {
    ...delivery,
    id: 'dhys-0',
    pFlag: '11',
    mCode: 'GB 6095',
    gsyId: 'gys-3',
    mId: 'wz-belt',
    leader: '韩梅',
    rNum: 5,
    pNum: 5,
    aNum: 5,
    otime: Date.now() - 30 * day,
    createDate: Date.now() - 30 * day,
  },
])
/**
 * `operaterId` is taken out of the spread and returns as `operater`, with a name. The three counts
 * go out under both spellings, such as `rNum` and `rnum`.
 */
const shownArrival = (world: World, { operaterId, ...one }: Arrival) => ({
  ...one,
  rnum: one.rNum,
  pnum: one.pNum,
  anum: one.aNum,
  materialInfo: materialOf(one.mId),
  gysName: suppliers.find(supplier => supplier.id === one.gsyId)?.name,
  operater: personOf(world, operaterId),
})
/** The inspector signs first, and then the department head. */
const signArrival =
  (from: '01' | '02') =>
  (_asked: unknown, world: World, { json, user }: Call) => {
    // The state is matched along with the id, so a repeated signature fails: after the first the
    // paper is at '02', and another call for '01' finds nothing.
    const record = arrivals(world).find(arrival => arrival.id === json.id && arrival.pFlag === from)
    // The first signature belongs to the person named on the paper, the second to anyone with the
    // role. With neither record nor user the first comparison is true, so the `!record` test below
    // is needed.
    const may = from === '01' ? record?.operaterId === user?.id : user?.roleEname === 'wzbmzg'
    if (!record || !may || !json.base64Str) return { status: 1 }
    const path = storeSignature(world, json.base64Str)
    Object.assign(record, from === '01' ? { pFlag: '02', signPath: path } : { pFlag: '11', signPath1: path })
    return { status: 0 }
  }

/**
 * Keys such as 'officeLeader.id' are flat names containing a dot, not nested objects.
 */
type Damage = Record<string, string | undefined>
export const damages = part((world): Damage[] => [
  {
    id: 'damage-1',
    pFlag: '02',
    userId: 'u-tianjing',
    mCId: unitByCode(world, code(25).id)?.mcrId,
    shResult: '搬运时跌落，伞裙破损',
    'officeLeader.id': 'u-sunhao',
  },
])
/** By step: the member that names who works it, what he fills in, and where his signature goes. */
const damageSteps: Record<string, { by: string; needs: string[]; signature: string } | undefined> = {
  '01': { by: 'userId', needs: ['mCId', 'shResult', 'officeLeader.id'], signature: 'applicantSignPath' },
  '02': {
    by: 'officeLeader.id',
    needs: ['expertOpinion', 'damageHandle', 'leader.id'],
    signature: 'officeLeaderSignPath',
  },
  '03': { by: 'leader.id', needs: ['leaderOpinion'], signature: 'leaderSignPath' },
}
/**
 * Gives the current step only to the person whom the paper names for it. A paper at '04' has no
 * entry in `damageSteps`, so nobody can work it further.
 */
function stepFor(one: Damage, userId?: string) {
  const step = damageSteps[one.pFlag!]
  return step && one[step.by] === userId ? step : undefined
}
/**
 * Turns the dotted keys into nested people, and leaves `materialInfo` undefined as long as no unit
 * is found.
 */
function shownDamage(world: World, { 'officeLeader.id': head, 'leader.id': manager, ...one }: Damage) {
  const unit = unitOf(world, one.mCId)
  const people = { officeLeader: personOf(world, head), leader: personOf(world, manager) }
  return { ...one, ...people, materialInfo: unit && recordOf(world, unit) }
}

export const answers: Answers = {
  'POST /Material/saveVisualInspection'(asked, world) {
    if (!unitOf(world, asked.mCId) || !asked.jcContent || !asked.jcResult || !asked.operaterId) return { status: '1' }
    inspections(world).push(asked)
    return yes()
  },

  'POST /Material/getGysList': () => yes(suppliers),
  'POST /Material/getDhysList'({ operaterId, pFlag = '', pageNo, pageSize }, world) {
    // The asked `pFlag` may hold several states: '02,11' lists papers at '02' and '11' but not
    // '01'. Left out, it is empty and matches none.
    const rows = arrivals(world)
      .filter(arrival => pFlag.includes(arrival.pFlag) && (!operaterId || arrival.operaterId === operaterId))
      .map(arrival => shownArrival(world, arrival))
    return page(rows, pageNo, pageSize)
  },
  'POST /Material/infoDhys'({ id }, world) {
    const record = arrivals(world).find(arrival => arrival.id === id)
    return record ? yes(shownArrival(world, record)) : { status: '1' }
  },
  'POST /Material/saveDhys'(_asked, world, { json }) {
    const { id, mCode, gsyId, mId, leader, rNum, pNum, aNum, jcResult, mah, operaterId, oTimeStr } = json
    const needed = { mCode, gsyId, mId, leader, rNum, pNum, aNum, jcResult, operaterId }
    // The space becomes a T to form an ISO date and time. A missing value turns into the text
    // 'undefined' and so into NaN, which the next line refuses.
    const otime = new Date(String(oTimeStr).replace(' ', 'T')).getTime()
    // Comparing with '' instead of testing for falsy lets a count of 0 through, while null,
    // undefined and empty text are refused.
    if (!otime || Object.values(needed).some(value => (value ?? '') === '')) return no('参数错误', '1')
    const stored = arrivals(world).find(arrival => arrival.id === id)
    // what was changed has to be signed again
    const record = { ...needed, mah, otime, pFlag: '01', signPath: undefined }
    // A stored paper keeps its id and `createDate`; an id that matches nothing starts a new paper
    // at the top.
    if (stored) Object.assign(stored, record)
    else arrivals(world).unshift({ id: world.newId(), createDate: Date.now(), ...record })
    return yes()
  },
  'POST /Material/dhysSignaSave': signArrival('01'),
  'POST /Material/dhysSignaSave1': signArrival('02'),

  'POST /Material/getDamageHandleList'({ userId, sFlag }, world) {
    // Counts only steps before the current one. At '03' that is '01' and '02', so the one who
    // works '03' appears here once the paper is at '04'.
    const signedBy = (one: Damage) =>
      Object.entries(damageSteps).some(([at, step]) => at < one.pFlag! && one[step!.by] === userId)
    const rows = damages(world).filter(damage => (sFlag === '01' ? stepFor(damage, userId) : signedBy(damage)))
    return { status: 0, t: rows.map(row => shownDamage(world, row)) }
  },
  'POST /Material/getDamageHandleDetail'({ id }, world) {
    // Without an id the answer is a blank form at step '01', and nothing is stored.
    const record = id ? damages(world).find(damage => damage.id === id) : { pFlag: '01' }
    return record ? { status: 0, t: shownDamage(world, record) } : { status: 1 }
  },
  'POST /Material/saveDamageHandle'(asked, world) {
    const { id, userId, pFlag } = asked
    // A new paper stays out of the list until all checks have passed, so a refused one leaves no
    // trace.
    const record = id ? damages(world).find(damage => damage.id === id) : { id: world.newId(), pFlag: '01', userId }
    // The sent `pFlag` must equal the stored one, which refuses a form opened before the paper
    // moved on.
    const step = record?.pFlag === pFlag && stepFor(record, userId)
    if (!step) return yes('当前环节不由您处理', '1')
    if (step.needs.some(key => !asked[key])) return yes('参数错误', '1')
    // Only the keys this step needs are copied. Among them is the id of the person who works the
    // next step; `pFlag` itself moves only on signing.
    Object.assign(record, Object.fromEntries(step.needs.map(key => [key, asked[key]])))
    if (!id) damages(world).unshift(record)
    return yes({ id: record.id })
  },
  'POST /Material/saveMaterialSign'(_asked, world, { json, user }) {
    const record = damages(world).find(
      damage => damage.id === json.id && json.businessType === 'MATERIAL_DAMAGE_HANDLE',
    )
    const step = record && stepFor(record, user?.id)
    // The needed fields are looked for on the stored paper, so the form has to be saved before it
    // can be signed.
    if (!step || !json.base64Str || step.needs.some(key => !record[key])) return { status: '1' }
    record[step.signature] = storeSignature(world, json.base64Str)
    record.pFlag = `0${Number(record.pFlag) + 1}`
    return yes()
  },
}
