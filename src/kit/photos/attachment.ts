import { deleteFileByPath } from '@/core/helpers'

/** A photo, a clip, a voice note or a document of a form. */
export interface Attachment {
  /** Local address; empty for one that only the server has. */
  file: string
  /** What a page shows or plays. */
  preview: string
  /** Its id on the server, or that of its row on the phone. */
  id?: string
  /** Its path on the server, where that is what the server answers. */
  path?: string
  /** The server has accepted it. */
  sent?: boolean
  /** The file is not ours (the user's document, a flight's photo): it is sent, and never deleted. */
  keep?: boolean
  /** It came with the record, and is no part of what this form adds. */
  stored?: boolean
  /** The file of a clip's cover. */
  cover?: string
  /** The outbox has it, and deletes its file only when the server has accepted it. */
  posted?: boolean
  /** It has set out, and no answer has been written down: the server may have it. */
  unsure?: boolean
  /** Made while its form's record was in doubt: it may belong to the next one, and is not sent before the next save. */
  waits?: boolean
}
/** Whether it was made in this form, and is nowhere else yet. */
export const isFresh = ({ file, id, sent, stored }: Partial<Attachment>) => !!file && !id && !sent && !stored

/** Deletes it from the phone, with its cover. */
export async function deleteFiles({ file, cover, keep }: Attachment) {
  if (file && !keep) await deleteFileByPath(file)
  if (cover) await deleteFileByPath(cover)
}
