import { computed, reactive, ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { travelSheet } from '@/domain/towers/navigation'
import { goto } from '@/core/screens'
import { addressOf, type StoredFile } from '@/kit/record/storedFiles'
import { ledgerMenu, openLineLedger } from '../lines/lineLedgers'
import type { ProblemNote } from './lineTzTj'
import { mapLineDetail, type Selection } from './mapLineDetail'
import { panelFigures } from './panelFigures'
import { panelSheet } from './panelSheet'
import { refused } from './sharedFigures'

declare module '@/core/context' {
  interface Context {
    /** The tower whose measured crossings the record list shows. */
    jk_item_detail?: { towerId: string }
  }
}
/** The parts of the panel, each with its tab. */
export const sections = [
  ['base', '台账'],
  ['notes', '问题'],
  ['patrols', '巡视'],
  ['crossings', '交跨'],
  ['dangers', '隐患缺陷'],
  ['equipment', '设备'],
]
type Row = Record<string, any>
type List = { list?: Row[]; count?: number; newdangerRecordList?: Row[] }

/** One tower: its map, what the ledger knows of it, and the latest of its records of each kind. */
export function towerTzTjCtrl({ item: given }: { item?: Selection } = {}) {
  const item = reactive<Selection>({ type: 'tower', ...given })
  // coming back, the panel shows the tower it was left with
  if (context.tjTower) item.towerIds = context.tjTower
  const towerId = () => item.towerIds ?? ''
  const handOver = () => void (context.tjTower = towerId())
  const figures = panelFigures(towerId, () =>
    Promise.all([loadTjData(), getWtjlData(), getXsTjData(), getJKData(), getDangerRecordData()]),
  )

  const dataMap = shallowRef<Row>({})
  const wtData = ref({ wts: 0, wtlist: [] as ProblemNote[] })
  const xsData = ref<Row[]>([])
  const jkDataList = ref<Row[]>([])
  const dangerRecordDatacount = ref(0)
  const dangerRecordDataList = ref<Row[]>([])
  const latest = (url: string, params: Params, method: 'get' | 'post' = 'get') =>
    figures.current(
      http<List | undefined>({
        method,
        url,
        params: { ...params, userId: context.user.id, pageSize: 2, pageNo: 1 },
        timeout: 15_000,
      }),
    )

  async function loadTjData() {
    const params = { id: towerId(), userId: context.user.id }
    const answer = await figures.current(http<Row>({ method: 'get', url: '/dsjTj/towerBaseData', params }))
    if (!ok(answer, '0')) return refused(answer)
    if (answer.t) dataMap.value = answer.t
  }
  async function getWtjlData() {
    const answer = await latest('/dsjTzTj/getScribblingsByLineOrTower', { towerId: towerId() })
    if (!ok(answer, '0')) return refused(answer)
    wtData.value = { wts: answer.t?.count ?? 0, wtlist: asList(answer.t?.list) as ProblemNote[] }
  }
  async function getXsTjData() {
    const answer = await latest('/dsjTzTj/getTztjYjzInfoDetailByYjz', { id: towerId(), tjtype: 5 })
    if (!ok(answer, '1')) return refused(answer)
    xsData.value = asList(answer.t?.list)
  }
  async function getJKData() {
    const answer = await latest('/dsjTzTj/getJCKYDataByTower', { towerId: towerId() })
    jkDataList.value = ok(answer, '0') ? asList(answer.t?.list) : []
  }
  async function getDangerRecordData() {
    const answer = await latest('/recordYJ/getNewdangerRecord', { towerId: towerId() }, 'post')
    const count = ok(answer, '0') ? Number(answer.t?.count) || 0 : 0
    dangerRecordDatacount.value = count
    dangerRecordDataList.value = count ? asList(answer.t?.newdangerRecordList) : []
  }
  void figures.reload()

  const detail = mapLineDetail(item, figures.reload)
  const sheet = panelSheet(detail.map)
  /** The tower's own entry in the ledger; empty until it has arrived. */
  const tower = computed((): Row => dataMap.value.basCTower ?? {})
  const line = () => tower.value as { lineId?: string; lineName?: string }
  const facts = computed(() => {
    const { lineName, towerNo, pylonModel, nominalHeight, pylonHeight, spanLength, runDate } = tower.value
    return [
      ['所属线路', lineName],
      ['杆塔编号', towerNo],
      ['杆塔型号', pylonModel],
      ['呼高 / 全高', nominalHeight && `${nominalHeight}m / ${pylonHeight}m`],
      ['档距', spanLength && `${spanLength}m`],
      ['投运日期', runDate],
    ] as const
  })
  /** The ways from the tower: to its drawings, to the wires it carries, to the ledgers of its line. */
  const links = computed(() => [
    ['杆塔图纸', 'photos'],
    ...(dataMap.value.daoxianId ? [['本塔导线', 'conductor']] : []),
    ...(dataMap.value.groundLineId ? [['本塔地线', 'groundLine']] : []),
    ...ledgerMenu,
  ])
  const photos = computed(() => asList(dataMap.value.picList as StoredFile[]).map(addressOf))

  const ctrl = {
    item,
    detail,
    figures,
    sheet,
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
    getPhotoData() {
      const { lineId, lineName } = line()
      if (!lineId) return
      handOver()
      goto('dsjTowerPhotoDataList', { item: { id: towerId(), lineId, lineName, show: '1' } })
    },
    gotoTzDetail() {
      const { lineId, lineName } = line()
      if (!lineId) return
      handOver()
      context.item_detail = { id: towerId(), show: 1, lineId, lineName }
      goto('towerTaiZhangForm', { item: context.item_detail, type: 'tower' })
    },
    /** Opens all problem records, or all patrols, of the tower. */
    gotoDetailList(state: 'scribblingsTzList' | 'xsTzList') {
      handOver()
      // what a line's or a station's panel has left there would narrow the list
      for (const key of ['xsTjLineId', 'tjdeptId', 'jcRwBeginCreateDate', 'jcRwEndCreateDate'] as const)
        context[key] = undefined
      goto(state)
    },
    /** Opens the record of a conductor or a ground line at the tower. */
    gotoDdxDetail(id: string | undefined, state: 'DaoxianForm' | 'GroundLineForm') {
      const { lineId } = line()
      if (!id || !lineId) return
      handOver()
      context.item_detail = { id, show: '1', lineId }
      goto(state)
    },
    goToPath(state: string, lineId: string, lineName: string | undefined, towerId: string) {
      handOver()
      openLineLedger(state, { lineId, lineName, towerId })
    },
    jkMoreData() {
      handOver()
      context.jk_item_detail = { towerId: towerId() }
      goto('jckyrecordList')
    },
    dangerRecordMoreData() {
      handOver()
      context.dangerRecord_search = { towerId: towerId() }
      goto('dangerRecordListYJ')
    },
    daohang(latitude: string, longitude: string, name: string) {
      handOver()
      return travelSheet({ point: `${latitude},${longitude}`, name })
    },
    navigate() {
      const { latitudeGps, longitudeGps, towerName } = tower.value
      if (latitudeGps) return ctrl.daohang(latitudeGps, longitudeGps, towerName)
    },
    /** Opens what belongs to the tower, or a ledger of its line. */
    open(what: string) {
      if (what === 'photos') return ctrl.getPhotoData()
      const { daoxianId, groundLineId } = dataMap.value
      if (what === 'conductor') return ctrl.gotoDdxDetail(daoxianId, 'DaoxianForm')
      if (what === 'groundLine') return ctrl.gotoDdxDetail(groundLineId, 'GroundLineForm')
      const { lineId, lineName } = line()
      if (lineId) ctrl.goToPath(what, lineId, lineName, towerId())
    },
    /** Clears the view and shows where the tower stands. */
    showDitu() {
      sheet.collapse()
      detail.highLightedLocation(item.type, towerId())
    },
  }
  return ctrl
}
