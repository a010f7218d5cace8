import { onShown, switchTo } from '@/core/screens'
import { ref, watch } from 'vue'
import { arrival } from '@/domain/visit/arrival'
import { checkOut, missingPhoto } from '@/domain/visit/checkOut'
import { photoQuality } from './photoQuality'
import { openDangers } from '@/domain/visit/requests'
import { type CheckInTarget, majorOf, type PendingNote } from '@/domain/visit/target'
import {
  gotoSSJReport,
  openReport,
  pendingNotes,
  type SpecialArea,
  specialAreas,
  towerIdOf,
} from '@/domain/visit/towerLinks'
import { closeWithTask } from '@/domain/visit/taskOfDay'
import { towerVisit } from '@/domain/visit/towerVisit'
import { hasDraft } from '@/kit/saving'
import { loadOnce } from '@/kit/load'
import { noteDraft } from '../notes/requests'

export interface QianDaoParams {
  qianDaoTowerParams: CheckInTarget
  /** Set by lists of finished patrols, whose rows may lack `opstatus`. */
  type?: string | number
}

/** The page on which a lineman works at one tower. */
export function qianDaoCtrl({ qianDaoTowerParams, type }: QianDaoParams) {
  if (type) qianDaoTowerParams.opstatus ??= '2'
  const quality = photoQuality()
  // some units are photographed on the way, before the check-in; photos can be marked with a problem
  const visit = towerVisit(qianDaoTowerParams, { beforeCheckIn: true, marks: true, quality })
  const { state } = visit
  const { item } = state
  const checkIn = arrival(visit, { patrol: { major: majorOf(item) } })
  closeWithTask(() => !!item.workIdForDay && !item.opId)
  const out = checkOut(visit, {
    missing(secondsLeft) {
      const lacksRemark = item.needRemarks === '1' && !state.remark.trim()
      return [
        missingPhoto(visit),
        !!secondsLeft && { text: `请在${secondsLeft}秒后进行签退` },
        lacksRemark && { text: '请填写巡视备注信息哦' },
      ]
    },
    fields: () => ({ major: item.major, intime: item.intime, remark: state.remark }),
  })

  async function loadDangers() {
    item.dangers = await openDangers(item.id, 99)
  }
  const dangers = loadOnce(async () => {
    if (!item.notQueryDanger) await loadDangers()
  })
  // a danger may have been reported or dealt with meanwhile
  onShown(loadDangers)

  const teshuquyuGuankongList = ref<SpecialArea[]>([])
  const areas = loadOnce(async () => {
    teshuquyuGuankongList.value = await specialAreas(item.id)
  })
  /** The user has begun a note on this patrol, and has not saved it. */
  const hasBegunNote = ref(false)
  /** Loads the quick notes of this patrol into `item.scribblings`. */
  async function getSSJDetail() {
    if (!item.opId) return
    hasBegunNote.value = hasDraft(noteDraft({ xsopId: item.opId, towerId: towerIdOf(item) }))
    await pendingNotes(item)
  }
  const notes = loadOnce(getSSJDetail)
  watch(() => item.opId, getSSJDetail)
  // a note may have been added or handled meanwhile
  onShown(getSSJDetail)

  return {
    ...visit,
    ...checkIn,
    out,
    quality,
    teshuquyuGuankongList,
    /** What the page waits for before it shows more than its head. */
    parts: [visit.loading, dangers, areas, notes],
    gotoDefectsReport: () => openReport(item),
    /** Opens in place of this page: two open visits of one tower would not know of each other's photos. */
    gotoCrossings: () => switchTo('qiandao_yiganliuta', { qianDaoTowerParams: item }),
    /** A note that was begun, and could not be saved for want of signal, can be finished after the check-out too. */
    mayAddNote: () => !visit.readonly() || hasBegunNote.value,
    addNote: () => gotoSSJReport(item, {}, '0'),
    openNote: (note: PendingNote) => gotoSSJReport(item, note, '1'),
  }
}
