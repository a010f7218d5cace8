import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { alert, busy, choose, notice, pick, showToastTop } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { locals, storedList } from '@/core/locals'
import { type Outgoing, onAccepted, outbox, sendFile, takeBack, waitingFor } from '@/core/outbox'
import { getAppSetting } from '@/core/settings'
import { files } from '@/plugins/files'
import { takePhoto, watermark } from '@/plugins/takePhoto'
import { onScopeDispose, reactive, ref } from 'vue'
import { photographUnits } from './checklist'
import type { CheckInTarget } from './target'
import { type ContentItem, patrolContents } from './visitRequests'

export interface UnitPhoto {
  /** Local address, or for a photo of the server its full one. */
  imageURI: string
  preview?: string
  path: ''
  /** 1 marks what it shows as abnormal; `contentId` then names the item of the patrol. */
  isdanger: 0 | 1
  /** The server's id, once it has the photo. */
  id?: string
  contentId?: string
  bxid?: string
  filedesc?: string
}
/** One part of a tower to be photographed, as the company's checklist names it. */
export interface PhotoUnit {
  label: string
  /** "-1" is the unit for feedback on problems, which is never required. */
  value: string
  required: string
  /** "1": may be photographed on the way to the tower. */
  beforeQiandao: string
  photoList: UnitPhoto[]
}

export interface UnitRules {
  /** Photos before the check-in are kept on the phone until the record exists. */
  beforeCheckIn: boolean
  /** Photos can be marked as abnormal. */
  marks: boolean
}

/** Photos taken before the check-in, by day and tower; kept here until the server has them. */
const keptKey = 'yupaizhaoList'
interface KeptDay {
  value: PhotoUnit[]
  time: string
  [towerId: string]: unknown
}

