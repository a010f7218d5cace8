import { computed, reactive } from 'vue'
import { showToastTop } from '@/core/feedback'
import { type Params, RequestFailed, tellFailure } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import { type DangerPoint, getZykzkDanger } from '../assumed'
import type { heldRoles } from '../roles'

const measuresOf = (point: DangerPoint) => asList(point.contents)
/** The measures that the server has as taken. */
const takenOf = (point: DangerPoint) =>
  measuresOf(point).filter(({ workJobOperationRecord }) => workJobOperationRecord?.oflag === '01')

/** The danger points of a control card and their measures, each with a box to tick. */
export function dangerTable(params: Params, roles: ReturnType<typeof heldRoles>) {
  const points = reactive<DangerPoint[]>([])
  /** What the user has ticked (true) or unticked, by id: it stands over the server's ticks. */
  const taps = reactive<Record<string, boolean | undefined>>({})
  const storedTicks = computed(() => {
    const taken = points.filter(point => takenOf(point).length)
    return new Set(taken.flatMap(point => [point.id, ...takenOf(point).map(({ id }) => id)]))
  })
  function tap(id: string, on: boolean) {
    if (storedTicks.value.has(id) === on) delete taps[id]
    else taps[id] = on
  }
  const isTicked = (id: string) => taps[id] ?? storedTicks.value.has(id)
  /** The ticked ones, in the order of the table. */
  const ids = () => points.flatMap(point => [point.id, ...measuresOf(point).map(({ id }) => id)]).filter(isTicked)
  const storedIds = () => [...storedTicks.value]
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
    for (const [id, on] of Object.entries(taps)) tap(id, !!on)
  }
  const state = loadOnce(load)

  function changeCheckbox(point: DangerPoint, on: boolean) {
    for (const { id } of [point, ...measuresOf(point)]) tap(id, on)
  }
  function choiceCheckbox(point: DangerPoint, id: string, on: boolean) {
    tap(id, on)
    if (on) tap(point.id, true)
  }
  const filled = () => points.some(point => takenOf(point).length)

  /** The group leader ticks first. After that he cannot change the table any more: the others complete it. */
  function locked() {
    if (!roles.state.ready) return true
    const isGroupLeader = roles.has('xzfzr')
    if (!filled()) return !isGroupLeader
    const hasOtherRole = roles.has('yjzjsy') || roles.has('gzrwdfzr')
    return isGroupLeader && !hasOtherRole
  }
  /**
   * Loads the table again, right before the save. False when a colleague has filled it since the user has ticked, be it
   * before a restart, so that he may not tick any more: his ticks are dropped, and he has to look at the table first.
   */
  async function refresh() {
    await load()
    const tapped = Object.keys(taps)
    if (!tapped.length) return true
    await roles.known()
    if (!locked()) return true
    for (const id of tapped) delete taps[id]
    return false
  }

  return { state, points, taps, isTicked, filled, changeCheckbox, choiceCheckbox, locked, ids, storedIds, refresh }
}
