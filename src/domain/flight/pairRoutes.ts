import { alert, confirm } from '@/core/feedback'
import { partnerId } from './circuits'

interface Routed {
  towerId?: string
  tower_name?: string
  ttshFlag?: string
  ttshIds?: string
  /** When its route was stored. A tower without this date has no route. */
  uploadDateStr?: string
}

/**
 * One entry for each structure, because one route flies both of its circuits; no result at all if a structure has no
 * route. A circuit is `unpaired` if its partner is not chosen.
 */
export function pairRoutes<T extends Routed>(chosen: readonly T[]) {
  const entries: T[] = []
  /** The circuits whose partner has not come yet. */
  const waiting: T[] = []
  for (const tower of chosen) {
    const partner = waiting.findIndex(circuit => tower.towerId === partnerId(circuit))
    if (String(tower.ttshFlag) !== '1') {
      if (!tower.uploadDateStr) return
      entries.push(tower)
    } else if (partner < 0) waiting.push(tower)
    else {
      const [opening] = waiting.splice(partner, 1)
      const withRoute = [tower, opening].find(circuit => circuit.uploadDateStr)
      if (!withRoute) return
      entries.push({ ...withRoute, tower_name: `${tower.tower_name}\n${opening.tower_name}` })
    }
  }
  return { entries, unpaired: waiting }
}

const title = '温馨提示'
export const sayNoRoute = () => void alert(title, '您所选的杆塔中有杆塔无航线!')

/** The entries to fly on routes. The pilot is asked first if circuits are left out, and told if nothing can fly. */
export async function routeEntries<T extends Routed>(chosen: readonly T[]) {
  const paired = pairRoutes(chosen)
  if (!paired) return sayNoRoute()
  const { entries, unpaired } = paired
  if (!unpaired.length) return entries
  const text = `以下同塔多回杆塔未与另一回配对，不能自主飞行：\n${unpaired.map(tower => tower.tower_name).join('\n')}`
  if (!entries.length) return void alert(title, text)
  return (await confirm(title, text, { ok: '飞行其余杆塔' })) ? entries : undefined
}
