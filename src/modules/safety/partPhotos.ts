import { alert } from '@/core/feedback'
import { toMember } from '@/kit/photos/destinations'
import { photoGroup } from '@/kit/photos/photoGroup'
import { type Photo, photoList, type PhotoListOf } from '@/kit/photos/photoList'
import { onServer } from '@/kit/record/storedFiles'

/** The paths of a form's pictures by the part they belong to, each in the order in which they reached the server. */
export type Paths = Record<string, string[]>

interface Options {
  /** What the server is told that they are for. */
  type: string
  /** The most that a part may have, and what is said to one more. */
  max: number
  full: readonly [title: string, text: string]
  /** The form that takes their paths. */
  form: () => { paths: Paths }
}

/** The photos that a record has already; it names those of each part in one text. */
export const storedPhotos = (parts: Record<string, string | undefined>) =>
  Object.entries(parts).flatMap(([group, files]) =>
    (files ?? '')
      .split(',')
      .filter(Boolean)
      .map(path => ({ group, path, preview: onServer(path) })),
  )

export function pathsOf(arrived: (Pick<Photo, 'group' | 'stored'> & { path: string })[], before: Paths = {}) {
  const known = Object.values(before).flat()
  const place = ({ path, stored }: (typeof arrived)[number]) =>
    stored ? -1 : known.includes(path) ? known.indexOf(path) : known.length
  const paths: Paths = {}
  for (const { group = '', path } of [...arrived].sort((a, b) => place(a) - place(b))) {
    const part = (paths[group] ??= [])
    if (!part.includes(path)) part.push(path)
  }
  return paths
}

/** The fresh photos of a form that has several parts: each goes up when it is taken, and the form is saved with its path. */
export function partPhotos({ type, max, full, form }: Options) {
  const all = photoList({
    camera: 'options',
    gallery: false,
    notSent: '上传图片',
    to: toMember({
      url: '/image/upload',
      fields: () => ({ type }),
      set: arrived => (form().paths = pathsOf(arrived, form().paths)),
    }),
  })
  function mayAdd(part: PhotoListOf) {
    if (part.photos.length < max) return true
    void alert(...full)
    return false
  }
  return {
    all,
    /** Those of one part. */
    of(part: string) {
      const own: PhotoListOf = photoGroup(all, part, () => mayAdd(own))
      return own
    },
  }
}
