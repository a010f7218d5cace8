import { openPopup } from '@/core/feedback'
import { files } from '@/plugins/files'
import { readRelaxed, writeRelaxed } from '@/plugins/relaxed'
import type { PhotoUnit, Watermark } from '@/plugins/camera'
import type { Commands } from '.'
import { pickFile } from './pickFile'
import { keepCanvas, keepPicture, type PictureOptions } from './pictures'

/** One shot for each unit, in their order; a unit that was not photographed has none. */
const shoot = (props: { units?: string[]; seconds?: number; title?: string } = {}) =>
  openPopup<(Blob | undefined)[]>(() => import('./CameraPage.vue'), props)

/** One photo for a purpose of its own; it is not kept. */
export const photograph = async (title: string) => (await shoot({ title }))?.[0]

/** The first picture of a clip, as a file of its own. */
async function cover(clip: Blob) {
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

type TakeOptions = PictureOptions & Partial<Watermark> & { shuiying?: string | number; gallery?: boolean }

export const commands: Commands = {
  async takePhoto(mark: string) {
    const [photo] = (await shoot()) ?? []
    return photo ? keepPicture(photo, {}, JSON.parse(mark)) : 'ERROR'
  },
  async choosePhoto(mark: string) {
    const photo = await pickFile('image/*')
    return photo ? keepPicture(photo, {}, JSON.parse(mark)) : 'ERROR'
  },
  async 'Camera takePicture'(options: TakeOptions) {
    const photo = options.gallery ? await pickFile('image/*') : (await shoot())?.[0]
    return photo ? keepPicture(photo, options, String(options.shuiying) === '1' ? options : undefined) : ''
  },
  async 'Camera recordVideo'(seconds: number) {
    const [clip] = (await shoot({ seconds, title: '录像' })) ?? []
    if (!clip) return ''
    const fullPath = await files.save(`videos/VID_${Date.now()}.${clip.type.includes('mp4') ? 'mp4' : 'webm'}`, clip)
    return { fullPath, name: fullPath.split('/').pop(), picPath: await cover(clip).catch(() => undefined) }
  },
  /** The checklist camera: several units in one go. */
  async '10'(text: string) {
    const units = readRelaxed(text) as unknown as PhotoUnit[]
    const photos = (await shoot({ units: units.map(unit => String(unit.name)) })) ?? []
    const shots = []
    for (const [index, unit] of units.entries()) {
      const photo = photos[index]
      const filePath = photo ? await keepPicture(photo, unit, String(unit.shuiying) === '1' ? unit : undefined) : ''
      shots.push({ code: unit.code, filePath })
    }
    return writeRelaxed(shots).slice(1, -1)
  },
}
