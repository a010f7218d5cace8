/*
 * Lets the user draw on a picture, page through several, or get a file as base64. Each command
 * takes one JSON text holding paths, which the files plugin turns into content; a finished drawing
 * becomes a file again through `keepCanvas`.
 */
import { openPopup } from '@/core/feedback'
import { viewPictures } from '@/kit/viewer/viewer'
import { files, previewOf } from '@/plugins/files'
import type { Commands } from '.'
import { keepCanvas } from './pictures'

export const commands: Commands = {
  async editPhoto(text: string) {
    const { nowPicPath } = JSON.parse(text) as { nowPicPath: string }
    const picture = await createImageBitmap(await files.read(nowPicPath))
    const drawn = await openPopup<HTMLCanvasElement>(() => import('./DrawPage.vue'), { picture })
    return drawn ? keepCanvas(drawn, 90) : 'ERROR'
  },
  async picZoom(text: string) {
    const { nowPicPath, allPicPath } = JSON.parse(text) as { nowPicPath: string; allPicPath: string }
    const all = allPicPath.split(',,')
    // `indexOf` gives -1 for a picture missing from the list; the viewer then gets index 0.
    await viewPictures(await Promise.all(all.map(address => previewOf(address))), Math.max(0, all.indexOf(nowPicPath)))
  },
  async base64Str(text: string) {
    const { filePath } = JSON.parse(text) as { filePath: string }
    const content = await files.read(filePath)
    const address = await new Promise<string>((resolve, reject) => {
      const reader = new FileReader()
      reader.onload = () => resolve(reader.result as string)
      reader.onerror = () => reject(reader.error!)
      reader.readAsDataURL(content)
    })
    // A data URL reads `data:<type>;base64,<content>`; only what follows the comma is returned.
    return JSON.stringify({ fileDecode: address.split(',')[1] })
  },
}
