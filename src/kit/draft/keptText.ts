import { getNowDate } from '@/core/dates'
import { makeId } from '@/core/ids'
import { locals } from '@/core/locals'
import { files } from '@/plugins/files'
import { type KeptDraft, keyOf } from './keptDraft'

/** What `keepEntered` keeps of a form lies among the drafts, under this name. */
export const paperOf = (name: string) => `paper ${name}`
interface Paper extends Partial<KeptDraft> {
  text: string
}

/** Finds the pictures inside a text of JSON. */
const picturePattern = /data:image[^"]+/g

/**
 * The text of a form on the phone. The pictures in it, such as signatures, lie beside it as files: they would fill the
 * phone's store.
 */
export function keptText(name: string) {
  const key = keyOf(paperOf(name))
  /** The file of each picture that is on the phone, by the picture. */
  const addresses = new Map<string, string>()
  let latest: Paper = { text: '' }
  let written = Promise.resolve()

  function put() {
    const pictures = [...new Set(latest.text.match(picturePattern))]
    const text = latest.text.replace(picturePattern, picture => addresses.get(picture)!)
    const before = locals.getObject(key)
    // what was entered on Monday, and only looked at on Thursday, stays that of Monday
    const day = (text === before.text && before.day) || getNowDate()
    if (text)
      locals.setObject(key, { ...latest, day, text, pictures: pictures.map(picture => addresses.get(picture)!) })
    else if (before.text) locals.remove(key)
    for (const [picture, address] of addresses) {
      if (pictures.includes(picture)) continue
      addresses.delete(picture)
      void files.remove(address).catch(() => {})
    }
  }
  async function putWithPictures() {
    for (const picture of latest.text.match(picturePattern) ?? []) {
      if (addresses.has(picture)) continue
      addresses.set(picture, await files.save(`signatures/${makeId()}.txt`, new Blob([picture])))
    }
    put()
  }
  return {
    /** Writes it down, at once where its text has no new picture. An empty text leaves nothing on the phone. */
    write(paper: Paper) {
      latest = paper
      // a full phone keeps nothing: what was entered is then there as long as the form is open
      const tellFull = (failure: unknown) => console.warn('not kept', name, failure)
      if (paper.text.match(picturePattern)?.some(picture => !addresses.has(picture)))
        written = written.then(putWithPictures).catch(tellFull)
      else
        try {
          put()
        } catch (failure) {
          tellFull(failure)
        }
    },
    /** The text with its pictures, the day on which it was written, and its record; an empty one where there is none. */
    async read() {
      const { id = '', day = '', text: kept = '', pictures = [] } = locals.getObject(key)
      let text = kept
      for (const address of pictures) {
        // a signature whose file cannot be read comes back empty, and has to be given again
        const picture = await files.read(address).then(
          file => new Response(file).text(),
          () => '',
        )
        if (picture) addresses.set(picture, address)
        text = text.replaceAll(address, () => picture)
      }
      return { id, day, text }
    },
  }
}
