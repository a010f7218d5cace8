import { alert, once, pick, showToastTop } from '@/core/feedback'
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
import { photographUnits } from '@/domain/visit/checklist'
import { filmClip } from '@/domain/visit/clip'
import { earlyPhotos } from '@/domain/visit/earlyPhotos'
import type { Marks } from '@/domain/visit/keptVisit'
import type { PhotoUnit, UnitPhoto } from '@/domain/visit/photoUnits'
import type { VisitUnit } from '@/domain/visit/unitList'
import type { Watermark } from '@/plugins/camera'
import { previewOf } from '@/plugins/files'
import { computed, reactive } from 'vue'
import { oneAtATime } from './oneAtATime'

export interface PhotoRules {
  /** The photo units; nothing where no visit can be made, and the user has been told. */
  units(): Promise<VisitUnit[] | undefined>
  /** The camera of a single photo, and what stands in its watermark. */
  camera(mark: Watermark): Promise<string | undefined>
  bottom(unit: VisitUnit): string
  /** The camera may not answer when it is closed: after so many milliseconds it can be opened again. */
  cameraFreeAfter?: number
  /** What the row of a unit's photo has of its own. */
  columns(unit: Pick<VisitUnit, 'label'>): Partial<VisitFile>
  /** Photos are taken on the way, and marked as abnormal or normal. */
  early: boolean
  marks: boolean
}
interface Place {
  towerId: string
  /** The tower's name in the checklist camera. */
  name: string
  opid(): string | undefined
  /** Nothing can be marked or deleted any more. */
  sealed(): boolean
}

interface Photo extends UnitPhoto {
  filepath: string
  typeId: string
  fromChecklist?: boolean
  /** It is in the database: not yet before the check-in, nor when the phone was full. */
  saved?: boolean
}
export interface Clip {
  fileURI: string
  fileName?: string
  picPath?: string
  preview: string
  poster: string
}
export const mustCheckIn = () => alert('巡视', '请先签到！')

/** The photos and clips of a visit that is kept on the phone. Each is written down as soon as it is taken. */
export function visitPhotos(place: Place, rules: PhotoRules) {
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
  async function showPictures() {
    for (const photo of state.photos) photo.preview ??= await previewOf(photo.filepath)
  }
  async function showClip({ filepath = '', fileid, sltid }: Partial<VisitFile>) {
    const [preview, poster] = await Promise.all([previewOf(filepath), previewOf(sltid)])
    state.clips.push({ fileURI: filepath, fileName: fileid, picPath: sltid, preview, poster })
  }

  // ---- opening ----
  /** `rows` are the files of the visit, where there is one. False when there is nothing to photograph. */
  async function load(rows?: VisitFile[]) {
    const asked = await rules.units()
    if (!asked) return false
    state.asked = asked
    state.photos = rows ? rows.filter(row => row.fileremarkname === 'Tamsel').map(fromRow) : await takenOnTheWay()
    state.clips = []
    for (const row of rows ?? []) if (row.type === fileTypes.clip) await showClip(row)
    await showPictures()
    return true
  }
  const fromRow = ({ type_id = '', filepath = '', isdanger, buiid, filedesc }: VisitFile) =>
    newPhoto(type_id, filepath, { isdanger: isdanger === '1' ? 1 : 0, contentId: buiid, filedesc, saved: true })
  async function takenOnTheWay() {
    const photos = (rules.early ? early.units() : []).flatMap(({ value, photoList }) =>
      unitOf(String(value)) ? photoList.map(photo => newPhoto(String(value), photo.imageURI, photo)) : [],
    )
    if (!photos.length) return []
    // a check-in may have stored some of them just before the client was closed
    const rows = await visitFiles.all({ filepath: photos.map(photo => photo.filepath) })
    const stored = new Set(rows.map(row => row.filepath))
    // a unit that the configuration names twice has kept its photos twice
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
  /** Gives `write` the photos that have no row yet. One writing follows the other, so that no photo gets two rows. */
  function writeWith<T>(write: (rows: NewVisitFile[]) => Promise<T>) {
    const done = writing.then(async () => {
      const photos = state.photos.filter(photo => !photo.saved)
      const result = await write(photos.map(rowOf))
      for (const photo of photos) photo.saved = true
      return result
    })
    writing = done.catch(() => {})
    return done
  }
  const save = () => writeWith(async rows => rows.length && addVisitFiles(place.opid()!, rows))
  async function add(photos: Photo[]) {
    state.photos.push(...photos)
    try {
      if (place.opid()) await save()
      else early.keep(units.value)
    } finally {
      await showPictures()
    }
  }
  /** The check-in takes along what was photographed on the way. */
  async function handOver<T>(checkIn: (rows: NewVisitFile[]) => Promise<T>) {
    const visit = await writeWith(checkIn)
    if (rules.early && state.photos.length) early.forget()
    return visit
  }

  // ---- taking ----
  const mayTake = (unit: VisitUnit) => !!place.opid() || unit.beforeQiandao === '1'
  const onePartTakePhoto = oneAtATime(async (unit: PhotoUnit) => {
    if (!mayTake(unit)) return void mustCheckIn()
    const file = await rules.camera(watermark(rules.bottom(unit)))
    if (file) await add([newPhoto(unit.value, file)])
  }, rules.cameraFreeAfter)
  const morePartTakePhoto = once(async () => {
    if (!place.opid()) return void mustCheckIn()
    const asked = state.asked.filter(unit => unit.beforeQiandao !== '1')
    const shots = await photographUnits(asked, unit => [`${place.name}(${unit.label})`]).catch(() => [])
    const known = shots.filter(shot => unitOf(shot.code))
    await add(known.map(({ code, filePath }) => newPhoto(code, filePath, { fromChecklist: true })))
  })
  const video = once(async () => {
    const opid = place.opid()
    if (!opid) return void mustCheckIn()
    const clip = await filmClip().catch(() => undefined)
    if (!clip) return
    await addVisitFiles(opid, [clipFile(clip)])
    await showClip(clipFile(clip))
  })

  // ---- what can be done with a photo ----
  const askAbout = (buttons: string[]) => (place.sealed() ? undefined : pick('操作', buttons, text => text))
  async function closeBox(_value: string, shown: UnitPhoto) {
    const chosen = await askAbout([...(rules.marks ? ['异常', '正常'] : []), '删除图片'])
    await writing
    if (chosen === '删除图片') await remove(photoOf(shown))
    if (chosen === '正常') await mark(photoOf(shown), { isdanger: 0 })
    if (chosen === '异常') await markAbnormal(photoOf(shown))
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
    if (!(await askAbout(['删除图片']))) return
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
    Object.assign(photo, { isdanger, contentId, bxid, filedesc })
    if (!opid) early.keep(units.value)
  }

  return reactive({
    units,
    clips: computed(() => state.clips),
    sealed: computed(place.sealed),
    load,
    save,
    handOver,
    mayTake,
    takePhotoForBefore: onePartTakePhoto,
    gotoTakePhoto: morePartTakePhoto,
    video,
    closeBox,
    removeClip,
    state(photo: UnitPhoto) {
      if (photoOf(photo).saved) return
      return place.opid() ? 'unsaved' : 'early'
    },
  })
}
