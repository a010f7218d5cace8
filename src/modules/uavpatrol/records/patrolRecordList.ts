import { ref } from 'vue'
import { isProvincial } from '@/core/context'
import { alert, loading, showToastTop } from '@/core/feedback'
import { cloudUrl, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { goto } from '@/core/screens'
import { uploadWay } from '@/domain/flight/assumed'
import { finishedOrLeft, reopenTower, updatePlanDayStatus } from '@/domain/flight/planState'
import { confirmFlyAgain, countPhotos, type RecordList, flightRecordList } from '@/domain/flight/recordList'
import { bothFiles, deletable, deleteRecords, deleteUploaded, thumbnails } from '@/domain/flight/removal'
import { flightUploader, type UploadEdition, type UploadKind } from '@/domain/flight/upload'
import {
  type FlightRecord,
  flownOffline,
  isFinished,
  isOnRoute,
  myFlights,
  needsDownload,
} from '@/domain/local/flights'
import { sentRecords } from './sentRecords'
import { beginUpload, continueDownload } from './shared'

/** With "记录上传", the photos of a flight on a route go to an address of their own. */
export const cityUpload: UploadEdition = {
  cloud: () => false,
  url: (base, record, kind) => `${base}/patrolRecord/${uploadWay(kind === 1 && isOnRoute(record))}`,
  fields: photo => ({ airpointid: photo.airpointid }),
  reportsErrors: true,
}
const provinceUpload: UploadEdition = {
  cloud: isProvincial,
  url(base, record, kind) {
    const way = uploadWay(kind === 1 && isOnRoute(record))
    return isProvincial() ? `${cloudUrl()}/plantask/app/patrolRecord/${way}` : cityUpload.url(base, record, kind)
  },
  fields: cityUpload.fields,
}
const editions = {
  city: {
    upload: cityUpload,
    detail: 'patrolDetail',
    /** Which photos are counted as waiting. */
    counted: 'full',
    /** The files that are deleted with a record after "数据上传". */
    files: thumbnails,
    /** The same after "记录上传", which deletes only the records of flights on routes. */
    routeFiles: [],
  },
  province: {
    upload: provinceUpload,
    detail: 'provincePatrolDetail',
    counted: 'small',
    files: bothFiles,
    routeFiles: thumbnails,
  },
} as const

/** The pilot's flights, with a plan or without: those that wait on the phone, and those on the server. */
export function patrolRecordListCtrl({ province }: { province: boolean }) {
  const edition = editions[province ? 'province' : 'city']
  const upload = flightUploader(edition.upload)

  /** `kind` 1 sends the thumbnails ("记录上传"), 2 the full photos ("数据上传"). */
  async function uploadDatas_new(chosen: FlightRecord[], kind: UploadKind) {
    const run = await beginUpload(chosen, kind, { cards: true })
    if (!run) return
    const end = await upload(chosen, run)
    if (end !== 'done') return local.whenStopped(end)
    if (kind === 2) {
      await deleteUploaded(await deletable(chosen), edition.files)
    } else {
      void alert('记录上传', '巡视记录上传成功')
      await deleteRecords(await deletable(chosen.filter(isOnRoute)), edition.routeFiles)
    }
    await local.whenFinished()
  }
  /** Deletes a record so that its tower is flown again. The cloud has to agree: it sets the tower back in the plan. */
  async function deleteHandRecord(record: FlightRecord) {
    if (!(await confirmFlyAgain(record))) return
    const answer = await loading(() => updatePlanDayStatus(record))
    // a tower that is only begun need not be set back, and its plan may be gone
    if (isFinished(record)) {
      if (ok(answer, '7')) return alert('温馨提示', '当前记录所关联的计划空域已终结，不能进行删除操作！')
      if (!ok(answer, '0')) return showToastTop(refusalText(answer) || '删除失败！')
    }
    await reopenTower(record)
    await deleteRecords([record], bothFiles)
    await local.whenFinished()
    showToastTop('删除成功！')
  }

  const local: RecordList = flightRecordList({
    title: '巡视记录',
    async records() {
      const flown = (await myFlights()).filter(record => !flownOffline(record))
      // a city's pilot has his begun flights in lists of their own
      return province ? finishedOrLeft(flown) : flown.filter(isFinished)
    },
    waiting(records) {
      const due = records.filter(isFinished)
      return [
        { label: '待上传记录', count: due.length },
        { label: '图片', count: countPhotos(due, edition.counted) },
      ]
    },
    lacksPhotos: needsDownload,
    // an upload takes a flight off the phone: one that waits for a fresh battery could not be flown to its end
    offered: isFinished,
    // "全选" leaves out a record with photos of no part
    inAll: record => !record.photos.noPart,
    open: patrolDetailItem => goto(edition.detail, { patrolDetailItem }),
    actions: record => [province && { label: '删除', look: 'danger', run: () => deleteHandRecord(record) }],
    tickActions: (chosen, _tab, records) => [
      records.some(needsDownload) && { label: '继续下载', run: () => continueDownload(local, chosen) },
      { label: '记录上传', run: () => uploadDatas_new(chosen, 1) },
      { label: '数据上传', look: 'main', run: () => uploadDatas_new(chosen, 2) },
    ],
  })

  /** "1" the phone's records, "2" the server's. */
  const patrolType = ref('1')
  const sent = sentRecords(province, () => patrolType.value === '2')
  function show(tab: string) {
    patrolType.value = tab
    return (tab === '1' ? local : sent).list.restart()
  }
  return { patrolType, local, sent, show }
}
