import { context } from '@/core/context'
import { alert, busy, showToastTop } from '@/core/feedback'
import type { Params } from '@/core/http'
import { keepFile, onAccepted, onRefusedDeleted, outbox, sendWaiting, waitingFor, writeOutbox } from '@/core/outbox'
import { previewsOfScreen } from '@/core/previews'
import { idIn, isAddressOf } from '@/core/upload'
import { onServer } from '@/kit/record/storedFiles'
import { previewOf } from '@/plugins/files'
import { watermark } from '@/core/watermark'
import { takePhoto, takePicture } from '@/plugins/camera'
import { onScopeDispose, reactive, ref } from 'vue'
import { goesOnWithRound, photographUnits } from './checklist'
import { earlyPhotos } from './earlyPhotos'
import { keptVisit, photoIn } from './keptVisit'
import { type ActionRules, photoActions } from './photoActions'
import { type CheckInTarget, isColleagues, isFinished } from './target'
import { type RecordFile, unitPhoto, whyPhotosWait } from './requests'
import { isOnTheWay, isRequired, type PhotoUnit, type UnitPhoto, type VisitUnit } from './unitList'

export type { PhotoUnit, UnitPhoto } from './unitList'

/** How a page takes and sends the photos of a visit, and what can be done with them. */
export interface PhotoParts extends ActionRules {
  /** Some units can be photographed before the check-in. Their photos stay on the phone until the record exists. */
  beforeCheckIn?: boolean
  /**
   * For a page on which the user chooses between full size and thumbnails: `rate` is the quality of the checklist
   * camera, and the app's own camera takes single photos. Without `quality` the phone's plain camera does.
   */
  quality?: { rate: string | number }
  /** Each photo goes up with the name of its unit. */
  named?: boolean
}

/** The server may also have a mark that got no answer. */
const isAbnormal = ({ contentId, unsure }: UnitPhoto) => !!(contentId || unsure?.contentId)

/** The value of the unit for feedback on problems, which is never required. */
const feedbackUnit = '-1'

/**
 * The units of a tower that are photographed on a visit, with their photos. `whenLoaded` waits until the visit has its
 * units, and returns false where they cannot be had.
 */
