import { context } from '@/core/context'
import { onShown } from '@/core/screens'
import { ref, watch } from 'vue'
import type { CheckInTarget } from '@/domain/visit/target'
import { gotoSSJReport, openReport, pendingNotes, specialAreas } from '@/domain/visit/towerLinks'
import { towerPage, towerVisit } from '@/domain/visit/towerVisit'

/** The page on which a lineman works at one tower. */
export function qianDaoCtrl() {
  const visit = towerVisit(context.qianDaoTowerParams as CheckInTarget, towerPage)
  const { item } = visit.state

  const teshuquyuGuankongList = ref<Record<string, any>[]>([])
  void specialAreas(item.id).then(list => (teshuquyuGuankongList.value = Array.isArray(list) ? list : []))
  const getSSJDetail = () => (item.opId ? pendingNotes(item) : undefined)
  watch(() => item.opId, getSSJDetail, { immediate: true })
  // a note may have been added or handled meanwhile
  onShown(getSSJDetail)

  return {
    ...visit,
    teshuquyuGuankongList,
    gotoDefectsReport: () => openReport(item),
    addNote: () => gotoSSJReport(item, 'olvuScribblingsForm', {}, '0'),
    openNote: (note: Record<string, any>) => gotoSSJReport(item, 'olvuScribblingsForm', note, '1'),
  }
}
