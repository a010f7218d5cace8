import { uavdb } from '@/core/database'
import { confirm, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { goto } from '@/core/screens'
import { fetchMachine, towerAddresses } from '@/domain/flight/machine'
import { countPhotos, type RecordList, flightRecordList } from '@/domain/flight/recordList'
import { deletable, deleteUploaded, thumbnails } from '@/domain/flight/removal'
import { flightUploader } from '@/domain/flight/upload'
import { type FlightRecord, flights, isFinished } from '@/domain/local/flights'
import { type RoutedTower, pointFlight } from '../requests'
import { cityUpload } from './patrolRecordList'
import { beginUpload, continueFlights, dangersWaiting, deleteAction, onlineFlights } from './shared'

const title = '自主飞行记录'
const inTab = (record: FlightRecord, tab: string) => record.opstatus === tab

/** What the flight app needs to go on with these flights: its parameters, and the routes of their towers. */
async function continuation(chosen: FlightRecord[], major = chosen[0].major ?? '1') {
  const machine = await fetchMachine({ url: '/autoFlight/getMachine' }, { major, ...towerAddresses() })
  if (!machine) return
  const { lontitude: longitudeBaidu, latitude: latitudeBaidu } = await getPosition()
  const towerIds = chosen.map(record => `'${record.opobjid}',`).join('')
  const params = { towerIds, longitudeBaidu, latitudeBaidu, major: pointFlight }
  const answer = await http<RoutedTower[]>({ method: 'get', url: '/autoFlight/getPointFlightTower', params })
  const towers = (ok(answer, '0') ? asList(answer.t) : []).map(tower => ({
    ...tower,
    opid: chosen.findLast(record => record.opobjid === tower.towerId)?.id,
  }))
  if (towers.length) return { ...machine, towers }
  showToastTop(refusalText(answer) || '所选杆塔没有航线')
}

/** The pilot's flights on routes. `item` is the kind of patrol to go on with; without it, that of the first record. */
export function uavAutoFlightRecordCtrl({ item: major }: { item?: string }) {
  const upload = flightUploader({ ...cityUpload, reportsErrors: false, cancelTitle: '继续巡视' })
  async function uploadDatas_new(chosen: FlightRecord[]) {
    const run = await beginUpload(chosen, 2, { cards: true })
    if (!run) return
    const end = await upload(chosen, run)
    if (end !== 'done') return screen.whenStopped(end)
    await deleteUploaded(await deletable(chosen), thumbnails)
    await screen.whenFinished()
  }
  const jixuXunshi = (chosen: FlightRecord[]) =>
    continueFlights(screen, chosen, 'autonomous', () => continuation(chosen, major))
  async function updateAction({ id }: FlightRecord) {
    if (!(await confirm(title, '确认要将此记录更新为已完成？'))) return
    await uavdb.transaction([flights.update({ id }, { opstatus: '2' })])
    await screen.whenFinished()
    showToastTop('更新成功')
  }

  const screen: RecordList = flightRecordList({
    title,
    records: () => onlineFlights('2'),
    tabs: {
      kept: 'isfinsh_uav',
      items: [
        { code: '2', label: '已完成' },
        { code: '1', label: '未完成' },
      ],
    },
    inTab,
    async waiting(records, tab) {
      const shown = records.filter(record => inTab(record, tab))
      return [
        { label: '记录', count: shown.filter(record => !record.upload_flag).length },
        { label: '图片', count: countPhotos(shown, 'small') },
        await dangersWaiting(),
      ]
    },
    lacksPhotos: record => record.photos.noSmall > 0,
    onePerTower: true,
    inAll: () => true,
    open: uavRecordItem => goto('uavAutoFlightDetail', { uavRecordItem }),
    actions: record => [
      { label: '删除', look: 'danger', run: () => deleteAction(screen, record, title) },
      !isFinished(record) && { label: '更新为已完成', run: () => updateAction(record) },
    ],
    tickActions: (chosen, tab) => [
      { label: '继续巡视', look: tab === '1' ? 'main' : undefined, run: () => jixuXunshi(chosen) },
      { label: '数据上传', look: tab === '2' ? 'main' : undefined, run: () => uploadDatas_new(chosen) },
    ],
  })
  return screen
}
