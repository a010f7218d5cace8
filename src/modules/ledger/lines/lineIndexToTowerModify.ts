import { ref } from 'vue'
import { goto } from '@/core/screens'
import type { Line } from '@/domain/towers/records'
import { pagedList } from '@/kit/list/pagedList'
import { whenTyped } from '@/kit/list/whenTyped'
import { editPage, searched } from '../towers/towerEdit'

/** The lines whose towers can be corrected without an application. */
export function lineIndexToTowerModifyCtrl() {
  const text = ref('')
  const list = pagedList<Line>(pageNo => editPage('findLinesPage', { lineName: searched(text.value) }, pageNo, 15))
  whenTyped(() => text.value, list.refresh)
  return { text, list, gotoTowers: (id: string) => goto('towerModify', { item: id }) }
}
