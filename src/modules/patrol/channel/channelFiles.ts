import { context } from '@/core/context'
import { busy, once, showToastTop, toast } from '@/core/feedback'
import { playVoice } from '@/core/prompts'
import { photoList, toRecord } from '@/kit/photos'
import { filmClip } from '@/domain/visit/clip'
import { onServer } from '@/kit/record/storedFiles'
import { filesOfType, type RecordFile } from '@/domain/visit/requests'
import { type ChannelRecord, recordRequest } from './channel'

const url = '/xunshi/uploadFile'
/** In the outbox clips have an owner of their own, so that they are not taken for photos. */
export const clipsOf = (opid?: string) => `${opid}-clips`

/** The photos and clips that are added to a channel's patrol record. */
export function channelFiles(opid: () => string | undefined, place: () => string) {
  const fields = (type: string) => ({ opuserid: context.user.id, opid: opid(), type })
  const listed = () => recordRequest(opid())
  const photos = photoList({
    mark: () => ['通道看护', place()],
    // the phone's plain camera, with the settings for patrols
    camera: 'options',
    // the title of the alert when a photo has not gone up
    notSent: '通道看护',
    to: toRecord({
      owner: () => opid() ?? '',
      when: 'now',
      url,
      accepted: 'unrefused',
      fields: () => fields('paizhao'),
      listed,
    }),
  })
  const clips = photoList({
    name: '视频',
    to: toRecord({
      owner: () => clipsOf(opid()),
      when: 'later',
      url,
      fields: () => fields('shipin'),
      listed,
      // the cover goes up after its clip, whose id it names in `opid`
      next: ({ cover }) =>
        cover ? { file: cover, fields: { type: 'fenmian', opuserid: context.user.id }, idAs: 'opid' } : undefined,
    }),
  })

  /** Without `once`: the next photo can be taken while this one is being sent. */
  const takePhoto = () => photos.take()
  const video = once(async () => {
    const clip = await filmClip()
    if (!clip) return
    await clips.put(clip.fullPath, { cover: clip.picPath })
    // on a weak signal the user may cancel: the clip is then sent later
    const stop = new AbortController()
    const send = () => clips.send({ signal: stop.signal })
    const unsent = await busy('上传视频中,请稍候...', send, () => stop.abort())
    if (stop.signal.aborted) return
    if (unsent) return toast(clips.why(), 'bottom')
    showToastTop('视频上传成功！')
    void playVoice('视频上传成功！')
  })

  /** Shows the files that the record has on the server, and those that still wait on the phone. */
  async function show(record: ChannelRecord) {
    const asAttachment = ({ fileid, filepath }: RecordFile) => ({ id: fileid, preview: onServer(filepath) })
    photos.show(filesOfType(record, 'photo').map(asAttachment))
    clips.show(filesOfType(record, 'clip').map(file => ({ ...asAttachment(file), poster: onServer(file.fenmianPath) })))
    await Promise.all([photos.restore(), clips.restore()])
  }
  return { photos, clips, takePhoto, video, show }
}
