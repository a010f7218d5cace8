import { reactive } from 'vue'
import { showToastTop } from '@/core/feedback'
import { type Params, RequestFailed, tellFailure } from '@/core/http'
import { asList } from '@/core/locals'
import { refusalText } from '@/kit/list/serverPage'
import { loadOnce } from '@/kit/load/loadOnce'
import { type DangerPoint, getZykzkDanger } from '../assumed'
import type { heldRoles } from '../roles'

const measuresOf = (point: DangerPoint) => asList(point.contents)
/** The measures that the server has as taken. */
const takenOf = (point: DangerPoint) =>
  measuresOf(point).filter(({ workJobOperationRecord }) => workJobOperationRecord?.oflag === '01')

/** The danger points of a control card and their measures, each with a box to tick. */
export function dangerTable(params: Params, roles: ReturnType<typeof heldRoles>) {
  const points = reactive<DangerPoint[]>([])
  const ticked = reactive(new Set<string>())
  /** What the user has ticked (true) or unticked, by id. It is put over the server's ticks at each load. */
  const taps = new Map<string, boolean>()
  const tick = (id: string, on: boolean) => (on ? ticked.add(id) : ticked.delete(id))
  const allIds = () => points.flatMap(point => [point.id, ...measuresOf(point).map(measure => measure.id)])
  /** The ticked ones, in the order of the table. */
  const ids = () => allIds().filter(id => ticked.has(id))
  /** Those that are ticked on the server, as one text. */
  let stored = ''
  async function load() {
    const answer = await getZykzkDanger(params)
    const danger = answer.t?.danger
    if (!danger) {
      const reason = refusalText(answer)
      if (reason) showToastTop(reason)
      else tellFailure(200)
      // thrown, so that the page offers to load it again
      throw new RequestFailed('getZykzkDanger', 200)
    }
    points.splice(0, points.length, ...danger)
    ticked.clear()
    for (const point of points) {
      const taken = takenOf(point)
      if (taken.length) ticked.add(point.id)
      for (const { id } of taken) ticked.add(id)
    }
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
  const filled = () => points.some(point => takenOf(point).length)

  const changed = () => String(ids()) !== stored
  /** The group leader ticks first. After that he cannot change the table any more: the others complete it. */
  function locked() {
    if (!roles.state.ready) return true
    const isGroupLeader = roles.has('xzfzr')
    if (!filled()) return !isGroupLeader
    const hasOtherRole = roles.has('yjzjsy') || roles.has('gzrwdfzr')
    return isGroupLeader && !hasOtherRole
  }
  /**
   * Loads the table again, right before the save. False when a colleague has filled it since, so that the user may not
   * tick any more: his ticks are dropped, and he has to look at the table first.
   */
  async function refresh() {
    const wasOpen = !locked()
    await load()
    const isLockedSince = wasOpen && locked()
    if (!isLockedSince || !changed()) return true
    taps.clear()
    await load()
    return false
  }

  return { state, points, ticked, filled, changeCheckbox, choiceCheckbox, locked, ids, changed, refresh }
}
