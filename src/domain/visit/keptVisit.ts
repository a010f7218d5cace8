import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { locals, storedList } from '@/core/locals'
import { onAccepted, type Outgoing } from '@/core/outbox'
import { idIn } from '@/core/upload'

/** How a photo is marked: 1 shows something abnormal, and `contentId` then names the item of the patrol. */
export interface Marks {
  isdanger: 0 | 1
  contentId?: string
  /** Comes with that item; only the server reads it. */
  bxid?: string
  filedesc?: string
}
interface KeptPhoto extends Marks {
  /** Where it lay on the phone; the server keeps it under the same name. */
  imageURI: string
  typeId: string
  /** The server's id, once it has the photo. */
  id?: string
  /** Marks that were sent and got no answer. */
  unsure?: Marks
  /** The user has deleted it, but the server has not answered: it is no photo of the visit any more. */
  isDeleted?: boolean
}
/** No server tells which unit a photo of a record shows, so the phone remembers that, and what has been typed. */
interface KeptVisit {
  opid: string
  serverUrl: string
  time: number
  photos: KeptPhoto[]
  /** Where the check-in was made. */
  addr?: string
  /** When it was made, by this phone's clock. If the answer of the check-in got lost, it is the server's time. */
  intime?: string
  /** The task or the day plan that it was made for; else empty. */
  dayTaskId?: string
  /** The units without whose photos the page of the check-in lets nobody check out, by their values. */
  required?: string[]
  remark?: string
  /** The remark of a check-out that has gone out, while its answer is missing. */
  sentRemark?: string
  /** Only in what `patrolOfToday` names. "sent": the check-out has gone out, and its answer is missing. */
  ended?: true | 'sent'
}
declare module '@/core/locals' {
  interface Stored {
    xunshi_visits: KeptVisit[]
  }
}

/** A visit that was ended elsewhere, or never, is forgotten after so many milliseconds. */
const forgottenAfter = 30 * 24 * 3_600_000
/** There is one note of an ended patrol for each tower: they must not pile up. */
const endedForgottenAfter = 24 * 3_600_000

export function keptVisit(opid: string) {
  const { serverUrl } = context
  const isThis = (visit: KeptVisit) => visit.opid === opid && visit.serverUrl === serverUrl
  const isRecent = ({ time, ended }: KeptVisit) => Date.now() - time < (ended ? endedForgottenAfter : forgottenAfter)
  const read = () => storedList('xunshi_visits').find(isThis) ?? { opid, serverUrl, time: Date.now(), photos: [] }
  function replaceBy(...visits: KeptVisit[]) {
    const others = storedList('xunshi_visits').filter(visit => !isThis(visit) && isRecent(visit))
    try {
      locals.setObject('xunshi_visits', [...others, ...visits])
    } catch {
      // the photos themselves are safe without it: on a full phone the visit goes on
    }
  }
  const change = (changes: Partial<KeptVisit>) => replaceBy({ ...read(), ...changes })
  return {
    read,
    change,
    forget: () => replaceBy(),
    notePhoto(photo: KeptPhoto) {
      const { photos } = read()
      const at = photos.findIndex(({ imageURI }) => imageURI === photo.imageURI)
      photos.splice(at < 0 ? photos.length : at, 1, photo)
      change({ photos })
    },
    dropPhoto: (file: string) => change({ photos: read().photos.filter(photo => photo.imageURI !== file) }),
  }
}

/**
 * What the user has typed at a tower before his check-in there, and for which plan. It is still here where the check-in got
 * no answer.
 */
export const visitToBegin = (towerId: string, day: string) => keptVisit(`${context.user.id}/${towerId}/${day}`)

/**
 * What the phone knows of a visit that the server has opened. What was typed before a check-in that got no answer belongs to
 * this visit from now on, and to no other of its tower. `intime`: its check-in, which may be of yesterday.
 */
export function begunVisit(opid: string, towerId: string, intime?: string) {
  const visit = keptVisit(opid)
  if (visit.read().dayTaskId === undefined) {
    const begun = visitToBegin(towerId, (intime || getNowDate()).slice(0, 10))
    const { dayTaskId = '', required, remark } = begun.read()
    begun.forget()
    visit.change({ dayTaskId, required, remark, ...visit.read() })
  }
  return visit
}

/**
 * Has `ended` where the user has ended his patrol of a tower today, with signal, or has tried to: lists that were downloaded
 * before do not know of it. Each task and each day plan has its own patrol of the tower.
 */
export const patrolOfToday = (towerId: string, dayTaskId = '') =>
  keptVisit(['ended', context.user.id, towerId, getNowDate(), dayTaskId].join('/'))

/**
 * For a check-out from elsewhere than the visit's own page: how many of its photos show a problem. The server makes a risk
 * record of each, as many as it is told.
 */
export const risksIn = ({ photos }: Pick<KeptVisit, 'photos'>) => photos.filter(({ contentId }) => contentId).length

/** Whether a visit still lacks photos without which the page of its check-in lets nobody check out. */
export const lacksPhotos = ({ required = [], photos }: Pick<KeptVisit, 'required' | 'photos'>) =>
  required.some(unit => !photos.some(({ typeId, isDeleted }) => typeId === String(unit) && !isDeleted))

/** A unit's photo, as it was handed to the outbox. */
export function photoIn({ file, fields }: Outgoing): KeptPhoto {
  const { typeId, isdanger, contentId, bxid, filedesc } = fields as Record<string, string | undefined>
  return { imageURI: file, typeId: String(typeId), isdanger: Number(isdanger) ? 1 : 0, contentId, bxid, filedesc }
}

// photos also go up when their page is closed
onAccepted((entry, answer) => {
  const { type, opid } = entry.fields
  if (type === 'olvu' && opid) keptVisit(String(opid)).notePhoto({ ...photoIn(entry), id: idIn(answer) })
})
