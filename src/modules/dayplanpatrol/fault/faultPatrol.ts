import { getNowFormatDate } from '@/core/dates'
import { alert, toast } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { isAddressOf } from '@/core/upload'
import { recordDraft, repeatable } from '@/kit/saving'
import { bare, type Field, gaps, keepsFirst, passes, renew, renewsFormAsShown, sortedJson } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { onPhone, type Photo, photoList } from '@/kit/photos'
import { pickMany } from '@/kit/pick/pickRows'
import { foundCodes, isFound } from './assumed'
import { type FaultParams, storeOf } from './faultPatrolDetail'
import { placeNamed, stretch } from './orderLook'
import { type Findings, isSubmitted, type Patrol, photoName, type Place, type SaveType, searchDraft } from './records'
import { type LineTower, sections, sectionText, towerString } from './sections'

export const nowToTheMinute = () => getNowFormatDate().slice(0, 16)
const nowhere: Place = { towers: [], towerNoStr: '' }

const findings = ({ order, place }: Patrol, opened: string): Findings => ({
  ...place,
  // "1": found, until the user says otherwise
  faultFound: String(order.faultFound ?? '') || '1',
  spotWeather: order.spotWeather ?? '',
  profile: order.profile ?? '',
  startTimeStr: order.startTimeStr || opened,
})

const textFields: Field<Findings>[] = [
  { key: 'spotWeather', label: '现场天气', required: true, missing: '请填写现场天气情况！' },
  { key: 'profile', label: '排查情况', type: 'area', required: true, missing: '请填写排查情况简述！' },
]

/** The form on which the search for a fault is recorded, with or without signal. */
export function faultPatrolCtrl(params: FaultParams) {
  const store = storeOf(params)
  const opened = nowToTheMinute()
  let saved: Patrol = { order: params.item, place: nowhere, photos: [] }

  const draft = recordDraft({
    fresh: () => findings(saved, opened),
    madeByForm: ['startTimeStr'],
    fields: () => fields,
    photos: () => photoList({ to: onPhone(store.photos), gallery: false, caption: photoName }),
  })
  const { photos } = draft
  keepsFirst(draft, 'startTimeStr')

  /** The answer to the photo's upload got lost, but the server lists its file. */
  const isStored = ({ unsure, file }: Photo) =>
    unsure && saved.photos.some(photo => 'preview' in photo && isAddressOf(file, photo.preview))

  // the form opens only when the saved findings are known: else its blanks would be saved over them
  const state = loadOnce(async () => {
    saved = await store.load()
    draft.open(searchDraft(params.item.id, params.offline))
    await draft.ready()
    // a save that broke off may have sent photos of the draft: they are among the stored ones now
    photos.photos = photos.photos.filter(photo => !photo.sent)
    for (const photo of photos.photos.filter(isStored)) {
      // its file stays on the server: without `unsure` only the phone's copy is deleted
      photo.unsure = false
      await photos.drop(photo)
    }
    // its answer got lost, but the search has arrived. Some servers trim a text
    const texts = ({ faultFound, spotWeather, profile, towers }: Findings) =>
      sortedJson([faultFound, bare(spotWeather), bare(profile), towerString(towers)])
    const isThere = texts(draft.form) === texts(findings(saved, opened)) && !photos.fresh().length
    if (draft.resumed && isThere) await draft.discard()
    await photos.showStored(saved.photos)
  })

  async function chooseTower({ towers: chosen, faultFound }: Findings) {
    let listed: LineTower[] = []
    // the list has all towers of the line, and begins with its first
    const wanted = stretch(params.item.faultRegister)
    const picked = await pickMany<LineTower>({
      title: isFound(faultFound) ? '选择故障所在杆塔' : '选择排查过的杆塔',
      placeholder: `${wanted && `故障区段${wanted}，`}输入杆塔号查找`,
      empty: store.noTowers,
      pages: store.towers,
      label: tower => tower.towerNo,
      idOf: tower => String(tower.id),
      chosen,
      mayBeNone: true,
      // a section is a run of towers in the list: a tower that the list does not show belongs to none
      shownOnly: true,
      listed: rows => (listed = rows),
    })
    return picked && { towers: sections(listed, picked) }
  }
  /** Where the fault was found, or else where it was searched for: the form shows one of the two. */
  const placeField = (found: boolean): Field<Findings> => ({
    key: 'towers',
    labelKey: 'towerNoStr',
    changed: form => (form.towerNoStr = sectionText(form.towers)),
    label: placeNamed(found),
    when: ({ faultFound }) => isFound(faultFound) === found,
    choose: chooseTower,
    required: true,
    missing: '请选择故障所在位置！',
  })
  const chosenFields: Field<Findings>[] = [
    { key: 'faultFound', label: '是否发现故障', type: 'radio', items: foundCodes },
    placeField(true),
    placeField(false),
  ]

  const fields = [...chosenFields, ...textFields]
  const isComplete = () => passes([[!photos.photos.length, '请拍摄照片！'], ...gaps(fields, draft.form)], 'notice')

  const next = draft.saving({
    isComplete: (type: SaveType) => type === '1' || isComplete(),
    wait: (type: SaveType) => (type === '2' ? '正在提交...' : '正在保存...'),
    lookUp: repeatable,
    async send(type: SaveType) {
      async function load() {
        const now = await store.load()
        // sent from the user's other phone, perhaps: what is only saved must not go over it
        if (type === '2' || !isSubmitted(now.order)) return findings(now, draft.form.startTimeStr)
        return void alert('提示', '该巡视单已提交，您的修改没有保存。')
      }
      const renewal = () => renew(draft.form, { load, fields: () => fields })
      // a search that is submitted is closed: whoever does that has read what colleagues have found
      const isRenewed = await (type === '2' ? renewsFormAsShown(draft.form, fields, renewal) : renewal())
      if (!isRenewed) return false
      return store.save(draft.form, photos, type)
    },
    settled(_saved, type) {
      const waits = params.offline && type === '2'
      toast(waits ? '已提交，有网络后请在“待上传记录”中上传' : '保存成功!', 'bottom')
    },
    leave: () => returnTo(params.offline ? 'faultPatrolList_offline' : 'faultPatrolList'),
  })

  return { draft, state, chosenFields, textFields, next }
}
