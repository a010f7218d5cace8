import { asList } from '@/core/locals'
import type { StoredFile } from '@/kit/record/storedFiles'

/** A picture in an answer: its path alone, or an object that names the path `filepath` or `filePath`. */
export type AnyPicture = string | Partial<StoredFile> | { filePath?: string }

const pathOf = (picture: { filepath?: string; filePath?: string }) => picture.filepath ?? picture.filePath

/** The pictures as `PictureGrid` wants them. Servers on Windows have one backslash in the path. */
export const asFiles = (pictures?: readonly AnyPicture[]): StoredFile[] =>
  asList(pictures).flatMap(picture => {
    const path = typeof picture === 'string' ? picture : pathOf(picture)
    return path ? [{ filepath: path.replace('\\', '/') }] : []
  })
