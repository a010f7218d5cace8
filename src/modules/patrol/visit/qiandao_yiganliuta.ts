import { reactive, shallowReactive } from 'vue'
import { busy, showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { onShown, switchTo } from '@/core/screens'
import { arrival } from '@/domain/visit/arrival'
import { checkOut, missingPhoto } from '@/domain/visit/checkOut'
import { openDangers } from '@/domain/visit/requests'
import type { CheckInTarget } from '@/domain/visit/target'
import { openReport } from '@/domain/visit/towerLinks'
import { closeWithTask } from '@/domain/visit/taskOfDay'
import { towerVisit } from '@/domain/visit/towerVisit'
import { loadOnce, unrefusedBare } from '@/kit/load'

/** Something that the spans of a tower cross. */
interface Crossing {
  acrossName?: string
  acrossTypeStr?: string
}
async function crossings(towerId: string) {
  const params = { towerId }
  return asList(
    await unrefusedBare<Crossing[]>({ method: 'get', url: '/xunshi/findKuayueByTowerId', params, timeout: 60_000 }),
  )
}

/** A section that can be folded. Its rows are loaded when it is first opened. */
function section<Row>(load: () => Promise<Row[]>, none: string) {
  const state = shallowReactive({ open: false, rows: undefined as Row[] | undefined, toggle })
  async function toggle() {
    if (!state.rows) {
      state.rows = await busy('加载中...', load)
      if (!state.rows.length) showToastTop(none)
    }
    state.open = !state.open
  }
  return state
}

/** The second page of a tower: the visit in its simpler form, beside the tower's dangers and crossings. */
export function qiandao_yiganliutaCtrl({ qianDaoTowerParams }: { qianDaoTowerParams: CheckInTarget }) {
  const visit = towerVisit(qianDaoTowerParams, { simple: true })
  const checkIn = arrival(visit)
  const out = checkOut(visit, { missing: () => [missingPhoto(visit)], refused: '签退失败，请尝试重新签退！' })

  const { item } = visit.state
  closeWithTask(() => !!item.workIdForDay && !item.opId)
  const dangers = section(() => openDangers(item.id, 99), '本杆塔暂无需要处理的隐患缺陷记录')
  const crossed = section(() => crossings(item.id), '本杆塔暂无交叉跨越记录')
  const photos = reactive({ open: true, toggle: () => (photos.open = !photos.open) })
  /** Loads the dangers that are shown while their section is folded. */
  async function showfenxianlist() {
    item.dangers = await openDangers(item.id, 3)
  }
  const firstDangers = loadOnce(showfenxianlist)
  // a danger may have been reported or dealt with meanwhile, also from the section that is open
  onShown(async () => {
    await showfenxianlist()
    if (dangers.rows) dangers.rows = await openDangers(item.id, 99)
  })

  return {
    ...visit,
    ...checkIn,
    out,
    /** What the page waits for before it shows more than its head. */
    parts: [visit.loading, firstDangers],
    dangers,
    crossed,
    photos,
    gotoDefectsReport: () => openReport(item, 'defectsReport'),
    /** Opens the page with the notes and the remark, in place of this one. */
    gotoQianDao: () => switchTo('qianDao', { qianDaoTowerParams: Object.assign(item, { notQueryDanger: false }) }),
  }
}
