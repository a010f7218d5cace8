import type { Answers, Call } from '../answers'
import type { World } from '../world'

/** Keeps the first file that came up; it can then be fetched from the static server under the path answered. */
export function keepUpload(world: World, { files: [file] }: Call, folder = 'pic') {
  const path = `/upload/${folder}/${world.newId()}-${file.name}`
  world.uploads.set(path, { type: file.type, content: file.content })
  return path
}

type TypeHandler = (path: string, params: Record<string, string>, world: World, call: Call) => unknown
/**
 * Many features send their pictures to the same two addresses and say by `type` what they are. What is done with one,
 * and what is answered, each feature names here; without an entry the picture is kept and an id answered.
 */
export const pictureTypes: Record<string, TypeHandler> = {}

const picture: Answers[string] = (params, world, call) => {
  const path = keepUpload(world, call, params.type || undefined)
  return pictureTypes[params.type] ? pictureTypes[params.type](path, params, world, call) : world.newId()
}
export const answers: Answers = { 'POST /image/upload': picture, 'POST /image/uploadImageForNewURL': picture }
