import { openPopup, type Toast, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { getTowerAndLine } from '@/domain/maps/towers'
import type { MapTower } from '@/domain/towers/records'

/** Finds towers by "线路名" or "线路名 杆塔号". When there are none, a toast at `place` says so. */
export async function searchTowers(text: string, place: Toast['place'] = 'top'): Promise<MapTower[]> {
  const [towerName, towerNo, more] = text.split(/\s+/).filter(Boolean)
  if (!towerName || more) {
    toast(more ? '输入搜索条件格式不正确' : '请输入字符...')
    return []
  }
  const towers = asList((await getTowerAndLine({ towerName, towerNo })).towers)
  if (!towers.length) toast('没有找到符合名称的杆塔', place)
  return towers
}

/** Opens a dialog for that search, and returns the tower that the user taps. */
export const askTower = (place?: Toast['place']) =>
  openPopup<MapTower>(() => import('./TowerSearchSheet.vue'), { search: (text: string) => searchTowers(text, place) })
