import { getPosition } from '@/core/position'
import { nearTowers, towersNear } from '@/domain/towers/nearChoice'
import type { Tower } from '@/domain/towers/records'
import { pickOne } from '@/kit/pick/pickRows'

export type NearTower = Pick<Tower, 'id' | 'towerName' | 'towerNo'>

/** The choice among the towers near the phone. The server searches them for the text that the user types. */
export function searchedTowers() {
  const near = nearTowers()
  void near.look()
  async function pages(_pageNo: number, search: string) {
    if (!search) return { rows: await near.towers(), more: false }
    near.at = await getPosition()
    return { rows: await towersNear(near.at, { dist: 2000, search }), more: false }
  }
  return {
    /** Where the user stood at the last search. */
    position: () => near.at,
    async choose(title: string): Promise<NearTower | undefined> {
      const label = ({ towerName }: NearTower) => towerName
      const tower = await pickOne({ title, pages, empty: '附近没有杆塔！', label })
      return tower && { id: tower.id, towerName: tower.towerName, towerNo: tower.towerNo }
    },
  }
}
