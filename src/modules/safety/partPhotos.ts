import { alert } from '@/core/feedback'
import { photoGroup, photoList, type PhotoListOf, toMember } from '@/kit/photos'
import { onServer } from '@/kit/record/storedFiles'

interface Options {
  /** The server's name for photos of this kind of form. */
  type: string
  /** How many photos a part may have. */
  max: number
  /** The alert when the user wants to take one more. */
  full: readonly [title: string, text: string]
}

/** A stored record's photos for `showStored`. The record names those of each part in one text, joined by commas. */
export const storedPhotos = (parts: Record<string, string | undefined>) =>
  Object.entries(parts).flatMap(([group, files]) =>
    (files ?? '')
      .split(',')
      .filter(Boolean)
      .map(path => ({ group, path, preview: onServer(path) })),
  )

/** The photos of a form that has several parts: each goes up when it is taken, and the form is saved with its path. */
export function partPhotos({ type, max, full }: Options) {
  const all = photoList({
    camera: 'options', // the phone's plain camera, with the settings for patrols
    gallery: false,
    notSent: '上传图片',
    to: toMember({ url: '/image/upload', fields: () => ({ type }) }),
  })
  function mayAdd(part: PhotoListOf) {
    if (part.photos.length < max) return true
    void alert(...full)
    return false
  }
  return {
    all,
    /** The photos of one part. */
    of(part: string) {
      const ofPart: PhotoListOf = photoGroup(all, part, () => mayAdd(ofPart))
      return ofPart
    },
    /** The paths of one part's photos, as the record names them. */
    paths(part: string) {
      return all.photos
        .filter(({ group }) => group === part)
        .map(({ path }) => path)
        .filter(Boolean)
        .join(',')
    },
  }
}