export function photoUnits(
  item: CheckInTarget,
  address: () => string | undefined,
  rules: PhotoParts,
  whenLoaded: () => Promise<boolean>,
) {
  const units = ref<PhotoUnit[]>([])
  const early = earlyPhotos(item.id)
  const unitOf = (value: string) => units.value.find(unit => unit.value === value)
  const unitsAtTower = () => units.value.filter(unit => !isOnTheWay(unit))
  const allPhotos = () => units.value.flatMap(unit => unit.photoList)
  const entryOf = (photo: Pick<UnitPhoto, 'imageURI'>) => outbox.entries.find(entry => entry.file === photo.imageURI)

  /** What the phone remembers of the visit: no server says which unit a photo shows. */
  const kept = () => keptVisit(item.opId!)
  /** Photos of the record that this phone can put to no unit: taken on another one, or its notes are gone. */
  const others = ref<RecordFile[]>([])

  /** Shows these units with their photos; `stored` are the photos that the server has of the record. */
  async function load(visitUnits: VisitUnit[], stored: RecordFile[] = []) {
    units.value = visitUnits.map(unit => ({ ...unit, photoList: [] }))
    if (item.opId) restore(stored)
    else showEarly()
    await loadPreviews()
    void goOnWithRound()
  }
  const held = previewsOfScreen()
  async function loadPreviews() {
    for (const photo of allPhotos()) photo.preview ??= held(await previewOf(photo.imageURI))
  }
  function showEarly() {
    for (const unit of early.units()) unitOf(unit.value)?.photoList.push(...unit.photoList)
  }
  function restore(stored: RecordFile[]) {
    // photos taken before the check-in go only into the user's own patrol, and only until it is finished
    if (!isFinished(item) && !isColleagues(item)) handOver()
    // notes again which unit each waiting photo shows: the check-out deletes these notes, and a phone that was full
    // could not write them
    for (const entry of waitingFor(item.opId!)) kept().notePhoto(photoIn(entry))
    const unmatched = new Set(stored)
    for (const { typeId, ...photo } of kept().read().photos) {
      const file = stored.find(
        ({ fileid, filepath }) => String(fileid) === photo.id || isAddressOf(photo.imageURI, filepath),
      )
      const unit = unitOf(typeId)
      const isWaiting = !!entryOf(photo)
      const hasArrived = !!photo.id || !!file
      // a photo that neither waits nor is known to have arrived does not count for its unit
      if (!unit || !(isWaiting || hasArrived)) continue
      if (file) unmatched.delete(file)
      if (photo.isDeleted) continue
      const fromServer = isWaiting ? {} : { id: photo.id ?? file?.fileid, preview: onServer(file?.filepath) }
      unit.photoList.push({ ...photo, path: '', ...fromServer })
    }
    others.value = [...unmatched]
  }

  // ---- taking ----
  /** The lines at the foot of a photo. */
  const bottom = (unit: PhotoUnit) => [`${item.towerName}(${unit.label})`, address() ?? '']
  const add = (unit: PhotoUnit, imageURI: string) => unit.photoList.push({ imageURI, path: '', isdanger: 0 })
  const mayTake = (unit: PhotoUnit) => !!item.opId || (!!rules.beforeCheckIn && isOnTheWay(unit))
  const mustCheckIn = () => alert('巡视', '请先签到再进行操作')
  let cameraOpen = false
  async function withCamera<T>(work: () => Promise<T>) {
    if (cameraOpen) return
    cameraOpen = true
    try {
      return await work()
    } finally {
      cameraOpen = false
    }
  }

  async function photograph() {
    // on a weak signal the button is there before the units are
    if (!units.value.length && !(await whenLoaded())) return undefined
    const atTower = unitsAtTower()
    if (!atTower.length) return void showToastTop('没有需要拍照的部位')
    return photographUnits(item.towerName ?? '', atTower, address() ?? '', { quality: rules.quality?.rate })
  }
  /** The checklist camera, several units in one go. Those that can be seen on the way are photographed one by one. */
  async function gotoTakePhoto() {
    if (!item.opId) return mustCheckIn()
    const shots = await withCamera(photograph)
    if (!shots) return
    const photos = shots.flatMap(({ code, filePath }) => {
      const unit = unitOf(code)
      return unit ? [{ unit, filePath }] : []
    })
    // all are written down before the first is sent: closing the page loses none
    const fromChecklist = { newPzFlag: 1 }
    for (const { unit, filePath } of photos) {
      write(unit, filePath, fromChecklist)
      add(unit, filePath)
    }
    await loadPreviews()
    await send()
  }
  const isUnderWay = () => !!item.opId && !isFinished(item) && !isColleagues(item)
  const goOnWithRound = goesOnWithRound(
    () => (isUnderWay() && !cameraOpen && unitsAtTower().length ? [item] : []),
    gotoTakePhoto,
  )
  /** One photo of one unit, before the check-in or after it. */
  async function takeUnitPhoto(unit: PhotoUnit) {
    if (!mayTake(unit)) return mustCheckIn()
    const mark = watermark(...bottom(unit))
    const file = await withCamera(() => (rules.quality ? takePhoto(mark) : takePicture(context.photo.options, mark)))
    if (!file) return
    item.pztype = unit.value
    // a check-in may have come through while the camera was open, and replaced the units
    add(unitOf(unit.value) ?? unit, file)
    // written down before anything is awaited: a check-in that comes through from here on finds the photo, and sends it
    const hasRecord = !!item.opId
    if (hasRecord) write(unit, file)
    else early.keep(units.value)
    await loadPreviews()
    if (hasRecord) await send({ single: true })
  }

  // ---- sending ----
  /** Hands a photo to the outbox, and notes which unit it shows. */
  function write(unit: Pick<PhotoUnit, 'value' | 'label'>, file: string, more: Params = {}) {
    const fields = { towerId: item.id, ...more, ...(rules.named && { filedesc: unit.label }) }
    const entry = keepFile(unitPhoto(item, unit.value, file, fields))
    kept().notePhoto(photoIn(entry))
  }
  /** Puts the photos that were taken before the check-in into the record that exists now. */
  function handOver() {
    for (const unit of early.units()) {
      for (const { imageURI, isdanger, contentId, bxid, filedesc } of unit.photoList) {
        write(unit, imageURI, { isdanger, contentId, bxid, filedesc })
      }
    }
    void writeOutbox().then(isSafe => {
      if (isSafe) early.forget()
    })
  }
  /**
   * Sends the record's photos one after the other, also those behind one that fails. What has failed stays on the
   * phone, and can be sent again. `single`: the user has just taken one photo.
   */
  async function send({ single = false } = {}) {
    const total = waitingFor(item.opId!).length
    if (!total) return
    let number = 0
    const stop = new AbortController()
    const step = () => `正在上传第${++number}张图片(共${total}张),请稍等...`
    const left = await busy(
      '正在上传图片，请稍等...',
      ({ say }) => sendWaiting(item.opId, { signal: stop.signal, step: () => say(step()), tryEach: true }),
      () => stop.abort(),
    )
    // a `simple` page says less: nothing of a single photo that has arrived, and only a toast when several have failed
    // without a reason of their own
    if (!left) {
      // on a full phone `handOver` has left the early photos in their store: the next visit would send them again
      if (early.units().length) early.forget()
      const isSilent = rules.simple && single
      if (!isSilent) showToastTop('巡视图片上传成功')
      return
    }
    if (stop.signal.aborted) return
    const hasReason = waitingFor(item.opId!).some(entry => entry.reason)
    if (rules.simple && !single && !hasReason) return showToastTop('网络不稳定，上传失败')
    await alert('巡视', whyPhotosWait(item.opId!))
  }
  /** Sends the photos that were taken before the check-in. */
  async function uploadPicForBeforeQianDao() {
    // `load` hands them over to the record that exists now. If that was begun earlier, it also shows the photos that
    // this phone has noted for it
    await load(units.value)
    await send()
  }
  onScopeDispose(
    onAccepted((entry, answer) => {
      const photo = allPhotos().find(({ imageURI }) => imageURI === entry.file)
      if (photo) photo.id = idIn(answer)
    }),
  )
  // a refused photo that the user has deleted no longer counts for its unit
  onScopeDispose(
    onRefusedDeleted(({ file }) => {
      for (const unit of units.value) unit.photoList = unit.photoList.filter(({ imageURI }) => imageURI !== file)
    }),
  )

  const actions = photoActions(item, rules, { unitOf, keepEarly: () => early.keep(units.value) })
  return reactive({
    units,
    others,
    beforeCheckIn: rules.beforeCheckIn,
    load,
    gotoTakePhoto,
    takeUnitPhoto,
    /** For the check-out: offers once more to go on with a round of photos that was broken off. */
    finishRound: goOnWithRound.atEnd,
    /** Whether a unit can be photographed now: before the check-in only those that can be seen on the way. */
    mayTake,
    /** Asks what to do with a photo, and does it. */
    openPhotoMenu: actions.openPhotoMenu,
    confirmPhotos: () => actions.confirmPhotos(units.value),
    uploadPicForBeforeQianDao,
    /** Where a photo is on its way to the server; "early": it waits for the check-in. */
    state: (photo: UnitPhoto) => entryOf(photo)?.state ?? (item.opId ? undefined : 'early'),
    /** The first unit that must have a photo and has none. */
    lacking: () => units.value.find(unit => unit.value !== feedbackUnit && isRequired(unit) && !unit.photoList.length),
    /** The photos that name something abnormal: the server turns each into a risk record. */
    abnormal: () =>
      units.value.flatMap(({ label, photoList }) =>
        photoList.filter(isAbnormal).map(({ imageURI }) => ({ label, imageURI })),
      ),
  })
}
