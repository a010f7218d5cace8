import { getPlatAreaList } from '@/core/deployments'
import { pick } from '@/core/feedback'

/** A country, province, city or town of the configuration file; what lies in it stands below it. */
interface Area {
  _name: string
  [level: string]: string | Area | Area[]
}
const within = (area: Area) =>
  Object.entries(area).flatMap(([level, below]) => (level.startsWith('_') ? [] : (below as Area | Area[])))

/** Asks for province, city and town, as far down as the configuration knows them; answers their names. No form needs it yet. */
export async function pickArea(): Promise<string[] | undefined> {
  const names: string[] = []
  let areas = (((await getPlatAreaList()) ?? []) as Area[]).flatMap(within)
  while (areas.length) {
    const area = await pick(names.at(-1) ?? '选择地区', areas, one => one._name)
    if (!area) return
    names.push(area._name)
    areas = within(area)
  }
  return names
}
