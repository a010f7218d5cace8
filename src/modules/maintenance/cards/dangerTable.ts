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
  const tick = (id: string, on: boolean) => (on ? ticked.add(id) : ticked.delete(id))
  const ids = () =>
    points.flatMap(point => [point, ...measuresOf(point)].map(one => one.id)).filter(id => ticked.has(id))
  let stored = ''
  const state = loadOnce(async () => {
    const danger = (await getZykzkDanger(params)).t?.danger
    // an answer without the table is none: the page offers to ask again
    if (!danger) throw new RequestFailed('getZykzkDanger', 200)
    points.push(...danger)
    for (const point of points) for (const { id } of operated(point)) choiceCheckbox(point, id, true)
    stored = String(ids())
  })

  function changeCheckbox(point: DangerPoint, on: boolean) {
    for (const { id } of [point, ...measuresOf(point)]) tick(id, on)
  }
  function choiceCheckbox(point: DangerPoint, id: string, on: boolean) {
    tick(id, on)
    if (on) ticked.add(point.id)
  }
  const filled = () => points.some(point => operated(point).length)

  return {
    state,
    points,
    ticked,
    filled,
    changeCheckbox,
    choiceCheckbox,
    /** The group leader ticks first; from then on it is for the others to complete. */
    locked: () =>
      filled() ? roles.has('xzfzr') && !roles.has('yjzjsy') && !roles.has('gzrwdfzr') : !roles.has('xzfzr'),
    ids,
    changed: () => String(ids()) !== stored,
  }
}
