import { context } from '@/core/context'
import { clipList, pictureList, voiceList } from '@/domain/spot/spotLists'
import { toRecord } from '@/kit/photos/destinations'
import { detailOf } from '@/domain/spot/spotRecord'

const following = (owner: () => string) => ({ owner, when: 'later' as const, listed: () => detailOf(owner()) })
const recorded = { url: '/pat/audioRecorderUpload', accepted: 'status0' } as const
const recording = (type: string, recordId: string, index: number, playTime = 0) => ({
  userid: context.user.id,
  type,
  recordId,
  orderNum: index + 1,
  playTime,
})

export const spotPhotos = (owner: () => string, mark: Parameters<typeof pictureList>[1]) =>
  pictureList(
    toRecord({
      ...following(owner),
      url: '/image/upload',
      accepted: 'body',
      fields: (_photo, index) => ({ type: 'ssp', recordId: owner(), fileType: '1', orderNum: index + 1 }),
    }),
    mark,
  )

export const spotVoices = (owner: () => string) =>
  voiceList(
    toRecord({ ...following(owner), ...recorded, fields: (note, index) => recording('2', owner(), index, note.ms) }),
  )

export const spotClips = (owner: () => string) =>
  clipList(
    toRecord({
      ...following(owner),
      ...recorded,
      fields: (_clip, index) => recording('3', owner(), index),
      next: ({ cover }) =>
        cover ? { file: cover, url: '/image/upload', fields: { type: 'spfm' }, idAs: 'recordId' } : undefined,
    }),
  )
