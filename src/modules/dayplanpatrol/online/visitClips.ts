import { context } from '@/core/context'
import { alert, busy, once, toast } from '@/core/feedback'
import { entryOf } from '@/core/outbox'
import { playVoice } from '@/core/prompts'
import { towerRecordRequest } from '@/domain/visit/assumed'
import { filmClip } from '@/domain/visit/clip'
import { photoList, toRecord } from '@/kit/photos'

/** The clips of a visit, each followed by its cover. */
export function visitClips(item: { opId?: string }) {
  /** In the outbox clips have an owner of their own, so that they are not taken for photos of the visit. */
  const owner = () => `${item.opId}-clips`
  const whose = () => ({ userid: context.user.id, opid: item.opId })
  const list = photoList({
    name: '视频',
    to: toRecord({
      owner,
      when: 'later',
      url: '/xunshi/videoUpload',
      accepted: 'status0',
      fields: () => ({ ...whose(), type: '1' }),
      listed: () => towerRecordRequest(item.opId),
      // the cover goes up after its clip, whose id it names in `videoId`
      next: ({ cover }) =>
        cover
          ? { file: cover, url: '/image/upload', fields: { type: 'xsspfm', ...whose() }, idAs: 'videoId' }
          : undefined,
    }),
  })

  const video = once(async () => {
    if (!item.opId) return alert('巡视', '请先签到再进行操作')
    // when the user closes the camera without a clip, it reports a failure too
    const filmed = await filmClip().catch(() => undefined)
    if (!filmed) return
    const clip = await list.put(filmed.fullPath, { cover: filmed.picPath })
    // on a weak signal the user may cancel: the clip is then sent later
    const stop = new AbortController()
    const send = () => list.send({ signal: stop.signal })
    await busy('上传视频中,请稍候...', send, () => stop.abort())
    if (stop.signal.aborted) return
    // the user is not asked to film again: this clip waits on the phone and is sent later, and there would be two
    if (!clip.sent) return toast(list.why(), 'bottom')
    void playVoice('视频上传成功！')
    const isCoverWaiting = !!clip.cover && !!entryOf(clip.cover)
    if (isCoverWaiting) await alert('上传图片', '网络不稳定，请重新上传!')
  })
  return { list, owner, video }
}
