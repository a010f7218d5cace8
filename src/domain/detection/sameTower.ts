import { alert, confirm, loading, notice, toast } from '@/core/feedback'
import { http } from '@/core/http'
import { groupsOf } from '@/domain/local/towerGroups'
import { towers } from '@/domain/local/towers'
import { orOnPhone, unlessLost } from '@/kit/load'

/** Whether a tower carries a second circuit, and which; after a refusal all of it is empty. */
export interface Circuit {
  isSameTower: string
  isSameTowerName: string
  supperTowerId: string
  supperTowerNo: string
  supperLineId: string
  supperLineName: string
}
interface CircuitAnswer extends Partial<Circuit> {
  ttFlag?: string
  /** The main circuit's line. */
  LineName?: string
}
export const noCircuit: Circuit = {
  isSameTower: '',
  isSameTowerName: '',
  supperTowerId: '',
  supperTowerNo: '',
  supperLineId: '',
  supperLineName: '',
}

export async function askCircuit(towerId?: string) {
  const url = '/olvuDetectionJcky/getTTSHMsg'
  return (await loading(() => http<CircuitAnswer | undefined>({ method: 'get', url, params: { towerId } }))).t
}
/** Only the main circuit's tower names its partner. */
export function circuitOf(answer: CircuitAnswer): Circuit {
  if (answer.ttFlag !== 'Major') return { ...noCircuit, isSameTower: '0', isSameTowerName: '否' }
  const { supperTowerId = '', supperTowerNo = '', supperLineId = '', supperLineName = '' } = answer
  return { isSameTower: '1', isSameTowerName: '是', supperTowerId, supperTowerNo, supperLineId, supperLineName }
}

interface Check {
  taken: boolean
  circuit: Circuit
}
const refused: Check = { taken: false, circuit: noCircuit }
/**
 * Where two circuits share a tower, a record is made on the main one only: the other's tower is not `taken`, and the
 * user is told. Nothing when the server does not say.
 */
export async function checkCircuit(towerId?: string): Promise<Check | undefined> {
  const t = await askCircuit(towerId)
  if (!t) return
  if (t.ttFlag === 'Supple') {
    void alert('同塔双回', `该杆塔号存在同塔双回，是主线【${t.LineName ?? ''}】对应的辅线杆塔，不允许添加！`)
    return refused
  }
  return { taken: true, circuit: circuitOf(t) }
}
/**
 * Without signal the phone may know that a tower carries a secondary circuit: who measures there would be refused in the
 * evening. The tower may have changed since its download, so he has the last word. Nothing where he goes on.
 */
async function refusedByUser(towerId = '') {
  const groups = await groupsOf(towerId)
  // the groups are a download of their own; the tower itself does not say which circuit is the main one
  if (!groups.length && (await towers.one({ id: towerId }))?.ttshFlag === '1')
    toast('该杆塔有多回线路，请核对所选的是主线')
  if (!groups.length || groups.some(([main]) => main === towerId)) return undefined
  const line = (await towers.one({ id: groups[0][0] }))?.line_name ?? ''
  const text = `按手机中的数据，该杆塔是主线【${line}】对应的辅线杆塔，在此检测的记录可能无法提交。`
  const goesOn = await confirm('同塔双回', text, { ok: '仍要添加', cancel: '重新选择' })
  return goesOn ? undefined : refused
}

/**
 * For a tower that a form takes only once its circuits are known. Nothing when it is not taken, which the user has been
 * told. `advice` is what he can do where the server does not say: most forms take the tower all the same when it is
 * chosen by its line.
 */
export async function circuitToTake(towerId?: string, advice = '请按线路选择杆塔！') {
  const check = await checkCircuit(towerId)
  if (!check) return void notice(`服务器没有该杆塔的同塔信息，${advice}`, 1100)
  return check.taken ? check.circuit : undefined
}
/** The same for a form that asks again before its save (`isTowerTaken`): without signal it takes the tower unasked. */
export const circuitIfKnown = (towerId?: string) =>
  orOnPhone(
    () => circuitToTake(towerId),
    async () => !(await refusedByUser(towerId)) && noCircuit,
  )

/**
 * Checks the tower that a record has already; false when it is refused. The record loses one that was only just chosen. One
 * that was chosen `earlier`, as without signal, stays: nothing else says where the user has measured.
 */
export async function checkTower<R extends { towerId?: string; towerNo?: string }>(
  record: R,
  earlier = false,
  asMembers: (circuit: Circuit) => object = circuit => circuit,
) {
  const { towerId } = record
  const ask = () => checkCircuit(towerId)
  const check = towerId ? await (earlier ? ask() : orOnPhone(ask, () => refusedByUser(towerId))) : undefined
  if (!check || record.towerId !== towerId) return true
  Object.assign(record, asMembers(check.circuit))
  if (!check.taken && !earlier) Object.assign(record, { towerId: '', towerNo: '' })
  return check.taken
}

/**
 * Right before a save: where no answer came when the tower of a new record was chosen, it is checked once more.
 * `circuit` is what the check writes into the record. False when the tower is refused now.
 */
export async function isTowerTaken<R extends { id?: string; towerId?: string; towerNo?: string }>(
  record: R,
  circuit: unknown,
  check: () => Promise<unknown> = () => checkTower(record, true),
) {
  const isRefused = !record.id && !circuit && (await unlessLost(check())) === false
  return !isRefused && !!record.towerId
}
