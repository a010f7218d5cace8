/*
 * Drives the panel of one tower: five requests load together, each into a holder of its own, and
 * computed values turn the base data into facts, links and photos. Every request passes through
 * figures.ifStillShown before its answer is used. The holders tell "not known" (undefined or
 * noFigure) from "none" (an empty list or 0), and the handlers keep to that. The returned methods
 * lead to other screens, and mostly pass on the tower's id or the ids of its line.
 */
import { computed, ref } from 'vue'
import { context } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { placeOf, travelSheet } from '@/domain/towers/navigation'
import { goto } from '@/core/screens'
import { together } from '@/kit/load'
import { addressOf } from '@/kit/record/storedFiles'
import { ledgerMenu, type LineLedger, openLineLedger } from '@/domain/menus/lineLedgers'
import { mode } from '../applications/changes'
import { noFigure } from './charts'
import type { Selection } from './mapLineDetail'
import { mapPanel } from './mapPanel'
import {
  type Clearance,
  type DangerSummary,
  type PatrolRecord,
  type ProblemNote,
  recordsOf,
  type TowerFigures,
} from './records'
import { refused } from './sharedFigures'

/** The parts of the panel, each with its tab. */
export const sections = [
  ['base', '台账'],
  ['notes', '问题'],
  ['patrols', '巡视'],
  ['crossings', '交跨'],
  ['dangers', '隐患缺陷'],
  ['equipment', '设备'],
]
/**
 * Gives a missing length a dash, so that a pair of heights stays readable when only one of them is
 * known.
 */
const metres = (length?: string) => (length ? `${length}m` : '—')
/**
 * The three names of its own are handled one by one in open(); whatever else it allows is a ledger
 * of the line.
 */
type Link = LineLedger | 'photos' | 'conductor' | 'groundLine'
type Count = number | typeof noFigure
/**
 * The danger records come in newdangerRecordList, the other lists in list. Every member is
 * optional, so the handlers supply a count of 0 or go through asList.
 */
type List<Row> = { list?: Row[]; count?: number; newdangerRecordList?: Row[] }

