import { onScopeDispose, reactive, type Reactive, watch } from 'vue'
import { account, context } from '@/core/context'
import { locals } from '@/core/locals'
import { idOfSent, type SendOptions, sendWaiting, written } from '@/core/outbox'
import { utils } from '@/core/position'
import { type Attachment, isFresh, onPhone } from '@/kit/photos/destinations'
import { type Photo, photoList, type PhotoListOf } from '@/kit/photos/photoList'
import { type VoiceNote, voiceNotes, type VoiceNotesOf } from '@/kit/voice/voiceNotes'
import { previewOf } from '@/plugins/files'

declare module '@/core/locals' {
  interface Stored {
    /** Under the account and the draft's name. */
    [key: `draft_${string}`]: Kept<object>
  }
}

interface Options<F> {
  /** The draft's own name on the phone: the form, and what it was opened for. */
  name: string
  /** What an untouched form holds; plain values only, as they are written down. */
  fresh: () => F
  /** The record's photos and voice notes; `owner` answers the id that they are filed under. */
  photos?: (owner: () => string) => PhotoListOf
  voices?: (owner: () => string) => VoiceNotesOf
}
interface Kept<F> {
  id: string
  form: F
  photos: Omit<Photo, 'preview'>[]
  notes: Omit<VoiceNote, 'preview'>[]
}
/** A draft of an earlier release names no deployment: it goes to the first on which its form is opened. */
function takeOver(old: `draft_${string}`, key: `draft_${string}`) {
  const kept = locals.getObject(old)
  if (!kept.id) return
  locals.setObject(key, kept as Kept<object>)
  locals.remove(old)
}
/** True while the user has a draft of that name on the phone. */
export const hasDraft = (name: string) => !!locals.getObject(`draft_${account()}_${name}`).id
/** Stands for a photo whose picture is on the server alone. */
const sentPicture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><rect width="100" height="100" fill="#e3eef8"/><text x="50" y="56" text-anchor="middle" font-size="18" fill="#0b4f8a">已上传</text></svg>',
)}`
/** A kept file as it is now: one that has gone up in the meantime is not on the phone any more. */
async function found<T extends Omit<Attachment, 'preview'>>(one: T, unattended: boolean, gone = '') {
  const preview = await previewOf(one.file)
  // one that cannot be read must not pass for one that was sent
  const sent = !preview && (unattended || one.posted || !isFresh(one))
  const id = one.id ?? idOfSent(one.file)
  return sent ? { ...one, id, file: '', preview: gone } : { ...one, id, preview }
}
const added = <T extends Attachment>(all: T[]) => all.filter(one => !one.stored).map(({ preview: _, ...one }) => one)
/** Puts what an earlier visit has left behind what the record had, and before what has been added since. */
const putBack = <T extends Attachment>(all: T[], old: T[]) =>
  all.splice(all.filter(one => one.stored).length, 0, ...old)

/**
 * A record that is being written, with its photos and voice notes. The files are filed under an id made here, so that
 * they may reach the server before the record does. The draft lies on the phone until the record is on the server:
 * whoever comes back to the form, even after a restart, goes on where he was. What then still has to follow the record
 * is written down in the outbox, and is not lost with the form.
 */
export function recordDraft<F extends object>({ name: first, fresh, ...own }: Options<F>) {
  const owner = () => draft.id
  const photos = own.photos?.(owner) ?? photoList({ to: onPhone() })
  const voices = own.voices?.(owner) ?? voiceNotes({ to: onPhone() })

  const draft = reactive({
    id: utils.getUUID(),
    form: fresh(),
    /** The record is on the server; only files are left to be sent. */
    filed: false,
    /** The form goes on with what an earlier visit has left. */
    resumed: false,
  }) as Reactive<{ id: string; form: F; filed: boolean; resumed: boolean }>
  let key: `draft_${string}` | undefined
  /** The form as it was begun: as long as nothing has changed there is nothing to keep. */
  let begun = ''
  /** The draft whose files are still being looked up: until they are there, what is kept must stay as it is. */
  let lookingUp = ''
  let looked = Promise.resolve()
  /** The form was left: the draft is kept by whoever has it open now. */
  let left = false
  onScopeDispose(() => (left = true), true)

  function begin(form: F) {
    photos.clear()
    voices.clear()
    restart(form)
  }
  function restart(form: F) {
    lookingUp = ''
    Object.assign(draft, { id: utils.getUUID(), form, filed: false, resumed: false })
    begun = JSON.stringify(form)
  }
  function keep() {
    if (lookingUp || !key) return
    const kept: Kept<F> = {
      id: draft.id,
      form: draft.form as F,
      photos: added(photos.photos),
      notes: added(voices.notes),
    }
    const touched = kept.photos.length || kept.notes.length || JSON.stringify(kept.form) !== begun
    if (touched && !draft.filed) locals.setObject(key, kept)
    else if (!draft.filed) locals.remove(key)
  }
  /** Takes up the draft of that name, or begins it. */
  function open(name: string) {
    if (left) return
    keep()
    key = `draft_${account()}_${name}`
    takeOver(`draft_${context.user.id}_${name}`, key)
    begin(fresh())
    const { id, form, photos: old = [], notes = [] } = locals.getObject(key)
    if (!id) return
    Object.assign(draft, { id, form: { ...fresh(), ...form }, resumed: true })
    looked = lookUp(id, old, notes)
  }
  async function lookUp(id: string, old: Kept<F>['photos'], notes: Kept<F>['notes']) {
    lookingUp = id
    const there = await Promise.all(old.map(photo => found(photo, photos.unattended, sentPicture)))
    const spoken = await Promise.all(notes.map(note => found(note, voices.unattended)))
    if (lookingUp !== id) return
    lookingUp = ''
    putBack(photos.photos, there)
    putBack(voices.notes, spoken)
  }
  open(first)
  watch([() => draft.form, () => photos.photos, () => voices.notes], keep, { deep: true })

  return Object.assign(draft, {
    photos,
    voices,
    open,
    /** Fills in what the phone finds out by itself, a place say: alone it is nothing that the user has begun. */
    prefill(values: Partial<F>) {
      const untouched = JSON.stringify(draft.form) === begun
      Object.assign(draft.form as F, values)
      if (untouched) begun = JSON.stringify(draft.form)
    },
    /** Settles when the files that an earlier visit has left are shown. */
    ready: () => looked,
    /** The record has reached the server, under this id. From here on only files are sent, now or later. */
    recordFiled(id = draft.id) {
      const begunAs = draft.id
      Object.assign(draft, { id, filed: true })
      photos.keepAll()
      voices.keepAll()
      // first the outbox has the files, then the draft goes: a page that is closed in between loses nothing
      const kept = key!
      void written().then(() => locals.getObject(kept).id === begunAs && locals.remove(kept))
    },
    /** Sends the files that are not on the server yet, one after the other; answers how many still are not. */
    sendFiles: (how?: SendOptions) => sendWaiting(draft.id, how),
    /** Throws away what has been begun, with its files. */
    async discard() {
      await looked
      const gone = [photos.discard(), voices.discard()]
      restart(fresh())
      keep()
      await Promise.all(gone)
    },
    /** Begins the next record: no file of this one reaches it, and no text but those given. */
    renew(form: Partial<F> = {}) {
      begin({ ...fresh(), ...form })
      keep()
    },
  })
}
