import { context } from '@/core/context'

/** A picture or a voice note as a record carries it. */
export interface StoredFile {
  id?: string
  filepath: string
  voiceLength?: string | number
  /** What a voice note says, as it was recognised. */
  filecontext?: string
}
export const addressOf = ({ filepath }: StoredFile) => `${context.serverStaticUrl}/${filepath}`
