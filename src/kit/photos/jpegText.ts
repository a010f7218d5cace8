import { files } from '@/plugins/files'

export type Pixels = readonly [width: number, height: number]

/** A photo of the phone as a JPEG data address, for requests that carry it inside; drawn whole into the size given. */
export async function jpegText(file: string, size: (original: Pixels) => Pixels) {
  const image = await createImageBitmap(await files.read(file))
  const [width, height] = size([image.width, image.height]).map(side => Math.max(1, Math.floor(side)))
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.drawImage(image, 0, 0, width, height)
  image.close()
  return canvas.toDataURL('image/jpeg')
}
