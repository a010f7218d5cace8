import { alert, once, pick, showToastTop } from '@/core/feedback'
import { previewsOfScreen } from '@/core/previews'
import { watermark } from '@/core/watermark'
import { patrolContents } from '@/domain/baseData/baseData'
import {
  addVisitFiles,
  clipFile,
  fileTypes,
  markVisitPhoto,
  type NewVisitFile,
  removeVisitPhoto,
  type VisitFile,
  visitFiles,
} from '@/domain/local/visits'
import { goesOnWithRound, photographUnits } from '@/domain/visit/checklist'
import { filmClip } from '@/domain/visit/clip'
import { earlyPhotos } from '@/domain/visit/earlyPhotos'
import type { Marks } from '@/domain/visit/keptVisit'
import type { PhotoUnit, UnitPhoto } from '@/domain/visit/photoUnits'
import { isOnTheWay, type VisitUnit } from '@/domain/visit/unitList'
import type { Watermark } from '@/plugins/camera'
import { previewOf } from '@/plugins/files'
import { computed, reactive } from 'vue'
import { oneAtATime } from './oneAtATime'

/** How a page without signal photographs. */
export interface PhotoRules {
  /** The units to be photographed; nothing where no visit can be made, and the user has been told. */
  units(): Promise<VisitUnit[] | undefined>
  /** Takes a single photo, and returns its file. */
  camera(mark: Watermark): Promise<string | undefined>
  /** What the watermark says at the foot of a unit's photo. */
  watermarkText(unit: VisitUnit): string
  /** Some phones do not tell that the camera was closed: after so many milliseconds it can be opened again anyway. */
  cameraFreeAfter?: number
  /** The columns that this page adds to the row of a unit's photo. */
  columns(unit: Pick<VisitUnit, 'label'>): Partial<VisitFile>
  /** Some units can be photographed on the way, before the check-in. */
  takesEarly: boolean
  /** Photos can be marked as abnormal or normal. */
  marks: boolean
}
interface Place {
  towerId: string
  /** The tower's name in the checklist camera. */
  name: string
  /** The visit's id; none before the check-in. */
  opid(): string | undefined
  /** Photos can no longer be marked or deleted. */
  sealed(): boolean
}

interface Photo extends UnitPhoto {
  filepath: string
  typeId: string
  fromChecklist?: boolean
  /** Its row is in the database. A photo has none before the check-in, or when the phone was too full to write it. */
  saved?: boolean
}
export interface Clip {
  fileURI: string
  fileName?: string
  picPath?: string
  preview: string
  poster: string
}
/** The photos of units carry this name in the database; those of the check-in and the check-out have their own. */
const isOfUnit = (row: VisitFile) => row.fileremarkname === 'Tamsel'

export const mustCheckIn = () => alert('巡视', '请先签到！')

