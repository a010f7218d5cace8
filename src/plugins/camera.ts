import type { CameraOptions } from '@/core/photoSettings'
import { phone } from './phone'
import type { Watermark } from './takePhoto'

/** The phone's plain camera and gallery: the picture's local address, or nothing when the user gave up. */
export async function takePicture(options: CameraOptions, mark?: Watermark): Promise<string | undefined> {
  const answer = await phone.exec('Camera', 'takePicture', [{ ...options, ...mark }])
  return typeof answer === 'string' && answer && !/^error$/i.test(answer) ? answer : undefined
}
/** Pictures from the gallery, scaled to 800 by 800 at quality 80 unless said otherwise. */
export async function pickPicture(options: Partial<CameraOptions> = {}): Promise<string | undefined> {
  return takePicture({ targetWidth: 800, targetHeight: 800, quality: 80, shuiying: '0', ...options, gallery: true })
}
export interface Clip {
  fullPath: string
  name: string
  /** A still picture of the clip, where the phone makes one. */
  picPath?: string
}
/** A video clip of at most `limit` seconds, at high (1) or low (0) quality. */
export async function recordClip(limit: number, quality: 0 | 1 = 1): Promise<Clip | undefined> {
  const answer: string | Clip | undefined = await phone.exec('Camera', 'recordVideo', [limit, quality])
  const clip = typeof answer === 'string' ? { fullPath: answer } : answer
  return clip?.fullPath ? { name: clip.fullPath.split('/').pop()!, ...clip } : undefined
}

export interface Recording {
  /** Ends the recording and answers the file. */
  stop(): Promise<string>
  /** Ends it and keeps nothing. */
  discard(): Promise<void>
  /** Settles when the limit has ended the recording by itself, with the file. */
  limit: Promise<string>
}
/** Records sound until it is stopped, or until the limit in seconds is reached. */
export const recordSound = (limit: number): Promise<Recording> => phone.exec('Recorder', 'start', [limit])
