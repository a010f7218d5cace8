import { reactive } from 'vue'
import { type Params, RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load/loadOnce'
import { type DangerPoint, getZykzkDanger } from '../assumed'
import type { heldRoles } from '../roles'

const measuresOf = (point: DangerPoint) => asList(point.contents)
const operated = (point: DangerPoint) => measuresOf(point).filter(one => one.workJobOperationRecord?.oflag === '01')

/** The danger points of a control card and their measures, each with a box to tick. */
export function dangerTable(params: Params, roles: ReturnType<typeof heldRoles>) {
  const points = reactive<DangerPoint[]>([])
  const ticked = reactive(new Set<string>())
  /** What the user has done: the ticks of his colleagues stay. */
  const taps = new Map<string, boolean>()
  const tick = (id: string, on: boolean) => (on ? ticked.add(id) : ticked.delete(id))
  const ids = () =>
    points.flatMap(point => [point, ...measuresOf(point)].map(one => one.id)).filter(id => ticked.has(id))
  let stored = ''
  async function load() {
    const danger = (await getZykzkDanger(params)).t?.danger
    // an answer without the table is none: the page offers to ask again
    if (!danger) throw new RequestFailed('getZykzkDanger', 200)
    points.splice(0, points.length, ...danger)
    ticked.clear()
    for (const point of points) for (const { id } of operated(point)) for (const one of [point.id, id]) ticked.add(one)
    stored = String(ids())
    for (const [id, on] of taps) tick(id, on)
  }
  const state = loadOnce(load)

  function tap(id: string, on: boolean) {
    taps.set(id, on)
    tick(id, on)
  }
  function changeCheckbox(point: DangerPoint, on: boolean) {
    for (const { id } of [point, ...measuresOf(point)]) tap(id, on)
  }
  function choiceCheckbox(point: DangerPoint, id: string, on: boolean) {
    tap(id, on)
    if (on) tap(point.id, true)
  }
  const filled = () => points.some(point => operated(point).length)

  const changed = () => String(ids()) !== stored
  /** The group leader ticks first; from then on it is for the others to complete. */
  function locked() {
    if (!roles.state.ready) return true
    return filled() ? roles.has('xzfzr') && !roles.has('yjzjsy') && !roles.has('gzrwdfzr') : !roles.has('xzfzr')
  }
  /** Right before the save: false when the table is not the user's to tick any more. */
  async function refresh() {
    const wasOpen = !locked()
    await load()
    if (!wasOpen || !locked() || !changed()) return true
    taps.clear()
    await load()
    return false
  }

  return { state, points, ticked, filled, changeCheckbox, choiceCheckbox, locked, ids, changed, refresh }
}
