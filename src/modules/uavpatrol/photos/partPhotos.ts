import { computed, reactive, type Ref, shallowRef } from 'vue'
import { isProvincial } from '@/core/context'
import { loading, notice, showToastTop } from '@/core/feedback'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { ask, onShown } from '@/core/screens'
import { hasBegunReport } from '@/domain/flight/photoReports'
import { type ShownPhoto, shownPhoto } from '@/domain/flight/photos'
import {
  flightDangerFiles,
  flightPhotoFile,
  flightPhotos,
  type FlightRecord,
  type PhotoRow,
} from '@/domain/local/flights'
import { type Loading, loadOnce } from '@/kit/load'
import { type Circuit, circuitsOf, pickCircuit } from './circuitChoice'

interface PartGroup {
  partcode?: string
  partname?: string
  images: ShownPhoto[]
}
/** The photos of one flight, part by part; `PartPhotosPage.vue` draws it. */
export interface PartPhotos {
  state: Loading
  head: { opobjname?: string; intime?: string; outtime?: string }
  parts: Readonly<Ref<PartGroup[]>>
  /** Why there are no photos, where more is known. */
  empty?: string
  /** Only where photos can be ticked for a defect. */
  report?: { ticked: Set<string>; dangerReport(): unknown }
  /** Only where the photos show several circuits: the circuit for which a defect is reported. */
  circuit?: { name(): string | undefined; selectTower(): unknown }
}

/** Groups photos by their part. `inOrder` are the same rows, in the order in which the parts are to stand. */
function grouped(rows: PhotoRow[], shown: (row: PhotoRow) => ShownPhoto, inOrder: PhotoRow[]): PartGroup[] {
  const parts = new Map(inOrder.map(({ partcode, partname }) => [`${partcode}\n${partname}`, { partcode, partname }]))
  return [...parts.values()].map(part => ({
    ...part,
    images: rows.filter(row => row.partcode === part.partcode).map(row => shown(row)),
  }))
}

/** A row of a plan's tower list; `opType` "2" is a record of the phone. */
interface ListedRecord {
  id?: string
  opType?: string
  tower_name?: string
  intime?: string
  outtime?: string
}
/** A flight on the phone, to be looked at; its parts stand in the order in which they were flown. */
export function flightReocedDetailCtrl({ uavRecordItem: item }: { uavRecordItem: ListedRecord }): PartPhotos {
  const parts = shallowRef<PartGroup[]>([])
  const head = reactive({ opobjname: item.tower_name, intime: item.intime, outtime: item.outtime })
  const isHere = String(item.opType) === '2'
  const state = loadOnce(async () => {
    if (!isHere) return
    const rows = await flightPhotos.all({ opid: item.id })
    const byTime = [...rows].sort((a, b) => (a.taketime ?? '').localeCompare(b.taketime ?? ''))
    parts.value = grouped(rows, shownPhoto, byTime)
  })
  return { state, head, parts, empty: isHere ? undefined : '照片还在飞手的手机上，上传后可查看' }
}

/** A photo without a part comes first, and one whose code is no number counts as 0. */
const rank = ({ partcode }: PhotoRow) => (partcode === undefined ? -Infinity : parseInt(partcode) || 0)

