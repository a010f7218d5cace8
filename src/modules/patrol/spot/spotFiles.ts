import { context } from '@/core/context'
import { choose } from '@/core/feedback'
import { isAndroid } from '@/core/helpers'
import { type PhotoListOf, photoList, type PhotoOptions } from '@/kit/photos/photoList'
import { type VoiceNotesOf, voiceNotes } from '@/kit/voice/voiceNotes'
import { recordClip } from '@/plugins/camera'
import { detailOf } from './spotRecord'

/** Pictures, notes and clips of one kind carry their place in the record, from 1 on. */
const placeIn = <T>(all: readonly T[], one: T) => all.indexOf(one) + 1

const listed = (owner: () => string) => () => detailOf(owner())

export function spotPhotos(owner: () => string, mark: PhotoOptions['mark']) {
  const list: PhotoListOf = photoList({
    owner,
    mark,
    when: 'later',
    camera: 'options',
    gallery: false,
    to: {
      url: '/image/upload',
      accepted: 'body',
      listed: listed(owner),
      fields: photo => ({ type: 'ssp', recordId: owner(), fileType: '1', orderNum: placeIn(list.photos, photo) }),
    },
  })
  return list
}

export function spotVoices(owner: () => string) {
  const list: VoiceNotesOf = voiceNotes({
    owner,
    when: 'later',
    tooShort: '语音时间太短！',
    to: {
      url: '/pat/audioRecorderUpload',
      listed: listed(owner),
      fields: note => ({
        userid: context.user.id,
        type: '2',
        recordId: owner(),
        orderNum: placeIn(list.notes, note),
        playTime: note.ms,
      }),
    },
  })
  return list
}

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
  const list: PhotoListOf = photoList({
    owner,
    name: '视频',
    mark: () => [],
    when: 'later',
    to: {
      url: '/pat/audioRecorderUpload',
      accepted: 'status0',
      listed: listed(owner),
      fields: clip => ({
        userid: context.user.id,
        type: '3',
        recordId: owner(),
        playTime: '0',
        orderNum: placeIn(list.photos, clip),
      }),
      next: ({ cover }) => cover && { file: cover, url: '/image/upload', fields: { type: 'spfm' }, idAs: 'recordId' },
    },
  })
  return Object.assign(list, {
    async add() {
      const how = await askQuality()
      const clip = how && (await recordClip(how.seconds, how.quality))
      if (clip) Object.assign(await list.put(clip.fullPath, 'camera'), { cover: clip.picPath })
    },
  })
}
