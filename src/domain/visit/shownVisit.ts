import type { MinimumStay } from './minimumStay'
import type { PhotoUnit, UnitPhoto } from './photoUnits'
import type { RecordFile } from './requests'

/** What the parts of a visit's page need of its photo units, with or without signal. */
export interface ShownUnits {
  units: PhotoUnit[]
  others?: RecordFile[]
  /** Photos may be added, but those that are there stay as they are. */
  sealed?: boolean
  state(photo: UnitPhoto): 'early' | 'waiting' | 'sending' | 'failed' | 'unsaved' | undefined
  mayTake(unit: PhotoUnit): boolean
  /** Takes one photo of a unit, before the check-in or after it. */
  takeUnitPhoto(unit: PhotoUnit): unknown
  /** Opens the checklist camera over all units. */
  gotoTakePhoto(): unknown
  /** Asks what to do with a photo: delete it, or mark it as abnormal. */
  openPhotoMenu(value: string, photo: UnitPhoto): unknown
}

/** The same of the visit itself. */
export interface ShownVisit {
  state: {
    item: { towerName?: string; opId?: string; opusername?: string }
    inRange: boolean
    /** Why the user is not in range; empty until the first test. */
    outside: string
    /** What the user is told if the place has no coordinates: he can never be in range of it. */
    nowhere?: string
    withPhoto: boolean
    outWithPhoto?: boolean
    qiandaoPosition?: { addr?: string; time?: string }
    qiandaoPic: string
    lacks?: { baseData: boolean; record: boolean }
  }
  /** The visit is kept on the phone, and needs no network. */
  local?: boolean
  /** Nobody checks out here: the check-in is all that the visit needs. */
  endsAtCheckIn?: boolean
  units: ShownUnits
  checkIn?: { running: boolean; locked?: boolean }
  qiandao(): unknown
  stay?: MinimumStay
  out: { running?: boolean; secondsLeft?: number; run(): unknown }
  finished(): boolean
  readonly(): boolean
}
