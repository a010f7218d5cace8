import { ref } from 'vue'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { travelSheet } from '@/domain/towers/navigation'
import type { Tower, With } from '@/domain/towers/records'
import { getPosition } from '@/core/position'
import { pagedList } from '@/kit/list/pagedList'
import { whenTyped } from '@/kit/list/whenTyped'

/** A tower to go to; the server forms the text of its distance and chooses its colour. */
export interface TargetTower extends With<Tower, 'latitudeBaidu' | 'longitudeBaidu'> {
  /** Special tracks that lead there. */
  basCMapPlacemarkList?: unknown[]
}

/** "Line number" searches by both; anything else is a name as it was typed. */
export function towerSearch(text: string) {
  const words = text.split(' ').filter(Boolean)
  if (words.length === 2) return { towerName: words[0], towerNo: words[1] }
  return { towerName: words.length === 1 ? words[0] : text }
}

export function towerlistCtrl() {
  const text = ref('')
  const list = pagedList<TargetTower>(async () => {
    const at = await getPosition()
    const params = { ...towerSearch(text.value), longitudeBaidu: at.lontitude, latitudeBaidu: at.latitude }
    const answer = await http<TargetTower[]>({ method: 'get', url: '/bas/towerDaohang', params })
    if (ok(answer, '0')) return { rows: asList(answer.t), more: false }
  })
  whenTyped(() => text.value, list.refresh)
  return {
    text,
    list,
    daohang(tower: TargetTower) {
      const { latitudeBaidu: wdgps, longitudeBaidu: jdgps, towerName: name } = tower
      const special = tower.basCMapPlacemarkList && Object.assign(tower, { wdgps, jdgps })
      return travelSheet({ point: `${wdgps},${jdgps}`, name, special })
    },
  }
}