export function photoUnits(item: CheckInTarget, place: () => string | undefined, rules: UnitRules) {
  const units = ref<PhotoUnit[]>([])
  const quality = reactive({ full: locals.get('yuansuolue_params', '1') !== '2', rate: 100 as string | number })

  // ---- what is kept before the check-in ----
  const keptDays = () => storedList<KeptDay>(keptKey).filter(day => day.time === getNowDate())
  /** Writes the tower's units down as they are now; days gone by are dropped. */
  function keep() {
    const others = keptDays().filter(day => !day[item.id])
    const mine = units.value.filter(unit => unit.beforeQiandao === '1' && unit.photoList.length)
    const plain = mine.map(unit => ({ ...unit, photoList: unit.photoList.map(({ preview: _, ...photo }) => photo) }))
    locals.setObject(keptKey, plain.length ? [...others, { value: plain, time: getNowDate(), [item.id]: 1 }] : others)
  }

  /** Takes the units over, with what lies on the phone for them: kept before the check-in, or not yet uploaded. */
  async function load(from: PhotoUnit[]) {
    units.value = from
    const kept = item.opId ? [] : keptDays().flatMap(day => (day[item.id] ? day.value : []))
    for (const unit of kept) unitOf(unit.value)?.photoList.push(...unit.photoList)
    for (const entry of item.opId ? waitingFor(item.opId) : []) {
      unitOf(String(entry.fields.typeId))?.photoList.push({ imageURI: entry.file, path: '', isdanger: 0 })
    }
    for (const photo of allPhotos()) photo.preview ??= await files.preview(photo.imageURI).catch(() => '')
  }
  const unitOf = (value: string) => units.value.find(unit => unit.value === value)
  const allPhotos = () => units.value.flatMap(unit => unit.photoList)

  // ---- taking ----
  const bottom = (unit: PhotoUnit) => [`${item.towerName}(${unit.label})`, place() ?? '']
  async function add(unit: PhotoUnit, imageURI: string) {
    unit.photoList.push({ imageURI, path: '', isdanger: 0, preview: await files.preview(imageURI) })
    return unit.photoList.at(-1)!
  }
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

  /** The checklist camera over all units, several in one go. */
  async function gotoTakePhoto() {
    if (!item.opId) return mustCheckIn()
    const asked = units.value.filter(unit => unit.beforeQiandao !== '1')
    const shots = await withCamera(() => photographUnits(asked, bottom, quality.rate))
    const todo: Waiting[] = []
    for (const { code, filePath } of shots ?? []) {
      const unit = unitOf(code)
      if (unit) todo.push({ unit, photo: await add(unit, filePath), more: { newPzFlag: 1 } })
    }
    await send(todo)
  }
  /** One shot of one unit. */
  async function takePhotoForBefore(unit: PhotoUnit) {
    const early = !item.opId
    if (early && !(rules.beforeCheckIn && unit.beforeQiandao === '1')) return mustCheckIn()
    const file = await withCamera(() => takePhoto(watermark(...bottom(unit))))
    if (!file) return
    const photo = await add(unit, file)
    item.pztype = unit.value
    if (early) keep()
    else await send([{ unit, photo }])
  }

  // ---- sending ----
  interface Waiting {
    unit: PhotoUnit
    photo: UnitPhoto
    more?: Params
  }
  /** One after the other; one that fails stays on the phone, is shown as failed and can be sent again. */
  async function send(todo: Waiting[]) {
    if (!todo.length) return
    const failed = await busy('正在上传图片，请稍等...', todo.length * 60_000, async progress => {
      let lost = 0
      for (const [index, { unit, photo, more }] of todo.entries()) {
        progress.say(`正在上传第${index + 1}张图片(共${todo.length}张),请稍等...`)
        const fields = {
          type: 'olvu',
          userid: context.user.id,
          groupid: context.user.office?.id,
          opid: item.opId,
          towerId: item.id,
          typeId: unit.value,
          ...more,
        }
        const what = { file: photo.imageURI, url: '/image/uploadImageForNewURL', owner: item.opId!, fields }
        await sendFile(what).catch(() => lost++)
      }
      return lost
    })
    if (!failed) return showToastTop('巡视图片上传成功')
    await alert('巡视', '网络不稳定，请重新上传!')
  }
  /** After the check-in the photos taken on the way go to the record that now exists. */
  async function uploadPicForBeforeQianDao() {
    const early = units.value.filter(unit => unit.beforeQiandao === '1')
    const todo = early.flatMap(unit =>
      unit.photoList
        .filter(photo => !photo.id)
        .map(photo => {
          const { contentId, isdanger, bxid, filedesc } = photo
          return { unit, photo, more: { contentId, isdanger, bxid, filedesc } }
        }),
    )
    await send(todo)
    // what did not go up waits in the outbox now
    locals.setObject(
      keptKey,
      keptDays().filter(day => !day[item.id]),
    )
  }
  const entryOf = (photo: UnitPhoto): Outgoing | undefined =>
    outbox.entries.find(entry => entry.file === photo.imageURI)
  onScopeDispose(
    onAccepted((entry, answer) => {
      const photo = allPhotos().find(one => one.imageURI === entry.file)
      if (photo) photo.id = String(answer?.id ?? answer)
    }),
  )

  // ---- what can be done with a photo ----
  /** The sheet of a photo: mark it, or delete it. A finished patrol is not changed any more. */
  async function closeBox(value: string, photo: UnitPhoto) {
    if (String(item.opstatus) === '2') return
    const buttons = [...(rules.marks ? ['异常', '正常'] : []), '删除图片']
    const chosen =
      buttons[
        (await choose(
          '操作',
          buttons.map(text => ({ text })),
        )) ?? -1
      ]
    if (chosen === '删除图片') return remove(unitOf(value)!, photo)
    if (chosen) await chuliDanger(photo, chosen === '异常' ? 1 : 0)
  }
  async function remove(unit: PhotoUnit, photo: UnitPhoto) {
    unit.photoList = unit.photoList.filter(other => other.imageURI !== photo.imageURI)
    const waits = !photo.id
    if (waits) await takeBack(photo.imageURI)
    if (!item.opId) keep()
    if (!waits) {
      const filepath = photo.imageURI.slice(photo.imageURI.lastIndexOf('/'))
      await http({ method: 'get', url: '/xunshi/deletePic', params: { opid: item.opId, filepath, id: photo.id } })
    }
    showToastTop('删除图片成功！')
  }
  async function chuliDanger(photo: UnitPhoto, isdanger: 0 | 1) {
    let found: ContentItem | undefined
    if (isdanger) {
      found = await pick('选择异常内容', await patrolContents(), content => content.name)
      if (!found) return
    }
    const filedesc = isdanger ? '异常' : '正常'
    const marks = { isdanger, filedesc, contentId: found?.id, bxid: found?.bxid }
    if (item.opId && photo.id) {
      const name = photo.imageURI
        .split('/')
        .pop()!
        .replace(/\.\w+$/, '')
      const params = { opid: item.opId, filepath: `${context.user.id}/${name}`, ...marks }
      const answer = await http<string>({ method: 'get', url: '/xunshi/changDanger', params })
      if (String(answer.t) !== '1') return showToastTop('标记失败！')
    } else if (item.opId) {
      return showToastTop('图片上传后才能标记')
    }
    Object.assign(photo, marks)
    if (!item.opId) keep()
    showToastTop('标记成功！')
  }

  /** Full-size photos, or thumbnails of the compression that the server's setting names. */
  async function changeFblAction() {
    quality.full = !quality.full
    locals.set('yuansuolue_params', quality.full ? '1' : '2')
    void notice(`您现在选择上传的是${quality.full ? '原图' : '缩略图'}哦`, 1000)
    await readRate()
  }
  async function readRate() {
    if (quality.full) return void (quality.rate = 100)
    const setting = await getAppSetting('yuansuolue_flag')
    if (setting?.value && setting.remarks) quality.rate = setting.remarks
  }
  if (!quality.full) void readRate()

  return reactive({
    units,
    quality,
    load,
    gotoTakePhoto,
    takePhotoForBefore,
    closeBox,
    changeFblAction,
    uploadPicForBeforeQianDao,
    state: (photo: UnitPhoto) => entryOf(photo)?.state,
    /** The first unit that must have a photo and has none. */
    lacking: () => units.value.find(unit => unit.value !== '-1' && unit.required === '1' && !unit.photoList.length),
    /** Photos that name an abnormal item: the server turns each into a risk record. */
    abnormal: () => allPhotos().filter(photo => photo.contentId).length,
  })
}
export type PhotoUnitsOf = ReturnType<typeof photoUnits>
