import { computed, reactive, shallowRef } from 'vue'
import { context, isProvincial } from '@/core/context'
import { uavdb } from '@/core/database'
import { confirm, notice, once, pick, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goto, onShown } from '@/core/screens'
import { flightPhotos, type FlightRecord, needsDownload, type PhotoRow } from '@/domain/local/flights'
import { pagedList, whenErased } from '@/kit/list'
import { loadOnce } from '@/kit/load'
import { flight } from '@/plugins/flight'
import { rethrowFault, phone } from '@/plugins/phone'
import { dropDefects, hasBegunReport, reportedPhoto, warnOfReports } from './photoReports'
import { clickBigPic, shownPhoto } from './photos'

interface LibraryPart {
  id: string
  partName: string
}
const checkTypeList = [
  { text: '缺陷', city: 'defectReport', province: 'provinceDefectReport' },
  { text: '隐患', city: 'dangerReport', province: 'provinceDangerReport' },
] as const
const checkNetwork = '请检查一下网络是否连接!'

/**
 * The photos of one flight, before their upload: the pilot gives each photo its part, deletes photos, and reports what
 * a photo shows. The photos of an offline flight open without a network, and can be changed also after the upload.
 */
export function assignParts(record: FlightRecord, { province, offline }: { province: boolean; offline: boolean }) {
  const rows = shallowRef<PhotoRow[]>([])
  const state = reactive({
    selected: '',
    search: '',
    sdCardPath: undefined as string | undefined,
    /** The photos that have got their part on this screen. */
    changed: new Set<string>(),
  })
  /** The photos whose reports are begun: the record stays on the phone for them, and the pilot has to find them. */
  const begun = shallowRef<string[]>([])
  const photos = computed(() =>
    rows.value.map(row => ({
      ...shownPhoto(row, state.sdCardPath),
      partname: row.partname,
      begun: begun.value.includes(row.id),
    })),
  )
  const selected = computed(() => rows.value.find(row => row.id === state.selected))

  function findBegun() {
    begun.value = rows.value.filter(row => hasBegunReport(record.opobjid, row)).map(row => row.id)
  }
  onShown(findBegun)
  async function loadData() {
    rows.value = await flightPhotos.all({ opid: record.id }, { order: 'datetime(TAKETIME), rowid' })
    findBegun()
  }
  const loaded = loadOnce(loadData)
  /** Finds the folder of the drone's memory card. If one is connected, the photos are shown from there. */
  async function findCard() {
    state.sdCardPath = await flight.photoFolder(record.id)
  }
  if (province && needsDownload(record)) void findCard().catch(rethrowFault)

  /** Whether an offline flight lacks a network. For others the request is tried: it tells the user if it fails. */
  const isCutOff = () => offline && phone.isCutOff()
  /** True when the server has the record: the user is told that it can no longer be changed. */
  function refusesChange() {
    if (offline || !record.upload_flag) return false
    showToastTop('记录已上传不能进行操作!')
    return true
  }

  /** What the library was last searched for. Its further pages go on with that, whatever is being typed. */
  let partName = ''
  const library = pagedList<LibraryPart>(async pageIndex => {
    if (isCutOff()) return { refused: checkNetwork }
    const where =
      province || (offline && isProvincial())
        ? ({ server: 'cloud', url: '/autoflight/app/towerParts/findPartLibrary' } as const)
        : { url: '/patrolRecord/findPartLibrary' }
    const params = { pageIndex, partName, towerId: record.opobjid }
    const answer = await http<LibraryPart[]>({ method: 'get', ...where, params })
    if (!ok(answer, '1')) return { refused: refusalText(answer) || '加载失败' }
    const parts = asList(answer.t)
    return { rows: parts, more: parts.length > 0 }
  })

  /** Searches the library for what has been typed. */
  function loadDataNew() {
    if (refusesChange()) {
      state.search = ''
      return
    }
    partName = state.search
    return library.restart()
  }
  whenErased(
    () => state.search,
    () => partName,
    loadDataNew,
  )

  /** Gives the selected photo a part of the library. */
  const getPartMessage = once(async ({ id: partcode, partName: partname }: LibraryPart) => {
    const photo = selected.value
    if (refusesChange()) return
    if (!offline && photo?.save_flag === '1') return showToastTop('当前选中图片已上传，不能进行操作!')
    if (!photo) return showToastTop('请先选中图片!')
    await uavdb.transaction([flightPhotos.update({ id: photo.id }, { partcode, partname })])
    state.changed.add(photo.id)
    rows.value = rows.value.map(row => (row.id === photo.id ? { ...row, partcode, partname } : row))
  })

  async function deleteImages(id = state.selected) {
    if (!id) return showToastTop('请先选中图片!')
    const photos = rows.value.filter(row => row.id === id)
    const emphasis = warnOfReports(record.opobjid, photos)
    if (!(await confirm('删除图片', '是否将该图片删除?', { ok: '是', cancel: '否', emphasis }))) return
    await uavdb.transaction([flightPhotos.remove({ id })])
    await dropDefects(photos)
    if (state.selected === id) state.selected = ''
    await loadData()
    showToastTop('删除成功!')
  }

  /** Reports what the selected photo shows. */
  async function dangerReport() {
    if (isCutOff()) return showToastTop(checkNetwork)
    if (!selected.value) return void notice('请选择缺陷图片...')
    const type = await pick('选择上报类型', checkTypeList, ({ text }) => text)
    if (!type) return
    const { opobjid: id = '', tower_no: towerNo, line_name: lineName } = record
    const item = { id, towerNo, lineName, ...(province && { sdCardPath: state.sdCardPath }) }
    // `flightType` "1": the report is about a flight, and returns here
    goto(type[province ? 'province' : 'city'], { item, imgItem: reportedPhoto(state.selected), flightType: '1' })
  }

  return {
    record,
    loaded,
    state,
    photos,
    selected,
    library,
    getPartMessage,
    deleteImages,
    dangerReport,
    loadDataNew,
    loadMore: () => refusesChange() || library.loadMore(),
    retry() {
      const hasNoNetwork = isCutOff() || (offline && context.internetStatus === false)
      return hasNoNetwork ? showToastTop(checkNetwork) : library.retry()
    },
    view(id = state.selected) {
      const photo = photos.value.find(shown => shown.id === id)
      return photo ? clickBigPic(photo, photos.value) : showToastTop('请先选中图片!')
    },
  }
}
export type AssignParts = ReturnType<typeof assignParts>

export const patrolDetailCtrl = (params: { patrolDetailItem: FlightRecord; province: boolean }) =>
  assignParts(params.patrolDetailItem, { province: params.province, offline: false })
export const offlineDetailCtrl = (params: { uavRecordItem: FlightRecord; province: boolean }) =>
  assignParts(params.uavRecordItem, { province: params.province, offline: true })
