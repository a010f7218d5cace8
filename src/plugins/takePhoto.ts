import { context, type User } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { phone } from './phone'
import { readRelaxed, writeRelaxed } from './relaxed'

/**
 * The commands of the maker's own native service. It has one entry, which takes the command and up to five arguments;
 * here each command is a function with its types, and what comes back as JSON text is read.
 */
function command<T = unknown>(type: string | number, ...args: unknown[]): Promise<T> {
  const list = [type, ...args]
  while (list.length < 6) list.push(undefined)
  return phone.exec('TakePhotoPlugin', 'coolMethod', list)
}
/** An answer that carries a record comes as JSON text or as the record itself. */
function record<T>(answer: unknown): T {
  if (typeof answer !== 'string') return (answer ?? {}) as T
  try {
    return JSON.parse(answer) as T
  } catch {
    return {} as T
  }
}
const json = JSON.stringify

/** The three texts that are burnt into a photo. */
export interface Watermark {
  flagTopLeftText: string
  flagTopRightText: string
  /** Lines joined by "<br/>". */
  flagBottomText: string
  fontSize: number
}
/** Time and user name are always the same; what stands below (tower, unit, place) the caller says. */
export const watermark = (...bottom: string[]): Watermark => ({
  flagTopLeftText: getNowFormatDate(),
  flagTopRightText: context.user.empName ?? '',
  flagBottomText: bottom.filter(Boolean).join('<br/>'),
  fontSize: 38,
})

const path = (answer: unknown) => {
  const text = typeof answer === 'string' ? answer : ''
  if (!text || /^error$/i.test(text)) return undefined
  return text.startsWith('/') ? `file://${text}` : text
}

/** The address of a new watermarked photo; nothing when the user gave up. */
export const takePhoto = async (mark: Watermark) => path(await command('takePhoto', json(mark)))
export const choosePhoto = async (mark: Watermark) => path(await command('choosePhoto', json(mark)))
/** Lets the user draw on a photo; answers the address of the annotated copy, nothing when it was left as it is. */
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
/** Photographs several units in one go; answers the new photos. */
export async function checklistCamera(units: PhotoUnit[]): Promise<{ code: string; filePath: string }[]> {
  const list = units.map(({ name, code, ...more }) => ({
    name,
    code,
    isRequire: false,
    isChecked: false,
    filePath: '',
    ...more,
  }))
  const answer = await command<string>('10', writeRelaxed(list))
  const shots = readRelaxed(`[${answer ?? ''}]`) as { code: unknown; filePath?: string }[]
  return shots.flatMap(shot => {
    const filePath = path(shot.filePath)
    return filePath ? [{ code: String(shot.code), filePath }] : []
  })
}

export interface Speech {
  message: string
  filePath: string
  /** Bytes of the recording. */
  fileSize: number
}
export const speechInput = async () => record<Partial<Speech>>(await command('16'))
/** The recorder writes about 35 kilobytes a second. */
export const speechSeconds = (fileSize: number) => Math.floor(fileSize / 1000 / 35)

export const offlineHomeOpened = () => command('12', '0')

export interface TrackState {
  gpsjd: string
  gpswd: string
  googlejd: string
  googlewd: string
  baidujd: string
  baiduwd: string
  speed: string | number
  altitude: string | number
  distance_all: string | number
  signal: number
  direction: number
}
/** The phone's track service. A failure carries the text that the user is shown. */
export const track = {
  start: (traceId: string) => command<string>('18', '1', { traceId }),
  pause: (traceId: string) => command<string>('18', '2', { traceId }),
  stop: (end: { traceId: string; name: string; start_addr: string; end_addr: string; describe: string }) =>
    command<string>('18', '0', { ...end, public_flag: '0' }),
  state: async () => record<TrackState>(await command('18', '9')),
  sensorOn: () => command('18', '10'),
  sensorOff: () => command('18', '11'),
  direction: async () => Number(record<{ direction?: number }>(await command('18', '12')).direction ?? 0),
}

/** "1" by car, "2" by bicycle, "3" on foot; the destination in the Baidu datum, latitude first. */
export const navigate = (kind: '1' | '2' | '3', destination: string, name: string) => command(kind, destination, name)
export const vibrateNative = (ms: number) => command(9, Number(ms))
export const videoCall = (play: string, push: string, buffer: unknown, maxBuffer: unknown) =>
  command<string>(13, play, push, buffer, maxBuffer)

export interface FaceAnswer {
  status?: string
  groupId?: string
}
const faceCommand = async (operation: string, person = '', groupId = '', groupName = '', image = '') =>
  record<FaceAnswer>(await command(15, operation, person, groupId, groupName, image))
/** The face recognition kit; a person is known as "QAV_" and the login name. */
export const face = {
  createGroup: (person: string, groupName: string) => faceCommand('1', person, '', groupName),
  deleteGroup: (groupId: string, person?: string) => faceCommand('2', person, groupId),
  register: (person: string, company: string, image: string) => faceCommand('3', person, '', company, image),
  unregister: (person: string, company?: string) => faceCommand('4', person, '', company),
  join: (person: string, groupId: string, groupName: string) => faceCommand('5', person, groupId, groupName),
  leave: (person: string, groupId: string, company?: string) => faceCommand('6', person, groupId, company),
  /** Compares the face in front of the phone with the person's model in the group. */
  recognise: (person: string, groupId: string) => faceCommand('7', person, groupId),
}

export const shareCard = (kind: string, link: string, title: string, text: string, thumbnail: string) =>
  command('20', kind, link, title, text, thumbnail)
export const shareText = (text: string) => command('99', text)
/** Kind 1 a text, 2 pictures, else files; the local paths joined by ",". */
export const shareFiles = (kind: string | number, content: string) => command('170', kind, content)

/** The flight app takes the machine's parameters with the towers to fly; the promise ends when it is closed. */
export const flight = {
  manual: (machine: object) => command('22', json(machine)),
  continueManual: (machine: object) => command('22-1', json(machine)),
  continueDownload: (machine: object) => command('23', json(machine)),
  autonomous: (machine: object) => command('33', json(machine)),
  updateRoute: (machine: object) => command('188DF', json(machine)),
  /** The storage-card folder of the records' photos, nothing when there is none. */
  async photoFolder(opids: string) {
    const folder = await command<string>('888888', json({ uploadType: 2, opids }))
    return folder && String(folder) !== '0' ? folder : undefined
  },
  clearInvalidImages: () => command('clearInvalidImg'),
  channel: (configuration: object) => command('250', json(configuration)),
  dangerPoints: (user: User) => command('df66', json(user)),
  screenRecording: (user: User) => command('luping88', json(user)),
  account: () => command<string>('getDjiAccount'),
  switchAccount: (user: User) => command<string>('switchAccount', json(user)),
  downloadPhotos: (isNeedDownImg: boolean) => command('downloadType', { isNeedDownImg }),
}

/** Generation of the shell, "V4" or "V5". */
export const getSdkVersion = () => command<string>('getSdkVersion')
export const setTextScale = (percent: number | string) => command<string>('25', percent)

/** "ok" connected, "next" try the next address; `fromLogin` is 0 when the settings screen switches accounts. */
export const connectVpn = (name: string, password: string, fromLogin: 0 | 1, address: string, last: boolean) =>
  command<string>(56, name, password, fromLogin, address, last)
export const disconnectVpn = () => command('57', '', '')
