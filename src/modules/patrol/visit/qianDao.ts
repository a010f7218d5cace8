import { onShown, switchTo } from '@/core/screens'
import { ref, watch } from 'vue'
import { openDangers } from '@/domain/visit/requests'
import type { CheckInTarget, PendingNote } from '@/domain/visit/target'
import { gotoSSJReport, openReport, pendingNotes, type SpecialArea, specialAreas } from '@/domain/visit/towerLinks'
import { towerPage, towerVisit } from '@/domain/visit/towerVisit'

export interface QianDaoParams {
  qianDaoTowerParams: CheckInTarget
  /** Given by the lists of patrols that are over, whose rows need not say so. */
  type?: string | number
}

/** The page on which a lineman works at one tower. */
export function qianDaoCtrl({ qianDaoTowerParams, type }: QianDaoParams) {
  if (type) qianDaoTowerParams.opstatus ??= '2'
  const visit = towerVisit(qianDaoTowerParams, towerPage)
  const { item } = visit.state

  const loadDangers = async () => void (item.dangers = await openDangers(item.id, 99))
  if (!item.notQueryDanger) void loadDangers()
  // one may have been reported or dealt with meanwhile
  onShown(loadDangers)

  const teshuquyuGuankongList = ref<SpecialArea[]>([])
  void specialAreas(item.id).then(list => (teshuquyuGuankongList.value = list))
  const getSSJDetail = () => (item.opId ? pendingNotes(item) : undefined)
  watch(() => item.opId, getSSJDetail, { immediate: true })
  // a note may have been added or handled meanwhile
  onShown(getSSJDetail)

  return {
    ...visit,
    teshuquyuGuankongList,
    gotoDefectsReport: () => openReport(item),
    /** In place of this page: of two open visits, neither would know of the other's photos. */
    gotoCrossings: () => switchTo('qiandao_yiganliuta', { qianDaoTowerParams: item }),
    addNote: () => gotoSSJReport(item, {}, '0'),
    openNote: (note: PendingNote) => gotoSSJReport(item, note, '1'),
  }
}