/** A flight on the phone, from whose photos the pilot enters defects. On a route all circuits share one record. */
export function uavDetailCtrl({ uavRecordItem: record, onRoute }: { uavRecordItem: FlightRecord; onRoute: boolean }) {
  const allParts = shallowRef<PartGroup[]>([])
  const ticked = reactive(new Set<string>())
  const choice = reactive({
    circuit: undefined as Circuit | undefined,
    /** The codes of the other circuits' parts, which are hidden while one circuit is chosen. */
    ttshPartTmp: [] as string[],
  })
  const parts = computed(() => allParts.value.filter(part => !choice.ttshPartTmp.includes(String(part.partcode))))
  async function loadPhotos() {
    const rows = await flightPhotos.all({ opid: record.id })
    const reported = (await flightDangerFiles.all({ opfileId: rows.map(({ id }) => id) })).map(copy => copy.opfileId)
    const shown = (row: PhotoRow) => ({
      ...shownPhoto({ ...row, is_danger: reported.includes(row.id) ? '1' : row.is_danger }),
      // a defect is looked for in the full photo
      large: flightPhotoFile(row, 'filepath'),
      begun: hasBegunReport(record.opobjid, row),
    })
    // the ranks of two photos without a part differ by NaN
    const byPart = [...rows].sort((a, b) => rank(a) - rank(b) || 0)
    allParts.value = grouped(rows, shown, byPart)
  }
  const state = loadOnce(loadPhotos)
  // a report may have been sent, or given up
  onShown(() => void loadPhotos())

  /** Whether the photos show more than one circuit. */
  const shared = onRoute && String(record.ttshFlag) === '1'
  const towerId = () => choice.circuit?.lineTowerId ?? record.opobjid ?? ''
  async function selectTower() {
    const circuits = await circuitsOf(towerId())
    const chosen = await pickCircuit(circuits, { orAll: true })
    if (!chosen) return
    Object.assign(choice, { circuit: chosen === 'all' ? undefined : chosen, ttshPartTmp: [] })
    if (chosen === 'all') return
    const others = circuits.filter(circuit => circuit !== chosen)
    const params = { towerIdsArr: others.map(circuit => circuit.lineTowerId) }
    const { t } = await loading(() =>
      http<{ partCode: string }[]>({ method: 'get', url: '/autoFlight/ttshPartList', params }),
    )
    choice.ttshPartTmp = asList(t).map(part => String(part.partCode))
    const hidden = allParts.value.filter(part => !parts.value.includes(part))
    for (const photo of hidden.flatMap(part => part.images)) ticked.delete(photo.id)
  }
  async function dangerReport() {
    if (shared && !choice.circuit) {
      showToastTop('请先选择杆塔')
      return selectTower()
    }
    const ids = new Set(parts.value.flatMap(part => part.images.map(photo => photo.id)).filter(id => ticked.has(id)))
    if (!ids.size) return void notice('请选择缺陷图片...')
    const towerName = choice.circuit?.lineTowerName ?? record.opobjname ?? ''
    const reported = { towerId: towerId(), towerName, item: [...ids].join(',') }
    const written = await ask(onRoute ? 'uavAutoFlightDanger' : 'uavReport', {
      ...reported,
      flightType: onRoute ? '2' : '1',
    })
    // the photos of one defect must not slip into the next. A pilot who comes back without a report keeps his ticks
    if (written) ticked.clear()
  }

  const circuit = shared ? { name: () => choice.circuit?.lineTowerName, selectTower } : undefined
  return { state, head: record, parts, report: { ticked, dangerReport }, circuit } satisfies PartPhotos
}

interface SentPhoto {
  id: string
  filepath?: string
  currentUrl?: string
  typeId?: string
  partname?: string
  towerName?: string
  intime?: string
  outtime?: string
}
interface FinishParams {
  patrolDetailItem: Omit<ListedRecord, 'id'> & { opid: string; opobjname?: string }
  province: boolean
}
/** A flight as the server keeps it. */
export function patrolFinishDetailCtrl({ patrolDetailItem: item, province }: FinishParams): PartPhotos {
  const parts = shallowRef<PartGroup[]>([])
  const head = reactive({ opobjname: item.opobjname ?? item.tower_name, intime: item.intime, outtime: item.outtime })
  const addressOf = ({ currentUrl = '', filepath }: SentPhoto) =>
    filepath && (province ? filepath : currentUrl + filepath)
  const state = loadOnce(async () => {
    if (province && !isProvincial()) return
    const where = province
      ? ({ server: 'cloud', url: '/plantask/app/patrolRecord/getPatrolDetail' } as const)
      : { url: '/patrolRecord/getPatrolDetail' }
    const rows = asList((await http<SentPhoto[]>({ method: 'get', ...where, params: { opid: item.opid } })).t)
    if (!rows.length) return
    // what the first photo does not say stays as the list has it
    const [{ towerName, intime, outtime }] = rows
    head.opobjname = towerName || head.opobjname
    head.intime = intime || head.intime
    head.outtime = outtime || head.outtime
    parts.value = [...new Set(rows.map(row => row.typeId))].map(typeId => {
      const photos = rows.filter(row => row.typeId === typeId)
      const images = photos.map(photo => ({ id: photo.id, thumbnail: addressOf(photo) }))
      return { partcode: typeId, partname: photos[0].partname ?? typeId, images }
    })
  })
  return { state, head, parts }
}
