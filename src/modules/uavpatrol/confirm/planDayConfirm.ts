import { onScopeDispose, shallowRef } from 'vue'
import { busy, loading, notice, showToastTop } from '@/core/feedback'
import { deleteFileByPath } from '@/core/helpers'
import { ok } from '@/core/http'
import { getPosition, type Position } from '@/core/position'
import { returnTo } from '@/core/screens'
import type { FlightPlan, OfPlan } from '@/domain/flight/dayPlan'
import { recordDraft } from '@/kit/draft/recordDraft'
import { type Check, passes } from '@/kit/form/checks'
import { type Field, gaps } from '@/kit/form/fields'
import { onPhone } from '@/kit/photos/destinations'
import { type Photo, photoList, type PhotoListOf } from '@/kit/photos/photoList'
import { type PlanList, statusNow } from '../plans/planList'
import { photosFirst, photosInside, type Send, type Uploaded } from './sending'
import { airspace, blankSite, effect, flyDevice, otherProblems, type Site, skyFields } from './siteFields'

interface Edition {
  fields(plan: FlightPlan): Field<Site>[]
  /** It says where the drone takes off. */
  placed?: boolean
  send: Send
}
const province: Edition = { fields: () => [...skyFields('one'), effect, airspace, otherProblems], send: photosInside }
/** By the list that the plan stands in. */
const editions: Record<PlanList, Edition> = {
  flightPlan: { fields: () => [...skyFields('one'), effect, otherProblems], send: photosFirst(10_000) },
  fixedWingPatrol: {
    fields: plan => [...skyFields('several'), effect, flyDevice(plan)],
    placed: true,
    send: photosFirst(60_000),
  },
  provinceFlightPlan: province,
  provinceFixFlightPlan: province,
}

const slots = ['起降场地', '周边环境', '飞行设备']
function sitePhotos() {
  const photos: PhotoListOf = photoList({
    to: onPhone(),
    slots,
    gallery: false,
    keep: true,
    mark: slot => ({ flagTopLeftText: slot }),
    mayAdd: slot => passes([[!!photos.inSlot(slot), `${slot}已经拍摄完成!`]], 'notice'),
  })
  return photos
}

const saved = '保存成功!'

/** The plans whose confirmation is on its way; that goes on when its form is left. */
const underway = new Set<string>()

export type ConfirmParams = OfPlan & { list: PlanList }
/** Before a plan is flown, its pilot says on site how weather and airspace are, and shows it in three photos. */
export function planDayConfirmCtrl({ item: plan, type, list }: ConfirmParams) {
  const { placed, send } = editions[list]
  const fields = editions[list].fields(plan)
  const draft = recordDraft({
    name: `planDayConfirm_${plan.id}`,
    fresh: () => ({
      site: blankSite(),
      uploaded: { confirmId: '', files: [] } as Uploaded,
      /** What went out and got no answer. */
      unanswered: '',
    }),
    photos: sitePhotos,
  })
  let open = true
  onScopeDispose(() => (open = false))
  const goToback = () => returnTo(list, { item: type })

  const takeOff = shallowRef<Position>()
  const locate = async () => void (takeOff.value = await getPosition())
  if (placed) void locate()

  function said() {
    const { addr: flyPlace, lontitude, latitude } = takeOff.value ?? {}
    const typed = Object.fromEntries(fields.map(({ key }) => [key, draft.form.site[key]]))
    return { ...typed, ...(placed && { flyPlace, lontitude, latitude }) }
  }
  const checks = (): Check[] => [
    [underway.has(plan.id), '不可重复提交,请稍后！'],
    ...gaps(fields, draft.form.site),
    [!draft.photos.photos.length, '请拍摄照片！'],
    [!!draft.photos.lacking(), '有未拍摄照片,请拍摄！'],
  ]
  /** Answers what is said once the plan is confirmed; nothing when it is not, and the user has been told. */
  async function submit(photos: Photo[]) {
    const { form } = draft
    const now = JSON.stringify([form.site, photos.map(photo => photo.file)])
    const earlier = form.unanswered
    // a plan is confirmed only once, and an attempt whose answer got lost may have done it
    if (earlier && (await loading(() => statusNow(list, { item: plan, type }))) === '1')
      return earlier === now ? saved : '该计划已完成环境确认，不含之后的修改'
    form.unanswered = now
    const answer = await send({ plan, said: said(), photos, uploaded: form.uploaded })
    if (answer === undefined) return
    if (ok(answer, '0')) return saved
    form.unanswered = earlier
    showToastTop('保存失败!')
  }
  async function save() {
    await draft.ready()
    if (!passes(checks(), 'notice')) return
    const photos = [...draft.photos.photos]
    underway.add(plan.id)
    const confirmed = await submit(photos).finally(() => underway.delete(plan.id))
    if (!confirmed) return
    draft.renew()
    showToastTop(confirmed)
    if (open) goToback()
    for (const { file } of photos) await deleteFileByPath(file)
  }

  return {
    draft,
    fields,
    placed,
    takeOff,
    async refreshLocation() {
      await busy('正在定位...', 20_000, locate)
      await notice('获取起飞位置成功！')
    },
    save,
    goToback,
  }
}
