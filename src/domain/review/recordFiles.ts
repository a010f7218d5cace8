import { asList } from '@/core/locals'
import { riskPhotos, riskVoices } from '@/domain/danger/attachments'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { addressOf, type StoredFile } from '@/kit/record/storedFiles'
import { storedVoices } from '@/kit/record/storedVoices'

/** How the server keeps the files of a record, if it does not keep them like those of a risk. */
export interface FiledAt {
  /** The request for the record, whose answer names its files. */
  detailAt: string
  /** The request that deletes a photo. */
  deleteAt: string
  /** A voice note that the user deletes is deleted on the phone only. */
  staysOnServer: boolean
}
interface Options {
  record: () => DangerRecord
  /** The lines in the watermark of a repair's photos. */
  repairMark: (record: DangerRecord) => string[]
  /** Photos of a repair come from the camera alone, not from the gallery. */
  freshOnly?: boolean
  /** The camera for a repair opens only where the phone knows its position. */
  needsPosition?: boolean
  /** Offers to draw on a photo that joins the report. */
  marking?: boolean
  filed?: FiledAt
}

const picture = (file: StoredFile) => ({ id: file.id, preview: addressOf(file) })

/**
 * Photos and voice notes of a danger record: those of its report, and those of its repair, which the server knows by
 * "gzpz" (photos) and "2" (voice notes). All are sent as soon as they are made.
 */
export function recordFiles({ record, repairMark, freshOnly, needsPosition, marking, filed }: Options) {
  const owner = () => record().id
  const reported = riskPhotos({ ...filed, owner, mark: () => [record().towerName ?? ''], when: 'now', marking })
  const repair = riskPhotos({
    ...filed,
    owner,
    mark: () => repairMark(record()),
    when: 'now',
    purpose: 'gzpz',
    gallery: !freshOnly,
    needsPosition,
  })
  const repairVoices = riskVoices({ ...filed, owner, fileType: '2', when: 'now' })
  const reportedVoices = storedVoices()
  const storedRepairVoices = storedVoices()
  return {
    reported,
    reportedVoices,
    repair,
    repairVoices,
    storedRepairVoices,
    /** Shows the files that a record has on the server; the page itself draws the photos of its repair (`gzpzList`). */
    show({ fxsbList, whAudioRecorderList, whAudioRecordergzList }: DangerRecord) {
      reported.show(asList(fxsbList).map(picture))
      reportedVoices.showFiles(asList(whAudioRecorderList))
      storedRepairVoices.showFiles(asList(whAudioRecordergzList))
    },
    /**
     * Takes the new files of the repair off the page, before `next` or the next step is shown. Where `next` is the same
     * record, photos that it does not name yet are still on their way, and stay.
     */
    clearRepair({ next }: { next?: DangerRecord } = {}) {
      const named = asList(next?.gzpzList).map(file => String(file.id))
      repair.photos = next?.id === owner() ? repair.photos.filter(({ id }) => !id || !named.includes(id)) : []
      repairVoices.clear()
    },
  }
}
