import { context } from '@/core/context'
import { clipList, pictureList, voiceList } from '@/domain/spot/spotLists'
import { toRecord } from '@/kit/photos'
import { detailOf } from '@/domain/spot/spotRecord'

/** "later": the files go up after their record, whose detail lists them. */
const afterRecord = (owner: () => string) => ({ owner, when: 'later' as const, listed: () => detailOf(owner()) })
const recordingUpload = { url: '/pat/audioRecorderUpload', accepted: 'status0' } as const
/** `type` is "2" for a voice note, "3" for a clip. */
const recordingFields = (type: '2' | '3', recordId: string, index: number, playTime = 0) => ({
  userid: context.user.id,
  type,
  recordId,
  orderNum: index + 1,
  playTime,
})

export const spotPhotos = (owner: () => string, mark: Parameters<typeof pictureList>[1]) =>
  pictureList(
    toRecord({
      ...afterRecord(owner),
      url: '/image/upload',
      accepted: 'body',
      fields: (_photo, index) => ({ type: 'ssp', recordId: owner(), fileType: '1', orderNum: index + 1 }),
    }),
    mark,
  )

export const spotVoices = (owner: () => string) =>
  voiceList(
    toRecord({
      ...afterRecord(owner),
      ...recordingUpload,
      fields: (note, index) => recordingFields('2', owner(), index, note.ms),
    }),
  )

export const spotClips = (owner: () => string) =>
  clipList(
    toRecord({
      ...afterRecord(owner),
      ...recordingUpload,
      fields: (_clip, index) => recordingFields('3', owner(), index),
      // the cover goes up after its clip, whose id it names in `recordId`
      next: ({ cover }) =>
        cover ? { file: cover, url: '/image/upload', fields: { type: 'spfm' }, idAs: 'recordId' } : undefined,
    }),
  )
