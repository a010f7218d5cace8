import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { alert, busy, confirm, once, showToastTop } from '@/core/feedback'
import { checkPosition, getPosition, noPositionText, type Position } from '@/core/position'
import { previewsOfScreen } from '@/core/previews'
import { playVoice, vibrate } from '@/core/prompts'
import { back, onShown, whetherShown } from '@/core/screens'
import { watermark } from '@/core/watermark'
import { companyConfig, configItems } from '@/domain/baseData/baseData'
import { spokenDistance } from '@/domain/towers/distance'
import { type LocalTower, metresTo } from '@/domain/local/towers'
import {
  checkIn,
  storeCheckOut,
  type LocalVisit,
  myVisits,
  type VisitFile,
  visitFiles,
  visits,
  visitToContinue,
} from '@/domain/local/visits'
import { type KeptDanger, keptDangersAt } from '@/domain/offlineReport/keptDangers'
import { chooseCompanions } from '@/domain/visit/companions'
import { patrolOfToday } from '@/domain/visit/keptVisit'
import { minimumStay } from '@/domain/visit/minimumStay'
import type { PhotoUnit } from '@/domain/visit/photoUnits'
import { pollUntil } from '@/domain/visit/range'
import { loadOnce } from '@/kit/load'
import { takePicture, type Watermark } from '@/plugins/camera'
import { reactive } from 'vue'
import { previewOf } from '@/plugins/files'
import { oneAtATime } from './oneAtATime'
import type { Reach } from './reach'
import { mustCheckIn, type PhotoRules, visitPhotos } from './visitPhotos'

/** Where a visit is made, and what differs between a tower, a tower of a day plan and a channel. */
interface OfflineRules {
  /** The tower or the channel. */
  towerId: string
  /** The heading of the page. */
  title: string
  /** What the tower or channel is called in watermarks, and in the row of the visit. */
  name: string
  /** Where the user has to go; the distance is measured to this point. */
  position(): Pick<LocalTower, 'latitude_gps' | 'longitude_gps'>
  /** What that point is called. */
  point: '杆塔' | '签到点'
  /** What the user is told to do where the point has no coordinates. */
  withoutCoordinates?: string
  /** The visit at this place that the list knew when it opened the page. */
  opid?: string
  /** How near the user has to be to be told that he has arrived. */
  arrivalReach(): Promise<Reach>
  /** How near the user has to be for the check-in. */
  checkInReach(): Promise<Reach>
  /** When the user is too far away, he is told the distance with all its decimals. */
  tellsDecimals?: boolean
  /** The first test whether the user has arrived runs as soon as the page opens. */
  testsAtOnce?: boolean
  /** Whether the check-in takes a photo. */
  withPhoto(): Promise<boolean>
  /** The columns that this page adds to the row of the visit. */
  columns(): Partial<LocalVisit>
  /** The columns that this page adds to the row of the check-in photo. */
  checkInPhoto?: Partial<VisitFile>
  photos: PhotoRules
  /** Left out where nobody checks out: such a visit is finished once the server has it. */
  checkOut?: {
    /** The seconds that have to pass since the check-in. */
    secondsToStay?(): Promise<number>
    /** Why there can be no check-out yet: a photo is missing. `speak` is said aloud. */
    refusal(units: PhotoUnit[]): { title: string; text: string; speak?: string } | undefined
    /** Whether photos can still be taken after the check-out. */
    laterPhotos?(): Promise<boolean>
  }
}

export const patrolCamera = (mark: Watermark) => takePicture(context.photo.options, mark)
/**
 * To be asked before voice or vibration: both ask the server whether the user wants them, and without signal he would
 * be told that this has failed.
 */
const hasSignal = () => context.internetStatus !== false
/** "0" means no photo, and so does a setting that no company has. Any other value, also an empty one, means a photo. */
const checkOutTakesPhoto = async () =>
  (await configItems('patrol_app_out')).length > 0 && (await companyConfig('patrol_app_out')) !== '0'

/**
 * A visit without signal: coming into range, checking in, photographing, checking out. Each step is in the database
 * before the page shows it, so the visit goes on from there whenever it is opened again.
 */