/** The photos and clips of a visit that is kept on the phone. Each is written down as soon as it is taken. */
export function visitPhotos(place: Place, rules: PhotoRules) {
  /** `asked` are the units to be photographed. */
  const state = reactive({ asked: [] as VisitUnit[], photos: [] as Photo[], clips: [] as Clip[] })
  const units = computed(() =>
    state.asked.map(unit => ({ ...unit, photoList: state.photos.filter(photo => photo.typeId === unit.value) })),
  )
  const early = earlyPhotos(place.towerId)
  const unitOf = (value: string) => state.asked.find(unit => unit.value === value)
  const photoOf = ({ imageURI }: UnitPhoto) => state.photos.find(photo => photo.imageURI === imageURI)!
  const newPhoto = (typeId: string, filepath: string, more: Partial<Photo> = {}): Photo => ({
    isdanger: 0,
    ...more,
    typeId,
    filepath,
    imageURI: filepath,
    path: '',
  })
  const held = previewsOfScreen()
  async function showPictures() {
    for (const photo of state.photos) photo.preview ??= held(await previewOf(photo.filepath))
  }
  async function showClip({ filepath = '', fileid, sltid }: Partial<VisitFile>) {
    const [preview, poster] = (await Promise.all([previewOf(filepath), previewOf(sltid)])).map(held)
    state.clips.push({ fileURI: filepath, fileName: fileid, picPath: sltid, preview, poster })
  }

  // ---- opening ----
  /**
   * Shows the units with their photos: those of the visit (`rows`), or before the check-in those taken on the way.
   * False where no visit can be made.
   */
  async function load(rows?: VisitFile[]) {
    const asked = await rules.units()
    if (!asked) return false
    state.asked = asked
    state.photos = rows ? rows.filter(isOfUnit).map(fromRow) : await takenOnTheWay()
    state.clips = []
    const clips = (rows ?? []).filter(row => row.type === fileTypes.clip)
    for (const clip of clips) await showClip(clip)
    await showPictures()
    void goOnWithRound()
    return true
  }
  const fromRow = ({ type_id = '', filepath = '', isdanger, buiid, filedesc }: VisitFile) =>
    newPhoto(type_id, filepath, { isdanger: isdanger === '1' ? 1 : 0, contentId: buiid, filedesc, saved: true })
  async function takenOnTheWay() {
    if (!rules.takesEarly) return []
    const photos = early
      .units()
      .filter(({ value }) => unitOf(String(value)))
      .flatMap(({ value, photoList }) => photoList.map(photo => newPhoto(String(value), photo.imageURI, photo)))
    if (!photos.length) return []
    // a check-in may have stored some of them just before the client was closed
    const rows = await visitFiles.all({ filepath: photos.map(photo => photo.filepath) })
    const stored = new Set(rows.map(row => row.filepath))
    // where the configuration lists a unit twice, its photos were kept under both
    const byFile = new Map(photos.map(photo => [photo.filepath, photo]))
    return [...byFile.values()].filter(({ filepath }) => !stored.has(filepath))
  }

  // ---- writing ----
  function rowOf({ filepath, typeId, fromChecklist, isdanger, filedesc = '', contentId }: Photo): NewVisitFile {
    const marks = isdanger ? { isdanger: '1', filedesc, buiid: contentId } : { isdanger: '0' }
    return {
      filepath,
      type_id: typeId,
      tableid: fromChecklist ? '1' : '0',
      ...rules.columns(unitOf(typeId)!),
      ...marks,
    }
  }
  let writing: Promise<unknown> = Promise.resolve()
  /** Has `write` store the photos that have no row yet. Each call waits for the one before: no photo gets two rows. */
  function writeUnsaved<T>(write: (rows: NewVisitFile[]) => Promise<T>) {
    const done = writing.then(async () => {
      const photos = state.photos.filter(photo => !photo.saved)
      const result = await write(photos.map(rowOf))
      for (const photo of photos) photo.saved = true
      return result
    })
    writing = done.catch(() => {})
    return done
  }
  const save = () =>
    writeUnsaved(async rows => {
      if (rows.length) await addVisitFiles(place.opid()!, rows)
    })
  async function add(photos: Photo[]) {
    state.photos.push(...photos)
    try {
      if (place.opid()) await save()
      else early.keep(units.value)
    } finally {
      await showPictures()
    }
  }
  /** Runs the check-in, which also writes the photos that were taken on the way. */
  async function withEarlyPhotos<T>(checkIn: (rows: NewVisitFile[]) => Promise<T>) {
    const visit = await writeUnsaved(checkIn)
    if (rules.takesEarly && state.photos.length) early.forget()
    return visit
  }

  // ---- taking ----
  const mayTake = (unit: VisitUnit) => !!place.opid() || isOnTheWay(unit)
  /** One photo of one unit. */
  const takeUnitPhoto = oneAtATime(async (unit: PhotoUnit) => {
    if (!mayTake(unit)) return void mustCheckIn()
    const file = await rules.camera(watermark(rules.watermarkText(unit)))
    if (file) await add([newPhoto(unit.value, file)])
  }, rules.cameraFreeAfter)
  const unitsAtTower = () => state.asked.filter(unit => !isOnTheWay(unit))
  /** The checklist camera: all units at the tower, in one go. */
  const gotoTakePhoto = once(async () => {
    if (!place.opid()) return void mustCheckIn()
    const shots = await photographUnits(place.name, unitsAtTower()).catch(() => [])
    const ofUnits = shots.filter(shot => unitOf(shot.code))
    await add(ofUnits.map(({ code, filePath }) => newPhoto(code, filePath, { fromChecklist: true })))
  })
  const isUnderWay = () => !!place.opid() && !place.sealed()
  const goOnWithRound = goesOnWithRound(
    () => (isUnderWay() && unitsAtTower().length ? [{ towerName: place.name }] : []),
    gotoTakePhoto,
  )
  const video = once(async () => {
    const opid = place.opid()
    if (!opid) return void mustCheckIn()
    const clip = await filmClip().catch(() => undefined)
    if (!clip) return
    await addVisitFiles(opid, [clipFile(clip)])
    await showClip(clipFile(clip))
  })

  // ---- what can be done with a photo ----
  const chooseAction = (actions: string[]) => (place.sealed() ? undefined : pick('操作', actions, text => text))
  /**
   * Asks what to do with a photo that was tapped, and does it. The page also names the photo's unit, which only the
   * visit with signal needs.
   */
  async function openPhotoMenu(_unit: string, tapped: UnitPhoto) {
    const action = await chooseAction([...(rules.marks ? ['异常', '正常'] : []), '删除图片'])
    // a photo that has just been taken may not have its row yet
    await writing
    if (action === '删除图片') await remove(photoOf(tapped))
    if (action === '正常') await mark(photoOf(tapped), { isdanger: 0 })
    if (action === '异常') await markAbnormal(photoOf(tapped))
  }
  async function removeRow(file: string) {
    await removeVisitPhoto(place.opid()!, file)
    showToastTop('删除图片成功！')
  }
  async function remove(photo: Photo) {
    if (place.opid()) await removeRow(photo.filepath)
    state.photos = state.photos.filter(other => other !== photo)
    if (!place.opid()) early.keep(units.value)
  }
  async function removeClip(clip: Clip) {
    if (!(await chooseAction(['删除图片']))) return
    await removeRow(clip.fileURI)
    state.clips = state.clips.filter(other => other !== clip)
  }
  async function markAbnormal(photo: Photo) {
    const contents = await patrolContents()
    if (!contents.length) return showToastTop('未下载巡视内容，无法标记异常，请通过"上报"记录')
    const content = await pick('选择异常内容', contents, ({ name }) => name ?? '')
    if (content) await mark(photo, { isdanger: 1, contentId: content.id, bxid: content.bxid, filedesc: content.name })
  }
  async function mark(photo: Photo, { isdanger, contentId, bxid, filedesc }: Marks) {
    const opid = place.opid()
    if (opid) await markVisitPhoto(opid, photo.filepath, isdanger ? { filedesc, buiid: contentId } : undefined)
    // the rows of a visit have no `bxid`: it is for a photo taken on the way, which a visit with signal may send
    Object.assign(photo, { isdanger, contentId, bxid, filedesc })
    if (!opid) early.keep(units.value)
  }

  return reactive({
    units,
    clips: computed(() => state.clips),
    sealed: computed(place.sealed),
    load,
    save,
    withEarlyPhotos,
    mayTake,
    takeUnitPhoto,
    gotoTakePhoto,
    /** For the check-out: offers once more to go on with a round of photos that was broken off. */
    finishRound: goOnWithRound.atEnd,
    video,
    openPhotoMenu,
    removeClip,
    /** Why the photo is not in the visit yet: "early" before the check-in, "unsaved" when it could not be written. */
    state(photo: UnitPhoto) {
      if (photoOf(photo).saved) return
      return place.opid() ? 'unsaved' : 'early'
    },
  })
}
