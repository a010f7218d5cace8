import { context } from '@/core/context'

/** A picture or a voice note as a record carries it. */
export interface StoredFile {
  id?: string
  filepath: string
  voiceLength?: string | number
  /** What a voice note says, as it was recognised. */
  filecontext?: string
}
/** The full address of a file on the static server, whichever way its path is written; nothing for none. */
export const onServer = (path = '') =>
  !path || /^(https?|blob|data|file):/.test(path) ? path : `${context.serverStaticUrl}/${path.replace(/^\//, '')}`
export const addressOf = ({ filepath }: StoredFile) => onServer(filepath)
