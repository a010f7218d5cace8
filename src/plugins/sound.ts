import { command, record } from './command'
import { phone, rethrowFault } from './phone'

export interface Speech {
  message: string
  filePath: string
  /** Bytes of the recording. */
  fileSize: number
}
export const speechInput = async () => record<Partial<Speech>>(await command('16').catch(rethrowFault))
/** The recorder writes about 35 kilobytes a second. */
export const speechSeconds = (fileSize: number) => Math.floor(fileSize / 1000 / 35)

export interface Recording {
  /** Ends the recording and returns the file. */
  stop(): Promise<string>
  /** Ends it and keeps nothing. */
  discard(): Promise<void>
  /** Settles when the limit has ended the recording by itself, with the file. */
  limit: Promise<string>
}
/** Records sound until it is stopped, or until the limit in seconds is reached. */
export const recordSound = (limit: number): Promise<Recording> => phone.exec('Recorder', 'start', [limit])
