import { command, json, record } from './command'
import { rethrowFault, phone } from './phone'
import { readRelaxed, writeRelaxed } from './relaxed'

/** The camera options of patrol photos and of risk photos. */
export interface CameraOptions {
  quality: number | string
  targetWidth: number | string
  targetHeight: number | string
  /** "1" burns the watermark in. */
  shuiying: string | number
  /** True takes the picture from the gallery instead of the camera. */
  gallery?: boolean
  /** The phone's album gets a copy. */
  saveToPhotoAlbum?: boolean
  /** The picture is turned as the phone was held. */
  correctOrientation?: boolean
}
/** The three texts that are burnt into a photo. */
export interface Watermark {
  flagTopLeftText: string
  flagTopRightText: string
  /** Lines joined by "<br/>". */
  flagBottomText: string
  fontSize: number
}

const path = (answer: unknown) => {
  const text = typeof answer === 'string' ? answer : ''
  if (!text || /^error$/i.test(text)) return undefined
  return text.startsWith('/') ? `file://${text}` : text
}

/** The address of a new watermarked photo; nothing when the user gave up. */
export const takePhoto = async (mark: Watermark) => path(await command('takePhoto', json(mark)).catch(rethrowFault))
export const choosePhoto = async (mark: Watermark) => path(await command('choosePhoto', json(mark)).catch(rethrowFault))
/** Lets the user draw on a photo; returns the address of the annotated copy, nothing when it was left as it is. */
export const editPhoto = async (address: string) => path(await command('editPhoto', json({ nowPicPath: address })))
/** The phone's full-screen viewer. */
export const picZoom = (address: string, all: string[] = [address]) =>
  command('picZoom', json({ nowPicPath: address, allPicPath: all.join(',,') }))
export const base64Str = async (address: string) =>
  record<{ fileDecode?: string }>(await command('base64Str', json({ filePath: address.replace(/^file:\/\//, '') })))
    .fileDecode ?? ''

/** One part of a tower to be photographed, as the checklist camera shows it. */
export interface PhotoUnit {
  name: string
  code: string
  isRequire?: boolean
  targetWidth?: string | number
  targetHeight?: string | number
  shuiying?: string | number
  quality?: string | number
  flagTopLeftText?: string
  flagTopRightText?: string
  flagBottomText?: string
}
const checklistCommand = '10'
/** Photographs several units in one go; returns the new photos. */
export async function checklistCamera(units: PhotoUnit[]): Promise<{ code: string; filePath: string }[]> {
  const list = units.map(({ name, code, ...more }) => ({
    name,
    code,
    isRequire: false,
    isChecked: false,
    filePath: '',
    ...more,
    // the camera wants bare numbers, and the server's settings are texts
    targetWidth: Number(more.targetWidth) || undefined,
    targetHeight: Number(more.targetHeight) || undefined,
  }))
  const answer = await command<string>(checklistCommand, writeRelaxed(list)).catch(rethrowFault)
  // the camera answers a list without its brackets
  const shots = readRelaxed(`[${answer ?? ''}]`) as { code: unknown; filePath?: string }[]
  return shots.flatMap(shot => {
    const filePath = path(shot.filePath)
    return filePath ? [{ code: String(shot.code), filePath }] : []
  })
}

/**
 * The phone's plain camera: the picture's local address, or nothing when the user gave up. Its size and quality can be
 * set, and it burns the watermark in only where `shuiying` says so; `takePhoto`, the app's own camera, always does.
 */
export const takePicture = (options: CameraOptions, mark?: Watermark) => picture(options, mark).catch(rethrowFault)
async function picture(options: CameraOptions, mark?: Watermark): Promise<string | undefined> {
  const answer = await phone.exec('Camera', 'takePicture', [{ ...options, ...mark }])
  return typeof answer === 'string' && answer && !/^error$/i.test(answer) ? answer : undefined
}
/**
 * A picture from the gallery, scaled to 800 by 800 at quality 80 unless said otherwise. When the user closes this
 * gallery it answers nothing, where a camera answers with a failure. So each failure here is a real one: it is thrown,
 * and the caller tells the user.
 */
export async function pickPicture(options: Partial<CameraOptions> = {}): Promise<string | undefined> {
  return picture({ targetWidth: 800, targetHeight: 800, quality: 80, shuiying: '0', ...options, gallery: true })
}
export interface Clip {
  fullPath: string
  name: string
  /** A still picture of the clip, where the phone makes one. */
  picPath?: string
}
/** A video clip of at most `limit` seconds, at high (1) or low (0) quality. */
export async function recordClip(limit: number, quality: 0 | 1 = 1): Promise<Clip | undefined> {
  const answer: string | Clip | undefined = await phone
    .exec('Camera', 'recordVideo', [limit, quality])
    .catch(rethrowFault)
  const clip = typeof answer === 'string' ? { fullPath: answer } : answer
  return clip?.fullPath ? { name: clip.fullPath.split('/').pop()!, ...clip } : undefined
}
