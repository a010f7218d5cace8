import { account } from '@/core/context'
import { holdTaps, openPopup } from '@/core/feedback'
import { deleteFileByPath, files } from '@/plugins/files'
import { readRelaxed, writeRelaxed } from '@/plugins/relaxed'
import type { PhotoUnit, Watermark } from '@/plugins/camera'
import { notLoaded } from '@/plugins/phone'
import type { Commands } from '.'
import { type ChecklistRound, checklistRound } from './checklist'
import { pickFile } from './pickFile'
import { keepCanvas, keepPicture, type PictureOptions } from './pictures'

async function openCamera<T = Blob>(props: { round?: ChecklistRound; seconds?: number; title?: string } = {}) {
  // fetched first: a popup without its page would look like a camera that was closed
  const page = await import('./CameraPage.vue').catch(notLoaded)
  return openPopup<T>(async () => page, props)
}

/** Has the user take one photo, which is not kept. */
export const photograph = (title: string) => openCamera({ title })

/** A clip that was filmed here brings its cover; one from the phone's files has none. */
type Filmed = Blob & { cover?: Promise<Blob | null> }
/** The cover of a clip, as a file of its own. */
async function coverOf(clip: Filmed) {
  const cover = await clip.cover
  return cover ? keepPicture(cover) : firstPicture(clip)
}
async function firstPicture(clip: Blob) {
  const video = document.createElement('video')
  const loaded = new Promise((resolve, reject) => Object.assign(video, { onloadeddata: resolve, onerror: reject }))
  Object.assign(video, { muted: true, preload: 'auto', src: URL.createObjectURL(clip) })
  try {
    await loaded
    const canvas = Object.assign(document.createElement('canvas'), {
      width: video.videoWidth,
      height: video.videoHeight,
    })
    canvas.getContext('2d')!.drawImage(video, 0, 0)
    return await keepCanvas(canvas)
  } finally {
    URL.revokeObjectURL(video.src)
  }
}

/**
 * Holds back all taps while a picture is written, which takes seconds for a large one: the form must not be saved
 * without it.
 */
const written = <T>(work: () => Promise<T>) => holdTaps('请稍候...', work)

type TakeOptions = PictureOptions & Partial<Watermark> & { shuiying?: string | number; gallery?: boolean }

export const commands: Commands = {
  async takePhoto(mark: string) {
    const photo = await openCamera()
    return photo ? written(() => keepPicture(photo, {}, JSON.parse(mark))) : 'ERROR'
  },
  async choosePhoto(mark: string) {
    const photo = await pickFile('image/*')
    return photo ? written(() => keepPicture(photo, {}, JSON.parse(mark))) : 'ERROR'
  },
  async 'Camera takePicture'(options: TakeOptions) {
    const photo = options.gallery ? await pickFile('image/*') : await openCamera()
    const mark = String(options.shuiying) === '1' ? options : undefined
    return photo ? written(() => keepPicture(photo, options, mark)) : ''
  },
  async 'Camera recordVideo'(seconds: number) {
    const clip = await openCamera<Filmed>({ seconds, title: '录像' })
    if (!clip) return ''
    return written(async () => {
      const fullPath = await files.save(`videos/VID_${Date.now()}.${clip.type.includes('mp4') ? 'mp4' : 'webm'}`, clip)
      return { fullPath, name: fullPath.split('/').pop(), picPath: await coverOf(clip).catch(() => undefined) }
    })
  },
  /** The checklist camera: several units in one go. */
  async '10'(text: string) {
    const units = readRelaxed(text) as unknown as PhotoUnit[]
    const [round, user] = [await checklistRound(units), account()]
    const outcome = await openCamera<'done' | 'discarded'>({ round })
    // closed from outside, as by a message that the user opens: the shots are handed over all the same, as he may check
    // out without opening the camera again. After a logout they wait here for their user
    if (!outcome && account() !== user) return ''
    const taken = round.end()
    if (outcome === 'discarded') {
      await Promise.all(taken.filter(Boolean).map(deleteFileByPath))
      return ''
    }
    // the phone's camera leaves out the brackets of the list
    return writeRelaxed(units.map(({ code }, index) => ({ code, filePath: taken[index] }))).slice(1, -1)
  },
}
