/*
 * Keeps drawn signatures among the world's uploads; both routes share one handler.
 */
import { type Answers, type Handler, yes } from '../answers'
import type { World } from '../world'

/** Keeps a drawing, and answers its path. */
export function storeSignature(world: World, base64Str: string) {
  const path = `/upload/sign/${world.newId()}.png`
  // Only the part after the comma is decoded; text without a comma makes `Buffer.from` throw.
  world.uploads.set(path, { type: 'image/png', content: Buffer.from(base64Str.split(',')[1], 'base64') })
  return path
}
const savePicture: Handler = (_asked, world, { json }) => {
  if (!json?.base64Str?.startsWith('data:image/png;base64,')) return { status: '1' }
  const path = storeSignature(world, json.base64Str)
  // The path and the bare file name, joined by a comma.
  return yes(`${path},${path.split('/').pop()}`)
}
export const answers: Answers = {
  'POST /Material/saveWzJcSignaturePicApp': savePicture,
  'POST /Material/saveSignaturePic': savePicture,
}
