import { http, ok, type Request } from '@/core/http'
import { idIn } from '@/core/upload'
import {
  type LocalSpotFile,
  type LocalSpotRecord,
  markSpotFileSent,
  markSpotRecordPosted,
  removeSpotRecord,
  spotFiles,
  spotRecords,
} from '@/domain/local/spotRecords'
import { goOn, tellFile, tellRefusal } from '@/domain/offlineUpload/problems'
import type { FileStep } from '@/kit/upload/sending'
import type { Sending } from '@/kit/upload/uploadRun'
import { spotCoverUpload, spotFileUpload, spotRecordPost } from './assumed'

const detailOf = (id: string): Request => ({ method: 'post', url: '/pat/getOlvuPatRecodeDetail', params: { id } })

/** Sends a spot photo record, then its files, then the covers of its clips. */
export async function sendSpotRecord(id: string, run: Sending) {
  const record = await spotRecords.one({ id })
  if (!record) return true
  if (!record.posted && !(await postRecord(record, run))) return false
  const unsent = await spotFiles.all({ record_id: id, sent: null })
  const areFilesSent = await run.files('文件数量', unsent.map(fileStep))
  // the clips have their ids now, with which their covers are sent
  const withCover = (await spotFiles.all({ record_id: id })).filter(file => file.video_id && file.pic_path)
  const areCoversSent = await run.files('视频封面', withCover.map(coverStep))
  if (!areFilesSent || !areCoversSent) return false
  await removeSpotRecord(id)
  return true
}

const postRecord = (record: LocalSpotRecord, run: Sending) =>
  run.post({
    id: record.id,
    request: spotRecordPost(record),
    // only a sure success may take it off the phone
    accepted: answer => ok(answer, '1'),
    lookUp: async () =>
      (await http<{ id?: string } | undefined>({ ...detailOf(record.id), quiet: true })).t?.id === record.id,
    strikeOff: () => markSpotRecordPosted(record.id),
    failed(trouble, failure) {
      tellRefusal(trouble, failure)
      return goOn(trouble)
    },
    discard: () => removeSpotRecord(record.id),
  })

const stepOf = ({ id, record_id }: LocalSpotFile) => ({ id, listed: detailOf(record_id), failed: tellFile }) as const
const fileStep = (file: LocalSpotFile): FileStep => ({
  ...stepOf(file),
  ...spotFileUpload(file),
  file: file.file_path ?? '',
  strikeOff: answer => markSpotFileSent(file.id, idIn(answer ?? '')),
})
const coverStep = (file: LocalSpotFile): FileStep => ({
  ...stepOf(file),
  ...spotCoverUpload(file),
  file: file.pic_path ?? '',
  // this empties `video_id`, so that the cover is not sent again
  strikeOff: () => markSpotFileSent(file.id),
})
