import { getPosition, type Position } from '@/core/position'
import { isStillNear, towersNear } from '@/domain/towers/nearChoice'
import type { Tower } from '@/domain/towers/records'
import { pickOne } from '@/kit/pick/pickRows'
import { shallowRef } from 'vue'

export type NearTower = Pick<Tower, 'id' | 'towerName' | 'towerNo'>

/** The towers within two kilometres of the phone. The first search runs as the screen opens, before the tap. */
export function nearTowers() {
  /** Where the user stood at the last search. */
  const position = shallowRef<Position>()
  let locatedAt = 0
  async function getTower(search?: string) {
    position.value = await getPosition()
    locatedAt = Date.now()
    return towersNear(position.value, { dist: 2000, search })
  }
  let firstSearch: Promise<NearTower[]> | undefined = getTower()

  async function pages(_pageNo: number, search: string) {
    const towers = search ? undefined : await firstSearch?.catch(() => undefined)
    // by the next time the user may have walked on
    firstSearch = undefined
    if (towers?.length && isStillNear(locatedAt)) return { rows: towers, more: false }
    const rows = await getTower(search || undefined).catch(failure => {
      // without a position or signal those of the first search are better than none
      if (!towers?.length) throw failure
      return towers
    })
    return { rows, more: false }
  }
  return {
    position,
    async choose(title: string): Promise<NearTower | undefined> {
      const label = ({ towerName }: NearTower) => towerName
      const tower = await pickOne({ title, pages, empty: '附近没有杆塔！', label })
      return tower && { id: tower.id, towerName: tower.towerName, towerNo: tower.towerNo }
    },
  }
}
