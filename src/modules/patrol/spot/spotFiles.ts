import { context } from '@/core/context'
import { choose } from '@/core/feedback'
import { isAndroid } from '@/core/helpers'
import { toRecord } from '@/kit/photos/destinations'
import { photoList, type PhotoOptions } from '@/kit/photos/photoList'
import { voiceNotes } from '@/kit/voice/voiceNotes'
import { recordClip } from '@/plugins/camera'
import { detailOf } from './spotRecord'

/** They follow their record, each with its place in it, from 1 on. */
const following = (owner: () => string) => ({ owner, when: 'later' as const, listed: () => detailOf(owner()) })
const recorded = { url: '/pat/audioRecorderUpload', accepted: 'status0' } as const
const recording = (type: string, recordId: string, index: number, playTime = 0) => ({
  userid: context.user.id,
  type,
  recordId,
  orderNum: index + 1,
  playTime,
})

export const spotPhotos = (owner: () => string, mark: PhotoOptions['mark']) =>
  photoList({
    mark,
    camera: 'options',
    gallery: false,
    to: toRecord({
      ...following(owner),
      url: '/image/upload',
      accepted: 'body',
      fields: (_photo, index) => ({ type: 'ssp', recordId: owner(), fileType: '1', orderNum: index + 1 }),
    }),
  })

export const spotVoices = (owner: () => string) =>
  voiceNotes({
    tooShort: '语音时间太短！',
    to: toRecord({
      ...following(owner),
      ...recorded,
      fields: (note, index) => recording('2', owner(), index, note.ms),
    }),
  })

/** Android phones are slow at long clips in full quality. */
async function askQuality() {
  if (!isAndroid()) return { seconds: 30, quality: 1 } as const
  const ways = [
    { text: '超清录像(最长录制15秒)', seconds: 15, quality: 1 },
    { text: '高清录像(最长录制30秒)', seconds: 30, quality: 0 },
  ] as const
  const way = await choose('录像选择', [...ways])
  return way === undefined ? undefined : ways[way]
}
export function spotClips(owner: () => string) {
  const list = photoList({
    name: '视频',
    to: toRecord({
      ...following(owner),
      ...recorded,
      fields: (_clip, index) => recording('3', owner(), index),
      next: ({ cover }) =>
        cover ? { file: cover, url: '/image/upload', fields: { type: 'spfm' }, idAs: 'recordId' } : undefined,
    }),
  })
  return Object.assign(list, {
    async add() {
      const how = await askQuality()
      const clip = how && (await recordClip(how.seconds, how.quality))
      if (clip) return list.put(clip.fullPath, { cover: clip.picPath })
    },
  })
}