/** One tower: its map, what the ledger knows of it, and the latest of its records of each kind. */
export function towerTzTjCtrl({ item }: { item?: Selection } = {}) {
  // The loading functions are hoisted and can be named here, but they read towerId, latest and the
  // holders, which are constants initialised further down. The loader must therefore not run
  // before those lines have, and figures.begin() stands below them.
  const panel = mapPanel('tower', item, () =>
    together([loadTjData(), getWtjlData(), getXsTjData(), getJKData(), getDangerRecordData()]),
  )
  const { subjectId: towerId, figures, detail } = panel

  const dataMap = figures.ofSubject<TowerFigures>({})
  // a list that has not come is undefined: an empty one would say that there are no records
  const wtData = figures.ofSubject<{ wts: Count; wtlist?: ProblemNote[] }>({ wts: noFigure })
  const xsData = figures.ofSubject<PatrolRecord[] | undefined>(undefined)
  const jkDataList = figures.ofSubject<Clearance[] | undefined>(undefined)
  const dangerRecordDatacount = figures.ofSubject<Count>(noFigure)
  const dangerRecordDataList = figures.ofSubject<DangerSummary[] | undefined>(undefined)
  // Asks for the first page with two rows, since the panel shows only the latest records. The user
  // and the paging are spread after the caller's params, so a caller cannot override them.
  const latest = <Row>(url: string, params: Params, method: 'get' | 'post' = 'get') =>
    figures.ifStillShown(
      http<List<Row> | undefined>({
        method,
        url,
        params: { ...params, userId: context.user.id, pageSize: 2, pageNo: 1 },
        timeout: 15_000,
      }),
    )

  async function loadTjData() {
    const params = { id: towerId(), userId: context.user.id }
    const answer = await figures.ifStillShown(
      http<TowerFigures>({ method: 'get', url: '/dsjTj/towerBaseData', params }),
    )
    if (!ok(answer, '0')) return refused(answer)
    // An accepted answer without content leaves the holder as it was, so the computed values below
    // can rely on an object being there.
    if (answer.t) dataMap.value = answer.t
  }
  async function getWtjlData() {
    const answer = await latest<ProblemNote>('/dsjTzTj/getScribblingsByLineOrTower', { towerId: towerId() })
    if (!ok(answer, '0')) return refused(answer)
    wtData.value = { wts: answer.t?.count ?? 0, wtlist: asList(answer.t?.list) }
  }
  async function getXsTjData() {
    const answer = await latest<PatrolRecord>('/dsjTzTj/getTztjYjzInfoDetailByYjz', {
      id: towerId(),
      tjtype: recordsOf.patrols,
    })
    // This request reports success with '1', while the other four of the panel use '0'.
    if (!ok(answer, '1')) return refused(answer)
    xsData.value = asList(answer.t?.list)
  }
  async function getJKData() {
    const answer = await latest<Clearance>('/dsjTzTj/getJCKYDataByTower', { towerId: towerId() })
    // A refusal is not told to the user here: the list goes back to undefined, which keeps it
    // apart from an empty list.
    jkDataList.value = ok(answer, '0') ? asList(answer.t?.list) : undefined
  }
  async function getDangerRecordData() {
    const answer = await latest<DangerSummary>('/recordYJ/getNewdangerRecord', { towerId: towerId() }, 'post')
    if (!ok(answer, '0')) {
      dangerRecordDatacount.value = noFigure
      dangerRecordDataList.value = undefined
      return
    }
    // The count may come as text: "3" becomes 3, and a missing or unreadable one becomes 0.
    const count = Number(answer.t?.count) || 0
    dangerRecordDatacount.value = count
    // The count decides what is listed: with 0 the list is empty whatever rows came along, with 5
    // it holds the rows that came with this page of two.
    dangerRecordDataList.value = count ? asList(answer.t?.newdangerRecordList) : []
  }
  figures.begin()

  /** The tower's own entry in the ledger; empty until it has arrived. */
  const tower = computed((): Partial<NonNullable<TowerFigures['basCTower']>> => dataMap.value.basCTower ?? {})
  // With a nominal height of 30 and no full height the pair reads "30m / —"; with neither, the
  // value stays empty instead of showing two dashes.
  const facts = computed(() => {
    const { lineName, towerNo, pylonModel, nominalHeight, pylonHeight, spanLength, dsjTower } = tower.value
    return [
      ['所属线路', lineName],
      ['杆塔编号', towerNo],
      ['杆塔型号', pylonModel],
      ['呼高 / 全高', (nominalHeight || pylonHeight) && `${metres(nominalHeight)} / ${metres(pylonHeight)}`],
      ['档距', spanLength && `${spanLength}m`],
      ['投运日期', dsjTower?.tyTime],
    ] as const
  })
  /** The ways from the tower: to its drawings, to the wires it carries, to the ledgers of its line. */
  const links = computed((): (readonly [string, Link])[] => [
    ['杆塔图纸', 'photos'],
    ...(dataMap.value.daoxianId ? [['本塔导线', 'conductor'] as const] : []),
    ...(dataMap.value.groundLineId ? [['本塔地线', 'groundLine'] as const] : []),
    ...ledgerMenu,
  ])
  const photos = computed(() => asList(dataMap.value.picList).map(addressOf))

  return {
    ...panel,
    /** Number of the current tab. */
    actived: ref(1),
    dataMap,
    tower,
    facts,
    photos,
    links,
    wtData,
    xsData,
    jkDataList,
    dangerRecordDatacount,
    dangerRecordDataList,
    // Does nothing until the base data has brought the line's id, which the form is opened with.
    gotoTzDetail() {
      const { lineId, lineName } = tower.value
      if (!lineId) return
      goto('towerTaiZhangForm', { item_detail: { id: towerId(), show: mode.view, lineId, lineName } })
    },
    /** Opens all problem records, or all patrols, of the tower. */
    gotoDetailList: (state: 'scribblingsTzList' | 'xsTzList') => goto(state, { tjTower: towerId() }),
    jkMoreData: () => goto('jckyrecordList', { jk_item_detail: { towerId: towerId() } }),
    dangerRecordMoreData: () => goto('dangerRecordListYJ', { dangerRecord_search: { towerId: towerId() } }),
    async daohang() {
      const { latitudeGps: wdgps, longitudeGps: jdgps, towerName = '' } = tower.value
      // Missing, empty, unreadable and zero coordinates all count as no place, and both must be
      // there.
      const hasOwnPlace = Number(wdgps) && Number(jdgps)
      // With coordinates of its own only these two are handed on; otherwise placeOf gets the whole
      // ledger entry to find a place in.
      let place = await placeOf(hasOwnPlace ? { wdgps, jdgps } : tower.value)
      // a tower without a place in the ledger may still have one on the map
      const drawn = detail.map.layers.get('tower')?.items.get(towerId())
      // A drawn point holds its longitude first: at = [117.1, 36.6] gives wdgps 36.6 and jdgps
      // 117.1.
      if (!place.wdgps && drawn && 'at' in drawn) place = { wdgps: drawn.at[1], jdgps: drawn.at[0] }
      if (!place.wdgps) return showToastTop('杆塔没有坐标，无法导航')
      return travelSheet(place, towerName || drawn?.name || '')
    },
    /** Opens what belongs to the tower, or a ledger of its line. */
    open(what: Link) {
      const { lineId, lineName } = tower.value
      if (!lineId) return
      if (what === 'photos') return goto('dsjTowerPhotoDataList', { item: { id: towerId(), lineId, lineName } })
      // A wire's form is opened by the id of the wire, not of the tower; the links offer it only
      // where that id is known.
      const ofWire = (id?: string) => ({ item_detail: { id, show: mode.view, lineId } })
      if (what === 'conductor') return goto('DaoxianForm', ofWire(dataMap.value.daoxianId))
      if (what === 'groundLine') return goto('GroundLineForm', ofWire(dataMap.value.groundLineId))
      // After the returns above, the type of what has narrowed to LineLedger, which is why a new
      // Link of another sort needs its own branch before this line.
      openLineLedger(what, { lineId, lineName, towerId: towerId() })
    },
    /** Collapses the panel, and shows on the map where the tower stands. */
    showDitu() {
      panel.sheet.collapse()
      detail.highLightedLocation('tower', towerId())
    },
  }
}
