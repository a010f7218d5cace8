import { entryOf, finished } from '@/core/outbox'
import type { Position } from '@/core/position'
import { deleteFileByPath } from '@/plugins/files'

/** A photo, a clip, a voice note or a document of a form. */
export interface Attachment {
  /** Local address; empty for one that only the server has. */
  file: string
  /** What a page shows or plays. */
  preview: string
  /** The file's id on the server, or the id of its row on the phone. */
  id?: string
  /** The file's path on the server, where the server answers a path. */
  path?: string
  /** The server has accepted it. */
  sent?: boolean
  /** The file stays on the phone when it has been sent or removed here: the user's document, a flight's photo. */
  keep?: boolean
  /** The record had the file already when the form opened. */
  stored?: boolean
  /** The file of a clip's cover. */
  cover?: string
  /** Where it was made, for forms that ask. */
  at?: Position
  /** The outbox has it, and deletes its file only when the server has accepted it. */
  posted?: boolean
  /** The file has set out, and no answer has been written down: the server may have it. */
  unsure?: boolean
  /** When that was. */
  sentAt?: number
  /** The user has deleted it, and the server has not answered: it may be gone. */
  removing?: boolean
}
/** Whether a file was made in this form, and is nowhere else yet. */
export const isFresh = ({ file, id, sent, stored }: Partial<Attachment>) => !!file && !id && !sent && !stored

/**
 * The outbox's entry of a record's file. A file that stays on the phone, as the photo of a flight does, may wait for
 * other records too.
 */
export const entryFor = ({ file, keep }: Pick<Attachment, 'file' | 'keep'>, owner: string) =>
  entryOf(file, keep ? owner : undefined)
/** What has become of a record's file that the outbox is done with. */
export const finishedFor = ({ file, keep }: Pick<Attachment, 'file' | 'keep'>, owner?: string) =>
  finished(file, keep ? owner : undefined)

/** Deletes a file from the phone, with its cover. */
export async function deleteFiles({ file, cover, keep }: Omit<Attachment, 'preview'>) {
  if (file && !keep) await deleteFileByPath(file)
  if (cover) await deleteFileByPath(cover)
}
