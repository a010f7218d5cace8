import { alert, busy, once, toast } from '@/core/feedback'
import { httpBare, ok, refusedInWords } from '@/core/http'
import { ask, stillHere } from '@/core/screens'
import { failedMenu, imgUrlsOf } from '@/domain/detection/problems'
import { recordDraft } from '@/kit/draft/recordDraft'
import { passes } from '@/kit/form/checks'
import { wordsOf } from '@/kit/list/serverPage'
import { loadOnce } from '@/kit/load/loadOnce'
import type { Detection, FormTable, Save, SaveAnswer } from './formTable'
import { idsOfSent } from './lostSave'
import { nearbyTowers } from './nearby'
import { participants } from './participants'
import { photoSlot, slotPhotos } from './photoSlots'

const copy = <T>(record: T): T => JSON.parse(JSON.stringify(record))
/** A save without an answer keeps the screen covered no longer than this. */
const saveTimeout = 60_000

function isSaved(answer: SaveAnswer, success: Save<unknown>['success']) {
  if (typeof success === 'string') return ok(answer, success)
  return !refusedInWords(answer) && (success?.(answer) ?? true)
}

/** The controller of every detection form, from its table (`formTable.ts`). */
export function detectionForm<R extends Detection>(table: FormTable<R>) {
  const { readonly, save, failed, signature } = table
  const name = readonly ? `${table.draft}_shown` : table.draft
  const photoKeys = table.parts.flatMap(part => part.photo ?? [])

  let loaded = {} as R
  const draft = recordDraft({
    name,
    /** `sent` went out as a new record and got no answer; it has its `id` once it has been found. */
    fresh: () => ({ record: copy(loaded), sent: undefined as R | undefined }),
    photos: () => slotPhotos(() => record()),
  })
  const form = () => draft.form as { record: R; sent?: R }
  const record = (): R => form().record
  const loading = loadOnce(async () => {
    const found = await table.load()
    if (!found) return false
    loaded = found
    draft.open(name)
  })
  const nearby = !readonly && table.nearby && nearbyTowers(table.nearby)

  /** The record as it was signed and as it was saved: neither is asked for twice while it stays so. */
  let signed = ''
  let saved = ''
  const now = () => JSON.stringify(record())

  async function sign() {
    if (!signature || signed === now()) return true
    const path = await ask('signaDetectCtrl', { item: { titleName: signature.titleName } })
    if (!path) return false
    Object.assign(record(), { [signature.key]: path })
    signed = now()
    return true
  }
  async function send() {
    const { sent } = form()
    const ids = sent && (await idsOfSent(table, sent, record()))
    // they join the form only with a good answer: until then it may still go on to another tower
    const going = { ...copy(record()), ...ids }
    form().sent = record().id ? undefined : going
    const answer = await httpBare<SaveAnswer>({ timeout: saveTimeout, ...save.request(going) })
    if (isSaved(answer, save.success)) Object.assign(record(), ids)
    else if (ids) return answer
    form().sent = undefined
    return answer
  }
  const tellRefusal =
    save.refused ?? ((answer: SaveAnswer) => alert('提示', wordsOf(answer) || '保存失败，请重新提交！'))
  const attempt = {}
  const inFront = stillHere()
  function followUp() {
    const imgUrls = photoKeys.length ? imgUrlsOf(record(), photoKeys) : undefined
    return failedMenu({
      xmCode: failed!.xmCode,
      record: record(),
      imgUrls,
      attempt,
      // the sheet also closes when a message that was tapped opens another screen
      toList: () => inFront() && table.leave(record()),
    })
  }

  const submit = once(async () => {
    if (readonly || !loading.ready || !passes(table.checks(record()), table.told)) return
    await draft.ready()
    if (!(await draft.photos.arrived())) return
    if (saved === now()) return followUp()
    if ((table.confirm && !(await table.confirm(record()))) || !(await sign())) return

    const answer = await busy(save.wait ?? '保存中！', Infinity, send)
    if (!isSaved(answer, save.success)) return void tellRefusal(answer)
    draft.recordFiled()
    if (!failed?.when(record(), answer)) {
      if (save.done) toast(save.done, 'middle')
      return void table.leave(record())
    }
    record().id = answer.t || record().id
    saved = now()
    await followUp()
  })

  return {
    table,
    loading,
    draft,
    get record() {
      return record()
    },
    /** Absent where no tower is chosen from those nearby. */
    chooseNearTower: nearby ? () => nearby(record()) : undefined,
    participants: table.station && participants(record, table.station),
    /** The photo under that member, as `PhotoStrip.vue` draws it. */
    photo: (key: string) => photoSlot(draft.photos, record(), key),
    verdict: () => table.verdict?.(record()),
    submit,
  }
}
export type DetectionForm<R extends Detection> = ReturnType<typeof detectionForm<R>>
