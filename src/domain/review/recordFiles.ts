import { asList } from '@/core/locals'
import { riskPhotos, riskVoices } from '@/domain/danger/attachments'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { addressOf, type StoredFile } from '@/kit/record/storedFiles'
import { storedVoices } from '@/kit/record/storedVoices'

const picture = (file: StoredFile) => ({ id: file.id, preview: addressOf(file) })
export interface FiledAt {
  detailAt: string
  deleteAt: string
  /** A voice note that the user deletes only leaves the phone. */
  staysOnServer: boolean
  /** What the user is told when a voice note could not be uploaded. */
  notSent: string
}
interface Options {
  record: () => DangerRecord
  /** The lines in the watermark of a repair. */
  repairMark: (record: DangerRecord) => string[]
  /** A repair is proved by fresh photos alone. */
  freshOnly?: boolean
  fixFirst?: boolean
  /** Offers to draw on a photo that joins the report. */
  marking?: boolean
  filed?: FiledAt
}
/** Photos and voice notes of a danger record: those of its report, and those of its repair, earlier and new ones. */
export function recordFiles({ record, repairMark, freshOnly, fixFirst, marking, filed }: Options) {
  const owner = () => record().id
  const reported = riskPhotos({ ...filed, owner, mark: () => [record().towerName ?? ''], when: 'now', marking })
  const repair = riskPhotos({
    ...filed,
    owner,
    mark: () => repairMark(record()),
    when: 'now',
    purpose: 'gzpz',
    gallery: !freshOnly,
    fixFirst,
  })
  const repairVoices = riskVoices({ ...filed, owner, fileType: '2', when: 'now' })
  const [reportedVoices, earlierVoices] = [storedVoices(), storedVoices()]
  return {
    reported,
    reportedVoices,
    repair,
    repairVoices,
    earlierVoices,
    /** Shows the files that a record has on the server. */
    show({ fxsbList, whAudioRecorderList, whAudioRecordergzList }: DangerRecord) {
      reported.show(asList(fxsbList).map(picture))
      reportedVoices.showFiles(asList(whAudioRecorderList))
      earlierVoices.showFiles(asList(whAudioRecordergzList))
    },
    /** Clears the new files of the repair, before another record or the next step is shown. */
    beginNext() {
      repair.clear()
      repairVoices.clear()
    },
  }
}