export function offlineVisit(rules: OfflineRules) {
  const noCoordinates = `该${rules.point}没有坐标，${rules.withoutCoordinates ?? '无法签到！'}`
  const state = reactive({
    visit: undefined as LocalVisit | undefined,
    inRange: false,
    outside: '',
    withPhoto: true,
    outWithPhoto: false,
    qiandaoPic: '',
    qiantuiPic: '',
    dangers: [] as KeptDanger[],
    secondsToStay: 0,
    /** Photos can still be taken after the check-out. */
    laterPhotos: false,
    /** What the user is told if the place has no coordinates: he can never be in range of it. */
    get nowhere() {
      const { latitude_gps, longitude_gps } = rules.position()
      return !this.visit && !(latitude_gps && longitude_gps) ? noCoordinates : ''
    },
    get item() {
      return { towerName: rules.title, opId: this.visit?.opid }
    },
    get qiandaoPosition() {
      return this.visit && { time: this.visit.intime }
    },
  })
  const isOnServer = () => state.visit?.remark === '1'
  const finished = () => (rules.checkOut ? state.visit?.opstatus === '2' : isOnServer())
  /** No photo can be added. Once the server has the visit, no later photo would be sent. */
  const readonly = () => isOnServer() || (finished() && !state.laterPhotos)
  const { towerId, name } = rules
  const units = visitPhotos({ towerId, name, opid: () => state.visit?.opid, sealed: finished }, rules.photos)
  const stay = minimumStay(
    () => (finished() ? undefined : state.visit?.intime),
    () => state.secondsToStay,
  )

  const held = previewsOfScreen()
  const inFront = whetherShown()
  /** The user's position; nothing when the phone has found none, or he has opened another screen meanwhile. */
  async function locate() {
    const at = await busy('正在定位...', () => getPosition())
    if (!inFront()) return
    if (checkPosition(at.lontitude)) return at
    void alert('巡视', noPositionText)
  }

  // ---- coming into range ----
  /** How many metres are left; NaN where the place has no coordinates. */
  const distance = (at: Position) => metresTo(at, rules.position())
  /** Returns true when the user has arrived. If he has not, it returns what he is told. */
  async function arrived(at: Position) {
    const metres = distance(at)
    if (metres < (await rules.arrivalReach()).metres) return true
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
  // where the position or the camera does not answer, the check-in can be tapped again after four seconds
  const qiandao = oneAtATime(async () => {
    if (state.visit || !loading.ready) return
    // the phone's lists do not know what was patrolled with signal. "2" are spot photos, which are no patrol of the tower,
    // and neither is the visit of a channel, which nobody checks out of
    const { major, day_task_id } = columns()
    const ended = rules.checkOut && major !== '2' && patrolOfToday(towerId, day_task_id).read().ended
    const warning =
      ended === 'sent'
        ? '您今天在该杆塔的签退已发出，但未收到答复，可能已经完成。再次签到可能会产生两条巡视记录。'
        : '您今天已完成该杆塔的巡视，再次签到会产生两条巡视记录。'
    if (ended && !(await confirm('巡视', warning, { ok: '仍要签到' }))) return
    const at = await locate()
    if (!at) return
    const metres = distance(at)
    const reach = await rules.checkInReach()
    if (Number.isNaN(metres)) return void alert('巡视', noCoordinates)
    if (!(metres < reach.metres)) {
      const away = rules.tellsDecimals ? metres : Math.ceil(metres)
      const text = `签到条件不满足，请保持与${rules.point}${reach.named}米以内，目前距离${rules.point}${away}米！`
      return void alert('巡视', text)
    }
    if (!state.withPhoto) return beginVisit(at)
    const photo = await patrolCamera(watermark(`${name}(签到)<br/>`))
    if (photo) await beginVisit(at, photo)
  }, 4000)
  /** Two taps may get as far as this, but only one visit is made. */
  const beginVisit = once(async (at: Position, filepath?: string) => {
    if (state.visit) return
    const photo = filepath ? [{ filepath, fileremarkname: '签到', ...rules.checkInPhoto }] : []
    state.visit = await units.withEarlyPhotos(early => checkIn(columns(), at, [...photo, ...early]))
    stopPoll()
    showToastTop('签到成功！')
    state.qiandaoPic = held(await previewOf(filepath))
  })

  // ---- the check-out ----
  const qiantui = once(async () => {
    if (!rules.checkOut || finished() || stay.left) return
    if (!state.visit) return void mustCheckIn()
    await units.finishRound()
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
    // a download may keep the database busy. The overlay keeps the user on this page meanwhile: `back` closes whatever
    // screen is in front
    state.visit = await busy('正在保存...', () => storeCheckOut(state.visit!, at, leaving))
    showToastTop('签退成功！')
    back()
  })

  // ---- opening ----
  async function queryDangers() {
    state.dangers = await keptDangersAt(towerId)
  }
  const loading = loadOnce(async () => {
    // a list that was loaded before the visit began gives no id: the visit is then looked for by its place
    const visit = await (rules.opid ? visits.one({ ...myVisits(), opid: rules.opid }) : visitToContinue(columns()))
    if (visit) stopPoll()
    const rows = visit && (await visitFiles.all({ opid: visit.opid }))
    const picture = async (name: string) =>
      held(await previewOf(rows?.find(row => row.fileremarkname === name)?.filepath))
    Object.assign(state, {
      visit,
      qiandaoPic: await picture('签到'),
      qiantuiPic: await picture('签退'),
      withPhoto: await rules.withPhoto(),
      outWithPhoto: await checkOutTakesPhoto(),
      secondsToStay: (await rules.checkOut?.secondsToStay?.()) ?? 0,
      laterPhotos: (await rules.checkOut?.laterPhotos?.()) ?? false,
    })
    await queryDangers()
    // false where no visit can be made here
    return units.load(rows)
  })
  // a problem may have been reported meanwhile
  onShown(queryDangers)

  return {
    // the page asks for no network
    local: true,
    endsAtCheckIn: !rules.checkOut,
    state,
    units,
    stay,
    loading,
    qiandao,
    out: { run: qiantui },
    finished,
    isOnServer,
    readonly,
  }
}
export type OfflineVisit = ReturnType<typeof offlineVisit>
