import { extendWorld, type World } from '../world'

/** What stands for the signatures that were given before the first day. */
export const earlierSign = '/upload/sign/first.svg'
const strokes =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 56" width="120" height="56"><path d="M8 40c14-34 22-30 16-6s14-24 22-14-6 24 8 14 16-22 20-8 14 10 38-8" fill="none" stroke="#111" stroke-width="3"/></svg>'
extendWorld(world => world.uploads.set(earlierSign, { type: 'image/svg+xml', content: Buffer.from(strokes) }))

/** Keeps a drawn signature, and answers its path; nothing for what is no picture. */
export function keepSign(world: World, dataUrl: unknown) {
  const [, picture] = /^data:image\/png;base64,(.+)/.exec(String(dataUrl)) ?? []
  if (!picture) return
  const path = `/upload/sign/${world.newId()}.png`
  world.uploads.set(path, { type: 'image/png', content: Buffer.from(picture, 'base64') })
  return path
}
