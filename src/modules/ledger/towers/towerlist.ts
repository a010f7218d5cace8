import { placeOf, travelSheet } from '@/domain/towers/navigation'
import type { Tower, With } from '@/domain/towers/records'
import { getPosition } from '@/core/position'
import { listScreen, serverPage } from '@/kit/list'

/** A tower to go to; the server forms the text of its distance and chooses its colour. */
interface TargetTower extends With<Tower, 'latitudeBaidu' | 'longitudeBaidu'> {
  /** Special tracks that lead there. */
  basCMapPlacemarkList?: unknown[]
}

/** Two words are the name of a line and the number of a tower, "泉东线 012"; anything else is searched for as a name. */
export function towerSearch(text: string) {
  const words = text.split(/\s+/).filter(Boolean)
  if (words.length === 2) return { towerName: words[0], towerNo: words[1] }
  return { towerName: words.length === 1 ? words[0] : text }
}

export const towerlistCtrl = () =>
  listScreen<TargetTower>({
    title: '杆塔导航',
    search: { placeholder: '请按照线路名+空格+杆塔号搜索...' },
    async pages({ text }) {
      const at = await getPosition({ approximate: true })
      const params = { ...towerSearch(text), longitudeBaidu: at.lontitude, latitudeBaidu: at.latitude }
      return serverPage(1, { method: 'get', url: '/bas/towerDaohang', params, success: '0' })
    },
    open: async tower =>
      travelSheet(await placeOf(tower), tower.towerName, tower.basCMapPlacemarkList ? tower : undefined),
  })
