import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList, setting } from '@/core/locals'
import { mapTowers } from '@/domain/maps/towers'
import type { Line, MapTower } from '@/domain/towers/records'
import type { FieldMap } from '@/kit/map/map'
import type { LineGroup } from './assumed'
import { towerMark } from './marks'

/** 1 for a user who leads a group. For others the parameter is left out. */
export const leaderFlag = () => (setting('leader_group') === true ? 1 : undefined)

/** The towers of the city's board. The server sends whole lines; a tap on a tower opens the panel. */
export function cityTowers(map: FieldMap) {
  const { marks, wires, addTowers, showTower } = mapTowers(map, towerMark)
  const linesForMap = new Set<string>()

  /** Draws the lines near a point that are not drawn yet. Returns true when there are any lines near it. */
  async function queryTowerByDrag({ x: longitudeBaidu, y: latitudeBaidu }: { x: number; y: number }) {
    const flags = { taskFlag: 1, dragFlag: 1, ismyflag: leaderFlag() }
    const params = { longitudeBaidu, latitudeBaidu, userid: context.user.id, ...flags }
    const groups = asList(await httpBare<LineGroup[]>({ method: 'get', url: '/map/findTowersForNearby', params }))
    for (const { id, lineName, towers } of groups) {
      if (linesForMap.has(id)) continue
      linesForMap.add(id)
      addTowers({ lineName: lineName ?? towers?.[0]?.lineName ?? '', towers: asList(towers) })
    }
    return groups.length > 0
  }

  /** Shows these lines only. */
  async function showLines(lines: readonly Line[]) {
    const params = { lineIds: lines.map(line => `${line.id},`).join('') }
    const answer = await loading(() =>
      httpBare<{ towers?: MapTower[]; line: Line }[]>({ method: 'get', url: '/bas/getLinesByIds', params }),
    )
    for (const drawn of [marks, wires, linesForMap]) drawn.clear()
    const places = asList(answer).flatMap(({ towers, line: { id, lineName } }) => {
      linesForMap.add(id)
      return addTowers({ lineName, towers: asList(towers) }, lineName)
    })
    map.fit(places)
  }

  return { marks, queryTowerByDrag, showTower, showLines }
}
