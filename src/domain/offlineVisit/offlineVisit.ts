import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { alert, busy, once, showToastTop } from '@/core/feedback'
import { playVoice, vibrate } from '@/core/helpers'
import { getPosition, type Position } from '@/core/position'
import { back, onShown, stillHere } from '@/core/screens'
import { watermark } from '@/core/watermark'
import { companyConfig, configItems } from '@/domain/baseData/baseData'
import { spokenDistance } from '@/domain/towers/distance'
import { type LocalTower, metresTo } from '@/domain/local/towers'
import {
  checkIn,
  checkOut,
  type LocalVisit,
  myVisits,
  type VisitFile,
  visitFiles,
  visitLike,
  visits,
} from '@/domain/local/visits'
import { type KeptDanger, keptDangersAt } from '@/domain/offlineReport/keptDangers'
import { chooseCompanions } from '@/domain/visit/companions'
import { minimumStay } from '@/domain/visit/minimumStay'
import type { PhotoUnit } from '@/domain/visit/photoUnits'
import { pollUntil } from '@/domain/visit/range'
import { loadOnce } from '@/kit/load/loadOnce'
import { takePicture, type Watermark } from '@/plugins/camera'
import { reactive } from 'vue'
import { previewOf } from '@/plugins/files'
import { oneAtATime } from './oneAtATime'
import type { Reach } from './reach'
import { mustCheckIn, type PhotoRules, visitPhotos } from './visitPhotos'

/** Where a visit is made, and what differs between a tower, a tower of a day plan and a channel. */
interface OfflineRules {
  towerId: string
  /** Its name on the page, and in watermarks. */
  title: string
  name: string
  /** What the distance is measured to, and how that is called. */
  position(): Pick<LocalTower, 'latitude_gps' | 'longitude_gps'>
  point: '杆塔' | '签到点'
  /** What can be done where it has no coordinates. */
  placing?: string
  /** The visit that the list has found there. */
  opid?: string
  /** From where on the user is told that he has arrived, and from where he may check in. */
  arrival(): Promise<Reach>
  reach(): Promise<Reach>
  /** When the user is too far away, he is told the distance with all its decimals. */
  tellsDecimals?: boolean
  /** The arrival is tested for as soon as the page opens. */
  testsAtOnce?: boolean
  withPhoto(): Promise<boolean>
  /** What the rows of the visit and of its check-in photo have of their own. */
  columns(): Partial<LocalVisit>
  checkInPhoto?: Partial<VisitFile>
  photos: PhotoRules
  /** Without it the visit ends with its check-in, and photos can be added until it has gone up. */
  checkOut?: {
    /** The seconds that have to pass since the check-in. */
    stay?(): Promise<number>
    refusal(units: PhotoUnit[]): { title: string; text: string; speak?: string } | undefined
    /** Photos can still be taken afterwards. */
    laterPhotos?(): Promise<boolean>
  }
}

export const patrolCamera = (mark: Watermark) => takePicture(context.photo.options, mark)
/** Whether the user wants a vibration or a voice is asked of the server: without signal he would only see it fail. */
const hasSignal = () => context.internetStatus !== false
/** Where the company has not set it, the check-out takes no photo. */
const checkOutTakesPhoto = async () =>
  (await configItems('patrol_app_out')).length > 0 && (await companyConfig('patrol_app_out')) !== '0'

/**
 * A visit without signal: coming into range, checking in, photographing, checking out. Each step is in the database
 * before the page shows it, so the visit goes on from there whenever it is opened again.
 */
