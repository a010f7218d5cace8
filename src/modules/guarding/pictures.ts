import { asList } from '@/core/locals'
import type { StoredFile } from '@/kit/record/storedFiles'

/** A picture as one of the services writes it: its path alone, or under one of two names. */
export type AnyPicture = string | Partial<StoredFile> | { filePath?: string }

const pathOf = (picture: { filepath?: string; filePath?: string }) => picture.filepath ?? picture.filePath

/** Pictures as the blocks draw them. Servers on Windows write the last step of a path with a backslash. */
export const asFiles = (pictures?: readonly AnyPicture[]): StoredFile[] =>
  asList(pictures).flatMap(picture => {
    const path = typeof picture === 'string' ? picture : pathOf(picture)
    return path ? [{ filepath: path.replace('\\', '/') }] : []
  })
