import { makeId } from '@/core/ids'
import { locals } from '@/core/locals'
import { files as phoneFiles } from '@/plugins/files'
import { fromOlder, type KeptDraft, keyOf } from './keptDraft'

/** What `keepEntered` keeps of a form lies among the drafts, under this name. */
export const paperOf = (name: string) => `paper ${name}`

/** Finds the pictures inside a text of JSON. */
const picturePattern = /data:image[^"\\]+/g
/** A signature that is drawn anew is the same one. */
export const withoutPictures = (text: string) => text.replace(picturePattern, '')
const picturesIn = (text: string) => [...new Set(text.match(picturePattern))]

/**
 * What the phone keeps under a name. The pictures in it, such as signatures, lie beside it as files: they would fill the
 * phone's store. `tellFull`: a full phone keeps nothing, and what was entered is there as long as the form is open.
 */
export function keptPaper(name: string, tellFull: (failure: unknown) => void = console.warn) {
  const key = keyOf(name)
  /** The file of each picture that is on the phone, by the picture. */
  const addresses = new Map<string, string>()
  let latest = ''
  let written = Promise.resolve()

  function put() {
    const pictures = picturesIn(latest)
    const now = latest.replace(picturePattern, picture => addresses.get(picture)!)
    const files = pictures.length ? { pictures: pictures.map(picture => addresses.get(picture)!) } : {}
    if (latest) locals.setObject(key, { ...JSON.parse(now), ...files })
    else locals.remove(key)
    for (const [picture, address] of addresses) {
      if (pictures.includes(picture)) continue
      addresses.delete(picture)
      void phoneFiles.remove(address).catch(() => {})
    }
  }
  async function putWithPictures() {
    for (const picture of picturesIn(latest)) {
      if (addresses.has(picture)) continue
      addresses.set(picture, await phoneFiles.save(`signatures/${makeId()}.txt`, new Blob([picture])))
    }
    put()
  }
  return {
    /** Writes it down, at once where it has no new picture. Nothing leaves nothing on the phone. */
    write(paper?: Partial<KeptDraft>) {
      latest = paper ? JSON.stringify(paper) : ''
      if (picturesIn(latest).some(picture => !addresses.has(picture)))
        return (written = written.then(putWithPictures).catch(tellFull))
      try {
        put()
      } catch (failure) {
        tellFull(failure)
      }
      return written
    },
    /** With its pictures; an empty one where there is none. */
    async read(): Promise<Partial<KeptDraft>> {
      const kept = locals.getObject(key)
      let text = JSON.stringify(kept)
      for (const address of kept.pictures ?? []) {
        // a signature whose file cannot be read comes back empty, and has to be given again
        const picture = await phoneFiles.read(address).then(
          file => new Response(file).text(),
          () => '',
        )
        if (picture) addresses.set(picture, address)
        text = text.replaceAll(address, () => picture)
      }
      return fromOlder(JSON.parse(text))
    },
  }
}
