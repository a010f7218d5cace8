import { alert } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { askMachine, towerAddresses } from '@/domain/flight/machine'
import { tourPartsFor } from '@/domain/flight/parts'
import { countPhotos, type RecordList, flightRecordList } from '@/domain/flight/recordList'
import { deletable, deleteUploaded } from '@/domain/flight/removal'
import { flightUploader, type UploadKind } from '@/domain/flight/upload'
import { type FlightRecord, isFinished, needsDownload } from '@/domain/local/flights'
import type { OfferedTower } from '../requests'
import { beginUpload, continueFlights, continueDownload, dangersWaiting, deleteAction, onlineFlights } from './shared'

const views = { abnormal: '1', all: '2', uploadable: '3' }
const isAbnormal = (record: FlightRecord) => needsDownload(record) || !isFinished(record)

/** What the flight app needs to go on with these flights: its parameters, and what the server knows of their towers. */
async function continuation(chosen: FlightRecord[]) {
  const machine = await askMachine({ url: '/machine/getMachine' }, towerAddresses())
  if (!machine) return
  const params = { id: chosen.map(record => `${record.opobjid},`).join('') }
  const answer = await httpBare<{ towerList?: OfferedTower[] }>({
    method: 'get',
    url: '/machine/getTowerInfos',
    params,
  })
  const ops = chosen.map(({ id: opid, opobjid: towerid, major = '', uav_code }) => {
    const tower = asList(answer.towerList).find(({ id }) => id === towerid)
    const known = tower && {
      major,
      line_id: tower.lineId,
      ttshIds: tower.ttshIds,
      order_num: tower.orders,
      towerNo: tower.towerNo,
      uav_code,
      ttshFlag: tower.ttshFlag,
      line_name: tower.lineName,
      latitude_gps: tower.wdgps,
      longitude_gps: tower.jdgps,
      tower_name: tower.towerName,
      ttshSide: tower.ttshSide,
      altitude: tower.altitudeHeight ?? '0',
      ...tourPartsFor(machine, tower, String(major)),
    }
    return { opid, towerid, auto_flight: 0, ...known }
  })
  const goesOn = 2
  return { ...machine, type: goesOn, ops }
}

/** The pilot's flights by hand: he goes on with them, fetches their photos, and sends them. */
export function uavRecordCtrl() {
  const upload = flightUploader({
    cloud: () => false,
    url: base => `${base}/machine/uploadImages`,
    fields: (_photo, _record, kind) => ({ zhuijia: kind }),
    tour: true, // flights by hand: photos that are still on the drone are left out
    cancelTitle: '继续巡视',
  })
  /** `kind` 1 sends the thumbnails, 2 the full photos. */
  async function uploadDatas_new(chosen: FlightRecord[], kind: UploadKind) {
    const run = await beginUpload(chosen, kind, { cards: false })
    if (!run) return
    const end = await upload(chosen, run)
    if (end !== 'done') return screen.whenStopped(end)
    if (kind === 2) await deleteUploaded(await deletable(chosen), ['filepath', 'smallfile'])
    else void alert('记录上传', '巡视记录上传成功')
    await screen.whenFinished()
  }

  const screen: RecordList = flightRecordList({
    title: '机巡记录',
    records: () => onlineFlights('1'),
    tabs: {
      kept: 'jiluType_uav',
      items: [
        { code: views.uploadable, label: '可上传', due: true },
        { code: views.abnormal, label: '异常', due: true },
        { code: views.all, label: '全部' },
      ],
    },
    inTab(record, tab) {
      if (tab === views.all) return true
      return tab === views.abnormal ? isAbnormal(record) : !isAbnormal(record)
    },
    waiting: async records => [
      { label: '记录', count: records.length },
      { label: '图片', count: countPhotos(records, 'full') },
      await dangersWaiting({ flightType: '1' }),
    ],
    lacksPhotos: needsDownload,
    onePerTower: true,
    open: uavRecordItem => goto('uavDetail', { uavRecordItem }),
    actions: record => [
      { label: '删除', look: 'danger', run: () => deleteAction(screen, record, '机巡记录') },
      !!record.photos.noPart &&
        !record.upload_flag && { label: '指定部件', run: () => goto('patrolDetail', { patrolDetailItem: record }) },
    ],
    tickActions: (chosen, tab, records) =>
      tab === views.uploadable
        ? [
            records.some(record => !record.upload_flag) && { label: '记录上传', run: () => uploadDatas_new(chosen, 1) },
            { label: '数据上传', look: 'main', run: () => uploadDatas_new(chosen, 2) },
          ]
        : [
            records.some(needsDownload) && { label: '继续下载', run: () => continueDownload(screen, chosen) },
            { label: '继续巡视', look: 'main', run: () => continueFlights(screen, chosen, 'manual', continuation) },
          ],
  })
  return screen
}
