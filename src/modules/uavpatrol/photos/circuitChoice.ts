import { loading, pick, showToastTop } from '@/core/feedback'
import { http } from '@/core/http'
import { asList } from '@/core/locals'

/** The tower of one circuit on a structure that carries several. */
export interface Circuit {
  lineTowerId: string
  lineTowerName: string
}
export async function circuitsOf(lineTowerId: string) {
  const what = { method: 'get', url: '/autoFlight/ttshTowerList', params: { lineTowerId } } as const
  return asList((await loading(() => http<Circuit[]>(what))).t)
}
/** With `orAll`, "全部" is offered last. */
export async function pickCircuit(circuits: Circuit[], { orAll = false } = {}) {
  if (!circuits.length) return void showToastTop('该杆塔没有同塔杆塔')
  const rows = [...circuits, ...(orAll ? ['all' as const] : [])]
  return pick('选择杆塔', rows, row => (row === 'all' ? '全部' : row.lineTowerName))
}