export function offlineVisit(rules: OfflineRules) {
  const noPlace = `该${rules.point}没有坐标，${rules.placing ?? '无法签到！'}`
  const state = reactive({
    visit: undefined as LocalVisit | undefined,
    inRange: false,
    outside: '',
    withPhoto: true,
    outWithPhoto: false,
    qiandaoPic: '',
    qiantuiPic: '',
    dangers: [] as KeptDanger[],
    staySeconds: 0,
    laterPhotos: false,
    /** Said where the user can never be in range, as the place has no coordinates. */
    get nowhere() {
      const { latitude_gps, longitude_gps } = rules.position()
      return !this.visit && !(latitude_gps && longitude_gps) ? noPlace : ''
    },
    get item() {
      return { towerName: rules.title, opId: this.visit?.opid }
    },
    get qiandaoPosition() {
      return this.visit && { time: this.visit.intime }
    },
  })
  const sent = () => state.visit?.remark === '1'
  const finished = () => (rules.checkOut ? state.visit?.opstatus === '2' : sent())
  /** What is added to a visit that has gone up would never reach the server. */
  const readonly = () => finished() && (sent() || !state.laterPhotos)
  const { towerId, name } = rules
  const units = visitPhotos({ towerId, name, opid: () => state.visit?.opid, sealed: finished }, rules.photos)
  const stay = minimumStay(
    () => (finished() ? undefined : state.visit?.intime),
    () => state.staySeconds,
  )

  const inFront = stillHere()
  /** Nothing where the fix took so long that the user has gone on meanwhile. */
  async function locate() {
    const at = await busy('正在定位...', 60_000, () => getPosition())
    return inFront() ? at : undefined
  }

  // ---- coming into range ----
  const distance = (at: Position) => metresTo(at, rules.position())
  async function arrived(at: Position) {
    const metres = distance(at)
    if (metres < (await rules.arrival()).metres) return true
    return Number.isNaN(metres) ? '' : `距离${rules.point}还有${spokenDistance(metres)}，请靠近后再签到`
  }
  const stopPoll = pollUntil(arrived, {
    outside: why => (state.outside = why),
    firstAfter: rules.testsAtOnce ? 0 : undefined,
    inside() {
      state.inRange = true
      showToastTop('已到签到范围内，可以进行签到操作')
      if (hasSignal()) void vibrate(1200)
    },
  })

  // ---- the check-in ----
  const columns = () => ({ opobjid: towerId, opobjname: name, ...rules.columns() })
  const qiandao = oneAtATime(async () => {
    if (state.visit || !loading.ready) return
    const at = await locate()
    if (!at) return
    const metres = distance(at)
    const reach = await rules.reach()
    if (Number.isNaN(metres)) return void alert('巡视', noPlace)
    if (!(metres < reach.metres)) {
      const away = rules.tellsDecimals ? metres : Math.ceil(metres)
      const text = `签到条件不满足，请保持与${rules.point}${reach.named}米以内，目前距离${rules.point}${away}米！`
      return void alert('巡视', text)
    }
    if (!state.withPhoto) return open(at)
    const photo = await patrolCamera(watermark(`${name}(签到)<br/>`))
    if (photo) await open(at, photo)
  }, 4000)
  /** Two taps may get as far as this, but only one visit is made. */
  const open = once(async (at: Position, filepath?: string) => {
    if (state.visit) return
    const photo = filepath ? [{ filepath, fileremarkname: '签到', ...rules.checkInPhoto }] : []
    state.visit = await units.handOver(early => checkIn(columns(), at, [...photo, ...early]))
    stopPoll()
    showToastTop('签到成功！')
    state.qiandaoPic = await previewOf(filepath)
  })

  // ---- the check-out ----
  const qiantui = once(async () => {
    if (!rules.checkOut || finished() || stay.left) return
    if (!state.visit) return void mustCheckIn()
    const refusal = rules.checkOut.refusal(units.units)
    if (refusal?.speak && hasSignal()) void playVoice(refusal.speak)
    if (refusal) return void alert(refusal.title, refusal.text)
    await units.save()
    const companions = await chooseCompanions()
    if (!companions) return
    const at = await locate()
    if (!at) return
    const time = getNowFormatDate()
    const mark = { ...watermark(`${name}(签退)<br/>`), flagTopLeftText: time }
    const photo = state.outWithPhoto ? await patrolCamera(mark) : undefined
    if (state.outWithPhoto && !photo) return
    const leaving = { ...companions, time, photo }
    // the screen is covered: the database may be busy with a download, and `back` must not close another screen
    state.visit = await busy('正在保存...', 60_000, () => checkOut(state.visit!, at, leaving))
    showToastTop('签退成功！')
    back()
  })

  // ---- opening ----
  async function queryDangers() {
    state.dangers = await keptDangersAt(towerId)
  }
  const loading = loadOnce(async () => {
    // the row that opened this page may be older than the check-in: a list is renewed only when it has a position
    const visit = await (rules.opid ? visits.one({ ...myVisits(), opid: rules.opid }) : visitLike(columns()))
    if (visit) stopPoll()
    const rows = visit && (await visitFiles.all({ opid: visit.opid }))
    const picture = (kind: string) => previewOf(rows?.find(row => row.fileremarkname === kind)?.filepath)
    Object.assign(state, {
      visit,
      qiandaoPic: await picture('签到'),
      qiantuiPic: await picture('签退'),
      withPhoto: await rules.withPhoto(),
      outWithPhoto: await checkOutTakesPhoto(),
      staySeconds: (await rules.checkOut?.stay?.()) ?? 0,
      laterPhotos: (await rules.checkOut?.laterPhotos?.()) ?? false,
    })
    await queryDangers()
    return units.load(rows)
  })
  // a problem may have been reported meanwhile
  onShown(queryDangers)

  return { local: true, state, units, stay, loading, qiandao, out: { run: qiantui }, finished, readonly }
}
export type OfflineVisit = ReturnType<typeof offlineVisit>
