import { context } from '@/core/context'
import type { YsTower } from '@/domain/acceptance/defect'
import { remover } from '@/domain/danger/attachments'
import { photoList, type PhotoOptions, toRecord } from '@/kit/photos'
import { voiceNotes } from '@/kit/voice/voiceNotes'
import { filesOf } from './requests'

export interface Attached extends Pick<PhotoOptions, 'mark' | 'mayAdd'> {
  /** The id of a stored defect. A new one gets the draft's id. */
  recordId?: string
  tower: () => Omit<YsTower, 'id'> | undefined
  /** The files belong to a re-check of the defect. The id of the re-check is the draft's. */
  recheck?: boolean
}

/** For a `recordDraft`: photos that go up just before their defect or step, and voice notes that go at once. */
export function ysAttachments({ recordId, tower, recheck, ...options }: Attached) {
  return {
    photos: (draftId: () => string) =>
      photoList({
        ...options,
        to: toRecord({
          owner: draftId,
          when: 'ahead',
          url: '/photoUpload/upload',
          fields: () => ({
            type: recheck ? 'xlys_gzpz' : 'xlys_fxsb',
            userid: context.user.id,
            opid: recordId ?? draftId(),
            groupid: context.user.office?.id,
            tableid: recheck ? draftId() : undefined,
            lineName: tower()?.lineName,
            towerNo: tower()?.towerNo,
            imageId: '',
          }),
          listed: () => filesOf(recordId ?? draftId()),
          remove: remover('/danger/deletePicNew'),
        }),
      }),
    voices: (draftId: () => string) =>
      voiceNotes({
        notSent: '网络不稳定，请重新录音!',
        wideBars: true,
        to: toRecord({
          // the photos have another owner: a save waits for them, while a voice note may follow later
          owner: () => `${draftId()}-voice`,
          when: 'now',
          url: '/user/audioRecorderUpload',
          accepted: 'status0',
          fields: note => ({
            userid: context.user.id,
            type: '2',
            fileType: recheck ? '2' : '1',
            recordId: recordId ?? draftId(),
            trackingId: recheck ? draftId() : '',
            voiceLength: note.seconds,
          }),
          listed: () => filesOf(recordId ?? draftId()),
          remove: remover('/danger/deleteVideo'),
        }),
      }),
  }
}
