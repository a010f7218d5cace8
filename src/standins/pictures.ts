import { files } from '@/plugins/files'
import type { Watermark } from '@/plugins/camera'
import { PhoneFault } from '@/plugins/phone'

/** How a picture is to be kept; numbers also come as texts. */
export interface PictureOptions {
  /** The picture is made to fit into this size, never enlarged. */
  targetWidth?: number | string
  targetHeight?: number | string
  quality?: number | string
  /** Cuts the middle out in the shape of the target size. */
  allowEdit?: boolean
}

/** Scales a picture, burns the texts in, and keeps it as a file on the phone; returns the file's path. */
export async function keepPicture(picture: Blob, options: PictureOptions = {}, mark?: Partial<Watermark>) {
  const [width, height] = [Number(options.targetWidth) || 2160, Number(options.targetHeight) || 2160]
  const image = await createImageBitmap(picture).catch(cause => {
    throw new PhoneFault('无法读取该图片，请换一张', { cause })
  })
  const fit = Math.min(image.width / width, image.height / height)
  /** The part of the picture that is kept. */
  const [across, down] = options.allowEdit ? [width * fit, height * fit] : [image.width, image.height]
  const shrink = Math.max(1, across / width, down / height)
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(across / shrink)
  canvas.height = Math.round(down / shrink)
  const [left, top] = [(image.width - across) / 2, (image.height - down) / 2]
  canvas.getContext('2d')!.drawImage(image, left, top, across, down, 0, 0, canvas.width, canvas.height)
  image.close()
  if (mark) burnIn(canvas, mark)
  return keepCanvas(canvas, options.quality)
}

/** Tells apart the photos that are written in one millisecond. */
let photoNumber = 0
export async function keepCanvas(canvas: HTMLCanvasElement, quality: number | string = 80) {
  const content = await new Promise<Blob | null>(done =>
    canvas.toBlob(done, 'image/jpeg', (Number(quality) || 80) / 100),
  )
  if (!content) throw new PhoneFault('图片保存失败，请重试!')
  photoNumber++
  return files.save(`photos/IMG_${Date.now()}_${photoNumber}.jpg`, content)
}

/** White with a dark edge, so that the texts can be read on sky, wood and steel alike. */
function burnIn(canvas: HTMLCanvasElement, mark: Partial<Watermark>) {
  const pen = canvas.getContext('2d')!
  const { width, height } = canvas
  // the size is meant for a picture whose shorter side has 1080 pixels
  const size = Math.max(12, ((Number(mark.fontSize) || 38) * Math.min(width, height)) / 1080)
  const edge = size * 0.6
  pen.font = `600 ${size}px 'Noto Sans CJK SC', 'PingFang SC', 'Microsoft YaHei', sans-serif`
  pen.fillStyle = '#fff'
  pen.strokeStyle = 'rgb(0 0 0 / 80%)'
  pen.lineWidth = size / 5
  pen.lineJoin = 'round'
  const write = (text: string, x: number, y: number, align: CanvasTextAlign, baseline: CanvasTextBaseline) => {
    Object.assign(pen, { textAlign: align, textBaseline: baseline })
    pen.strokeText(text, x, y)
    pen.fillText(text, x, y)
  }
  write(mark.flagTopLeftText ?? '', edge, edge, 'left', 'top')
  write(mark.flagTopRightText ?? '', width - edge, edge, 'right', 'top')

  const lines: string[] = []
  for (const text of (mark.flagBottomText ?? '').split(/<br\s*\/?>/i)) {
    let line = ''
    for (const letter of text) {
      if (pen.measureText(line + letter).width > width - 2 * edge) {
        lines.push(line)
        line = ''
      }
      line += letter
    }
    lines.push(line)
  }
  lines.reverse().forEach((line, index) => write(line, edge, height - edge - index * size * 1.35, 'left', 'bottom'))
}
